import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { CreationRequest } from '../navigator/navigator-menus.ts';
import type { SourcesNavigator } from '../navigator/sources-navigator.ts';
import { frameSuits } from './frame-kinds.ts';
import type { SourceEditors } from './source-editors.ts';

/** Creates and renames files. The user types the name in the navigator, which comes out for that if it is hidden. */
export class FileNaming {
  constructor(
    private readonly _navigator: Pick<SourcesNavigator, 'rename' | 'updateIcon'>,
    private readonly _editors: SourceEditors,
  ) {}

  /** A file that gets no name is deleted again. */
  create({ project, path, uiSourceCode: original }: CreationRequest): void {
    const create = (content: string) =>
      project.createFile(path, null, content, newPath => {
        const file = newPath && project.uiSourceCode(newPath);
        if (!file) return;
        this._editors.showLocation(file);
        this._editName(file, isCommitted => {
          this._editors.navigatorController.hideNavigatorOverlay();
          if (isCommitted) this._showAgain(file);
          else project.deleteFile(file.path());
        });
      });
    if (original) this._requestCopy(original, create);
    else create('');
  }

  /** The copy is of the file, not of what pretty-printing makes of it. Without all of its text there is none. */
  private _requestCopy(file: UISourceCode, callback: (content: string) => void): void {
    file.requestContent((_shown, refusal) => {
      const content = file.plainContent();
      if (content === null) {
        Velsor.showErrorMessage(UIString('Could not copy %s: %s', file.displayName(), refusal));
        return;
      }
      file.isWhole(isWhole => {
        if (isWhole) callback(content);
        else
          Velsor.showErrorMessage(
            UIString(
              '%s was not copied: it is not written in UTF-8, and would lose characters.',
              file.displayName(),
            ),
          );
      });
    });
  }

  rename(file: UISourceCode): void {
    this._editName(file, isCommitted => {
      if (isCommitted) this._editors.navigatorController.hideNavigatorOverlay();
      this._showAgain(file);
    });
  }

  private _editName(file: UISourceCode, callback: (isCommitted: boolean) => void): void {
    this._editors.navigatorController.showNavigatorOverlay();
    this._navigator.rename(file, callback);
  }

  /** With its name the file may have changed its type. */
  private _showAgain(file: UISourceCode): void {
    const frame = this._editors.existingFrame(file);
    if (frame && !frameSuits(frame, file)) this._editors.dropFrame(file);
    else frame?.setHighlighterType(file.highlighterType());
    this._navigator.updateIcon(file);
    this._editors.showLocation(file);
  }
}
