import { missingCodeText, Piece } from '../../foundation/piece.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { StatusBarButton } from '../../ui/bar/status-bar-button.ts';
import type { SettingsScreen } from './settings-screen.ts';

declare module '../../foundation/velsor.ts' {
  interface VelsorNamespace {
    settingsController: SettingsController;
  }
}

export const settingsScreenPiece = new Piece(() => import('./settings-screen.ts'));

/** Owns the settings screen, which is made when it is first shown, and the button that opens it. */
export class SettingsController {
  private readonly _statusBarButton = new StatusBarButton(UIString('Settings'), 'settings-status-bar-item');
  private _settingsScreen: SettingsScreen | undefined;

  constructor() {
    this._statusBarButton.addEventListener('click', () => this.showSettingsScreen());
  }

  get statusBarItem(): HTMLElement {
    return this._statusBarButton.element;
  }

  /** Without a tab's id the screen shows the tab that it showed last. */
  showSettingsScreen(tabId?: string): void {
    settingsScreenPiece.use(
      ({ SettingsScreen }) => {
        this._settingsScreen ??= new SettingsScreen(() => {
          this._statusBarButton.toggled = false;
        });
        if (tabId) this._settingsScreen.selectTab(tabId);
        this._settingsScreen.showModal();
        this._statusBarButton.toggled = true;
      },
      () => Velsor.showErrorMessage(missingCodeText(UIString('The settings could not be loaded.'))),
    );
  }

  /** After the window has changed its size. */
  resize(): void {
    this._settingsScreen?.doResize();
  }
}
