import type { Panel } from './panel.ts';

/**
 * One tab of the main window. The panel behind it is made when somebody first asks for it, and from then
 * on kept for the life of the page.
 */
export class PanelDescriptor {
  private _panel?: Panel;
  private _isCreatingPanel = false;

  /** `name` is also the name of the panel that `create` makes, and unique among the tabs. */
  constructor(
    private readonly _name: string,
    private readonly _title: string,
    private readonly _create: () => Panel,
  ) {}

  name(): string {
    return this._name;
  }

  title(): string {
    return this._title;
  }

  panel(): Panel {
    if (this._panel) return this._panel;
    console.assert(!this._isCreatingPanel, 'PanelDescriptor.panel() is called from inside itself: ');
    this._isCreatingPanel = true;
    try {
      this._panel = this._create();
    } finally {
      this._isCreatingPanel = false;
    }
    return this._panel;
  }

  /** Adds the panel's lines to the keyboard help; called once, before any tab exists. */
  registerShortcuts(): void {}
}
