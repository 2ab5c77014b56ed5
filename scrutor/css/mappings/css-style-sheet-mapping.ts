import type { SimpleWorkspaceProvider } from '../../workspace/providers/simple-workspace-provider.ts';
import type { Workspace } from '../../workspace/workspace.ts';
import type { CSSStyleModel } from '../css-style-model.ts';
import { SASSSourceMapping } from './sass-source-mapping.ts';
import { StylesSourceMapping } from './styles-source-mapping.ts';

/** Ties every style sheet to its file and, where it has a source map, to the sources that it was made from. */
export class CSSStyleSheetMapping {
  constructor(
    cssModel: CSSStyleModel,
    workspace: Workspace,
    networkWorkspaceProvider: SimpleWorkspaceProvider,
  ) {
    const styles = new StylesSourceMapping(cssModel, workspace, networkWorkspaceProvider);
    const sass = new SASSSourceMapping(cssModel, workspace, networkWorkspaceProvider, styles);
    // In this order, so that a sheet asks its source map first and falls back to its own file.
    cssModel.addEventListener('StyleSheetAdded', ({ data: header }) => {
      styles.addHeader(header);
      sass.addHeader(header);
    });
    cssModel.addEventListener('StyleSheetRemoved', ({ data: header }) => {
      styles.removeHeader(header);
      sass.removeHeader(header);
    });
  }
}
