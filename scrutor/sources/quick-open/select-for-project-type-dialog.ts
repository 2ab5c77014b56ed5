import { Dialog } from '../../ui/dialogs/dialog.ts';
import type { ProjectType } from '../../workspace/project-delegate.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { SelectUISourceCodeDialog } from './select-ui-source-code-dialog.ts';

type FileCallback = (uiSourceCode: UISourceCode) => void;

/** Has the user pick a file among the projects of one type. Calls back only when they do. */
export class SelectUISourceCodeForProjectTypeDialog extends SelectUISourceCodeDialog {
  constructor(
    type: ProjectType,
    private readonly _callback: FileCallback,
  ) {
    super(project => project.type() === type);
  }

  /** Ignored while a dialog is open. */
  static show(name: string, type: ProjectType, callback: FileCallback, relativeToElement: HTMLElement): void {
    if (Dialog.currentInstance()) return;
    new SelectUISourceCodeForProjectTypeDialog(type, callback)._showOver(relativeToElement, name);
  }

  protected uiSourceCodeSelected(uiSourceCode: UISourceCode | undefined): void {
    if (uiSourceCode) this._callback(uiSourceCode);
  }
}
