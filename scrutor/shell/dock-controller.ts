/*
 * Tracks where the host has docked the front-end. A click on either dock button only sends the
 * host a request; the state changes when setDockSide is called, which stores the old side, updates
 * the body class and both buttons, and then notifies listeners. The table of sides is searched
 * both ways: by side when the buttons are decorated, by button state when one is clicked.
 */
import { enableStyleClass } from '../foundation/page/elements.ts';
import { settings } from '../foundation/settings/settings.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { userMetrics } from '../foundation/user-metrics.ts';
import { type VelsorEvent, VelsorObject } from '../foundation/velsor-object.ts';
import { ScrutorFrontendHost } from '../host/frontend-host.ts';
import { StatusBarButton } from '../ui/bar/status-bar-button.ts';

declare module '../foundation/velsor.ts' {
  interface VelsorNamespace {
    dockController: DockController;
  }
}

export type DockSide = 'bottom' | 'right' | 'undocked';

/** The state of a dock button names the side that a click asks for. */
type ButtonState = 'bottom' | 'right' | 'undock';

/**
 * The order matters: without a usable previous side, the main button offers the first entry that
 * is not current. Titles are functions, so UIString runs when a button is decorated, not while the
 * module loads.
 */
const sides: { side: DockSide; bodyClass: string; buttonState: ButtonState; title: () => string }[] = [
  {
    side: 'bottom',
    bodyClass: 'dock-to-bottom',
    buttonState: 'bottom',
    title: () => UIString('Dock to main window.'),
  },
  {
    side: 'undocked',
    bodyClass: 'undocked',
    buttonState: 'undock',
    title: () => UIString('Undock into separate window.'),
  },
  {
    side: 'right',
    bodyClass: 'dock-to-right',
    buttonState: 'right',
    title: () => UIString('Dock to main window.'),
  },
];

/** Where the host shows the front-end. The host decides; this asks, follows and tells the others. */
export class DockController extends VelsorObject<{ DockSideChanged: DockSide }> {
  static readonly State = {
    DockedToBottom: 'bottom',
    DockedToRight: 'right',
    Undocked: 'undocked',
  } as const;
  static readonly Events = { DockSideChanged: 'DockSideChanged' } as const;

  private _dockSide?: DockSide;
  private readonly _dockToggleButton = new StatusBarButton('', 'dock-status-bar-item', 3);
  private readonly _dockToggleButtonOption = new StatusBarButton('', 'dock-status-bar-item', 3);
  private readonly _lastDockState = settings.lastDockState;

  constructor() {
    super();
    this._dockToggleButton.addEventListener('click', this._toggleDockState, this);
    this._dockToggleButtonOption.addEventListener('click', this._toggleDockState, this);
    this._dockToggleButton.setLongClickOptionsEnabled(() => [this._dockToggleButtonOption]);
    this._updateUI();
  }

  get element(): HTMLElement {
    return this._dockToggleButton.element;
  }

  /** None until the host has named one. */
  dockSide(): DockSide | undefined {
    return this._dockSide;
  }

  /** The host's answer to a request, or its own decision. */
  setDockSide(side: DockSide): void {
    // A repeated side would otherwise be stored as its own predecessor, and the main button would
    // lose the way back.
    if (side === this._dockSide) return;
    // Must run before _dockSide is overwritten. The first side that the host names has no
    // predecessor here, so the stored value stays as it was.
    if (this._dockSide) this._lastDockState.set(this._dockSide);
    this._dockSide = side;
    (side === 'undocked' ? userMetrics.WindowDocked : userMetrics.WindowUndocked).record();
    this._updateUI();
    this.dispatchEventToListeners('DockSideChanged', side);
  }

  /** Tells a panel whether its sidebar belongs below it instead of beside it: now, and whenever that changes. */
  followStacking(callback: (isStacked: boolean) => void): void {
    const { splitVerticallyWhenDockedToRight } = settings;
    // Undefined equals neither boolean, so the first check calls back even with false. Later, a
    // move from 'bottom' to 'undocked' stays false and calls nothing.
    let wasStacked: boolean | undefined;
    const check = () => {
      const isStacked = this._dockSide === 'right' && splitVerticallyWhenDockedToRight.get();
      if (isStacked === wasStacked) return;
      wasStacked = isStacked;
      callback(isStacked);
    };
    this.addEventListener('DockSideChanged', check);
    splitVerticallyWhenDockedToRight.addChangeListener(check);
    check();
  }

  /** The main button leads back to the previous side, the option button to the third one. */
  private _updateUI(): void {
    const current = this._dockSide;
    // Until the host has named a side, the body classes are left alone.
    if (current) {
      for (const { side, bodyClass } of sides) enableStyleClass(document.body, bodyClass, side === current);
    }
    this._dockToggleButton.setEnabled(true);
    const previous = this._lastDockState.get();
    const others = sides.filter(({ side }) => side !== current);
    // With current 'right' and previous 'bottom', the main button gets bottom and the option
    // button undocked. A previous side equal to the current one has been filtered out, so
    // others[0] steps in.
    const first = others.find(({ side }) => side === previous) ?? others[0];
    const second = others.find(other => other !== first)!;
    decorate(this._dockToggleButton, first);
    decorate(this._dockToggleButtonOption, second);
  }

  private _toggleDockState(event: VelsorEvent): void {
    // Both buttons share this handler; the event's target tells which of them was clicked.
    const { state } = event.target as unknown as StatusBarButton;
    const wanted = sides.find(({ buttonState }) => buttonState === state);
    if (wanted) ScrutorFrontendHost.requestSetDockSide(wanted.side);
  }
}

function decorate(button: StatusBarButton, { title, buttonState }: (typeof sides)[number]): void {
  button.title = title();
  button.state = buttonState;
}
