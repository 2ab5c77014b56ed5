import { Dialog } from '../../ui/dialogs/dialog.ts';
import { untilNextStep } from '../../ui/input/user-input.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { type DefaultScores, SelectUISourceCodeDialog } from './select-ui-source-code-dialog.ts';

/** What the dialog needs of the panel in which it opens files. */
export interface FileOpener {
  currentUISourceCode(): UISourceCode | undefined;
  /** Not in the workspace now. Who asks for one gets it when the page has brought it again. */
  awaitedFiles?(): UISourceCode[];
  showUISourceCode(uiSourceCode: UISourceCode, lineNumber?: number, columnNumber?: number): void;
}

/** Opens a file by its name; ":12" and ":12:5" go to that place in the current one. */
export class OpenResourceDialog extends SelectUISourceCodeDialog {
  constructor(
    private readonly _panel: FileOpener,
    defaultScores?: DefaultScores,
  ) {
    super(project => !project.isServiceProject(), defaultScores, _panel.awaitedFiles?.());
  }

  /** Ignored while a dialog is open. */
  static show(
    panel: FileOpener,
    relativeToElement: HTMLElement,
    name?: string,
    defaultScores?: DefaultScores,
  ): void {
    if (Dialog.currentInstance()) return;
    new OpenResourceDialog(panel, defaultScores)._showOver(relativeToElement, name);
  }

  override shouldShowMatchingItems(query: string): boolean {
    return !query.startsWith(':');
  }

  protected uiSourceCodeSelected(
    uiSourceCode: UISourceCode | undefined,
    lineNumber?: number,
    columnNumber?: number,
  ): void {
    const file = uiSourceCode ?? this._panel.currentUISourceCode();
    if (!file) return;
    const show = () => this._panel.showUISourceCode(file, lineNumber, columnNumber);
    if (uiSourceCode && lineNumber !== undefined) onceMoreWhenUpdated(uiSourceCode, show);
    show();
  }
}

/** A typed line counts in the text as it is stored now; what is shown first may be older. The user's next step ends it. */
function onceMoreWhenUpdated(file: UISourceCode, show: () => void): void {
  const text = file.plainContent();
  if (text === null) return;
  const nextStep = untilNextStep();
  file.checkContentUpdated(() => {
    if (!nextStep.aborted && file.plainContent() !== text) show();
  });
}
