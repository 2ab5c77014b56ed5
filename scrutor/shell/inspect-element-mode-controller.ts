import './inspect-element-mode-controller.css';
import { longestWait } from '../foundation/edit-queue.ts';
import { NewestOnly } from '../foundation/newest-only.ts';
import { consume } from '../foundation/page/events.ts';
import { settings } from '../foundation/settings/settings.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { StatusBarButton } from '../ui/bar/status-bar-button.ts';
import { KeyboardShortcut, type ShortcutDescriptor } from '../ui/input/keyboard-shortcut.ts';
import { untilNextStep } from '../ui/input/user-input.ts';

declare module '../foundation/velsor.ts' {
  interface VelsorNamespace {
    /** Absent in the window of a worker, which has no document. */
    inspectElementModeController?: InspectElementModeController;
  }
}

/** Switches the mode in which the user points at a node in the inspected page. */
export class InspectElementModeController {
  /** Shows what the backend has agreed to. */
  readonly toggleSearchButton = new StatusBarButton(
    UIString('Select node to inspect'),
    'node-search-status-bar-item',
  );
  private readonly _replies = new NewestOnly();
  /** The backend has been asked to switch it on, and may have done so. */
  private _isStarting = false;
  private _askedAt = 0;
  private _nextStep: AbortSignal | undefined;
  private readonly _shortcut = InspectElementModeController.createShortcut();

  constructor() {
    this.toggleSearchButton.addEventListener('click', this.toggleSearch, this);
    this._followPage();
  }

  /**
   * The button is off while there is no page to point at. Only a refused document tells that: before somebody needs
   * one, none is asked for, and a backend that reports no frames may have one.
   */
  private _followPage(): void {
    const { domAgent, resourceTreeModel } = Velsor;
    const enable = () => this.toggleSearchButton.setEnabled(true);
    domAgent.addEventListener('DocumentUpdated', enable);
    resourceTreeModel.addEventListener('MainFrameCreatedOrNavigated', enable);
    domAgent.addEventListener('DocumentRefused', () => {
      if (!resourceTreeModel.mainFrame) this.toggleSearchButton.setEnabled(false);
    });
  }

  static createShortcut(): ShortcutDescriptor {
    const { CtrlOrMeta, Shift } = KeyboardShortcut.Modifiers;
    return KeyboardShortcut.makeDescriptor('c', CtrlOrMeta | Shift);
  }

  enabled(): boolean {
    return this.toggleSearchButton.toggled;
  }

  /** Whether the user has asked for the mode, and may point at a node already. An answer that is lost ends that, too. */
  isStarting(): boolean {
    return this._isStarting && performance.now() - this._askedAt < longestWait;
  }

  /** Present while the mode may be on; aborted by whatever the user does here after switching it on. */
  get nextStep(): AbortSignal | undefined {
    return this._nextStep;
  }

  /** False if it was off. */
  disable(): boolean {
    const mayBeOn = this.enabled() || this._isStarting;
    if (mayBeOn) this._setEnabled(false);
    return mayBeOn;
  }

  toggleSearch(): void {
    this._setEnabled(!this.enabled());
  }

  private _setEnabled(enabled: boolean): void {
    this._isStarting = enabled;
    this._askedAt = performance.now();
    this._nextStep = enabled ? untilNextStep() : undefined;
    const answered = this._replies.callback((error: string | null) => {
      this._isStarting = false;
      // A backend that answers everything with nothing has no document, and so no node to pick.
      if (!error) this.toggleSearchButton.toggled = enabled && Boolean(Velsor.domAgent.existingDocument());
    });
    Velsor.domAgent.setInspectModeEnabled(enabled, settings.showShadowDOM.get(), answered);
  }

  /** Whether the key was this controller's. */
  handleShortcut(event: KeyboardEvent): boolean {
    if (KeyboardShortcut.makeKeyFromEvent(event) !== this._shortcut.key) return false;
    this.toggleSearch();
    consume(event, true);
    return true;
  }
}
