/*
 * Keeps one button whose toggled state decides whether files are shown formatted. A click flips
 * that state and applies it to all files now in the workspace, while `fileAdded` applies it to a
 * newcomer, so the owner has to report each file that arrives. The state is held in the button
 * alone.
 */
import { UIString } from '../../foundation/text/ui-string.ts';
import { UserActionNames, userMetrics } from '../../foundation/user-metrics.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { notifications, VelsorObject } from '../../foundation/velsor-object.ts';
import { Formatter } from '../../source-view/formatter/formatter.ts';
import { StatusBarButton } from '../../ui/bar/status-bar-button.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';

/** The one switch by which all files are shown formatted, those that come later too. */
export class PrettyPrint extends VelsorObject<{ WillToggle: undefined }> {
  readonly button = new StatusBarButton(
    UIString('Pretty print'),
    'sources-toggle-pretty-print-status-bar-item',
  );

  constructor(private readonly _currentFile: () => UISourceCode | undefined) {
    super();
    Velsor.createFormatter = Formatter.createFormatter;
    this.button.addEventListener('click', this._toggle, this);
  }

  fileAdded(uiSourceCode: UISourceCode): void {
    if (this.button.toggled) uiSourceCode.setFormatted(true);
  }

  private _toggle(): void {
    // Sent before the button or any file changes, so listeners still find the old state.
    this.dispatchEventToListeners('WillToggle');
    const enabled = !this.button.toggled;
    this.button.toggled = enabled;
    // Files that are formatted or plain already are told as well.
    for (const file of Velsor.workspace.uiSourceCodes()) file.setFormatted(enabled);
    notifications.dispatchEventToListeners(userMetrics.UserAction, {
      action: UserActionNames.TogglePrettyPrint,
      enabled,
      url: this._currentFile()?.originURL(),
    });
  }
}
