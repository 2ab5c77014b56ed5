import { Piece } from '../../foundation/piece.ts';
import type { SimpleWorkspaceProvider } from '../../workspace/providers/simple-workspace-provider.ts';
import type { Workspace } from '../../workspace/workspace.ts';
import type { CSSStyleModel } from '../css-style-model.ts';
import type { CSSStyleSheetHeader } from '../records/css-style-sheet-header.ts';
import type { SASSSourceMapping } from './sass-source-mapping.ts';
import { StylesSourceMapping } from './styles-source-mapping.ts';

/** Fetched for the first sheet that names a source map. */
export const sassMappingPiece = new Piece(() => import('./sass-source-mapping.ts'));

/** Ties every style sheet to its file and, where it has a source map, to the sources that it was made from. */
export class CSSStyleSheetMapping {
  private readonly _styles: StylesSourceMapping;
  private _sass: SASSSourceMapping | undefined;

  constructor(
    private readonly _cssModel: CSSStyleModel,
    private readonly _workspace: Workspace,
    private readonly _networkWorkspaceProvider: SimpleWorkspaceProvider,
  ) {
    this._styles = new StylesSourceMapping(_cssModel, _workspace, _networkWorkspaceProvider);
    // In this order, so that a sheet asks its source map first and falls back to its own file.
    _cssModel.addEventListener('StyleSheetAdded', ({ data: header }) => {
      this._styles.addHeader(header);
      if (header.sourceMapURL) this._addGeneratedSheet(header);
    });
    _cssModel.addEventListener('StyleSheetRemoved', ({ data: header }) => {
      this._styles.removeHeader(header);
      this._sass?.removeHeader(header);
    });
  }

  private _addGeneratedSheet(header: CSSStyleSheetHeader): void {
    sassMappingPiece.use(({ SASSSourceMapping }) => {
      // It may have gone meanwhile.
      if (this._cssModel.styleSheetHeaderForId(header.id) !== header) return;
      this._sass ??= new SASSSourceMapping(
        this._cssModel,
        this._workspace,
        this._networkWorkspaceProvider,
        this._styles,
      );
      this._sass.addHeader(header);
    });
  }
}
