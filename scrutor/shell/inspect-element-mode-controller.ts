import './inspect-element-mode-controller.css';
import { consume } from '../foundation/page/events.ts';
import { settings } from '../foundation/settings/settings.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { StatusBarButton } from '../ui/bar/status-bar-button.ts';
import { KeyboardShortcut, type ShortcutDescriptor } from '../ui/input/keyboard-shortcut.ts';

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
  private readonly _shortcut = InspectElementModeController.createShortcut();

  constructor() {
    this.toggleSearchButton.addEventListener('click', this.toggleSearch, this);
  }

  static createShortcut(): ShortcutDescriptor {
    const { CtrlOrMeta, Shift } = KeyboardShortcut.Modifiers;
    return KeyboardShortcut.makeDescriptor('c', CtrlOrMeta | Shift);
  }

  enabled(): boolean {
    return this.toggleSearchButton.toggled;
  }

  disable(): void {
    if (this.enabled()) this.toggleSearch();
  }

  toggleSearch(): void {
    const enabled = !this.enabled();
    Velsor.domAgent.setInspectModeEnabled(enabled, settings.showShadowDOM.get(), error => {
      // A backend that answers everything with nothing has no document, and so no node to pick.
      if (!error) this.toggleSearchButton.toggled = enabled && Boolean(Velsor.domAgent.existingDocument());
    });
  }

  /** Whether the key was this controller's. */
  handleShortcut(event: KeyboardEvent): boolean {
    if (KeyboardShortcut.makeKeyFromEvent(event) !== this._shortcut.key) return false;
    this.toggleSearch();
    consume(event, true);
    return true;
  }
}
