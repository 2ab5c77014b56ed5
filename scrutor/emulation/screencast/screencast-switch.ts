import './screencast-switch.css';
import { Piece } from '../../foundation/piece.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { StatusBarButton } from '../../ui/bar/status-bar-button.ts';
import type { ScreencastView } from './screencast-view.ts';

/** The button that shows the device's screen beside the panels. The mirror's code comes with its first use. */
export class ScreencastSwitch {
  readonly button = new StatusBarButton(UIString("Mirror the device's screen"), 'screencast-status-bar-item');
  private readonly _piece = new Piece(() => import('./screencast-view.ts'));
  private _view: ScreencastView | undefined;

  constructor() {
    this.button.addEventListener('click', () => {
      const isOn = !this.button.toggled;
      settings.screencastEnabled.set(isOn);
      this._switch(isOn);
    });
  }

  /** A mirror that was on when the window was last open comes on again. */
  restore(): void {
    if (settings.screencastEnabled.get()) this._switch(true);
  }

  private _switch(isOn: boolean): void {
    this.button.toggled = isOn;
    if (!isOn) {
      Velsor.scrutorView.hideScreencastView();
      return;
    }
    this._piece.use(
      ({ ScreencastView }) => {
        if (!this.button.toggled) return;
        this._view ??= new ScreencastView();
        Velsor.scrutorView.showScreencastView(this._view);
      },
      () => {
        this.button.toggled = false;
      },
    );
  }
}
