import { projectTypes } from '../project-delegate.ts';
import type { UISourceCode } from '../ui-source-code.ts';
import type { Workspace } from '../workspace.ts';

/**
 * Reads the files of folders again that were loaded before the user went to another program: breakpoints and style
 * sheets count in their texts, also where no tab shows them.
 */
export class OldTexts {
  private _files: UISourceCode[] = [];
  private _isReading = false;

  constructor(private readonly _workspace: Workspace) {}

  /** One after the other, since a folder may lie on a slow share. What the page knows comes first. */
  readAgain(): void {
    const files = this._workspace.uiSourceCodesForProjectType(projectTypes.FileSystem);
    for (const file of files) file.markTextOld();
    const isOfPage = (file: UISourceCode) => Number(file.url !== '');
    this._files = files
      .filter(file => file.isTextOld())
      .sort((one, other) => isOfPage(other) - isOfPage(one));
    if (!this._isReading) this._readNext();
  }

  private _readNext(): void {
    // Some have been asked for meanwhile.
    let file = this._files.shift();
    while (file && !file.isTextOld()) file = this._files.shift();
    this._isReading = file !== undefined;
    file?.whenTextIsNew(() => this._readNext());
  }
}
