import './toolbar.css';
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { consume } from '../../foundation/page/events.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import type { Panel } from '../../shell/panel.ts';
import type { PanelDescriptor } from '../../shell/panel-descriptor.ts';
import type { ScrutorView } from '../../shell/scrutor-view.ts';
import { setCurrentMenu } from '../../ui/menu/menu-choice.ts';
import { SoftContextMenu } from '../../ui/menu/soft-context-menu.ts';
import { invokeOnceAfterBatchUpdate } from '../../ui/text/batch-update.ts';
import { installDockDrag } from './dock-drag.ts';
import { ToolbarDropdown } from './toolbar-dropdown.ts';

/**
 * Offers the panels as a row of buttons. Those that do not fit wrap onto lines that are not seen, and are listed in a
 * drop-down. Its owner places it, and tells it of a new width and of the panel that is selected.
 */
export class Toolbar {
  readonly element = createElementWithClass('div', 'panel-toolbar');
  private readonly _leftToolbarElement = createChild(this.element, 'div', 'toolbar-controls-left');
  private readonly _rightToolbarElement = createChild(this.element, 'div', 'toolbar-controls-right');
  private readonly _dropdownButton = createChild(this.element, 'button', 'toolbar-dropdown-arrow hidden');
  /** In the order of the bar. */
  private readonly _buttons = new Map<PanelDescriptor, HTMLElement>();
  private _dropdown: ToolbarDropdown | undefined;

  constructor(private readonly _scrutorView: Pick<ScrutorView, 'showPanel' | 'currentPanel'>) {
    this._dropdownButton.textContent = '»';
    this._dropdownButton.addEventListener('click', () => this._toggleDropdown());
    this._dropdownButton.addEventListener('contextmenu', event => this._showPanelsMenu(event));
    installDockDrag(
      this.element,
      target => target === this.element || target.matches('.toolbar-item:not(.toggleable)'),
    );
  }

  resize(): void {
    invokeOnceAfterBatchUpdate(this, this._updateOverflow);
  }

  addPanel(descriptor: PanelDescriptor): void {
    const button = this._createPanelButton(descriptor);
    this._buttons.set(descriptor, button);
    this.element.append(button);
    this.resize();
  }

  leftToolbarElement(): HTMLElement {
    return this._leftToolbarElement;
  }

  rightToolbarElement(): HTMLElement {
    return this._rightToolbarElement;
  }

  panelSelected({ name }: Panel): void {
    for (const [descriptor, button] of this._buttons)
      button.classList.toggle('toggled-on', descriptor.name() === name);
  }

  close(): void {
    ScrutorFrontendHost.closeWindow();
  }

  private _createPanelButton(descriptor: PanelDescriptor): HTMLElement {
    const button = createElementWithClass('button', 'toolbar-item toggleable');
    button.classList.add(descriptor.name());
    button.classList.toggle('toggled-on', this._isCurrent(descriptor));
    const label = createChild(button, 'div', 'toolbar-label');
    label.textContent = descriptor.title();
    label.dataset.title = descriptor.title();
    // The sheet repeats the title to keep its width, and that is not to be read out.
    button.ariaLabel = descriptor.title();
    button.addEventListener('click', () => this._showPanel(descriptor));
    return button;
  }

  private _isCurrent(descriptor: PanelDescriptor): boolean {
    return descriptor.name() === this._scrutorView.currentPanel()?.name;
  }

  private _showPanel(descriptor: PanelDescriptor): void {
    this._dropdown?.hide();
    this._scrutorView.showPanel(descriptor.name());
  }

  private _updateOverflow(): void {
    this._dropdown?.hide();
    // Measured without the arrow: no button is to wrap only because that takes its place.
    this._dropdownButton.classList.add('hidden');
    this._dropdownButton.classList.toggle('hidden', this.element.scrollHeight <= this.element.clientHeight);
    // Tab would scroll a hidden line into the bar.
    const wrapped = this._wrappedDescriptors();
    for (const [descriptor, button] of this._buttons) button.inert = wrapped.includes(descriptor);
  }

  private _wrappedDescriptors(): PanelDescriptor[] {
    const lineHeight = this._buttons.values().next().value?.offsetHeight;
    if (!lineHeight) return [];
    return [...this._buttons]
      .filter(([, button]) => button.offsetTop >= lineHeight)
      .map(([descriptor]) => descriptor);
  }

  private _toggleDropdown(): void {
    this._dropdown ??= new ToolbarDropdown(this.element, this._dropdownButton, () =>
      this._wrappedDescriptors().map(descriptor => this._createPanelButton(descriptor)),
    );
    if (this._dropdown.visible) this._dropdown.hide();
    else this._dropdown.show();
  }

  /** Drawn in the page, whatever menus the host has. */
  private _showPanelsMenu(event: MouseEvent): void {
    const wrapped = this._wrappedDescriptors();
    setCurrentMenu(new Map(wrapped.map((descriptor, id) => [id, () => this._showPanel(descriptor)])));
    new SoftContextMenu(
      wrapped.map((descriptor, id) => ({
        type: 'checkbox',
        id,
        label: descriptor.title(),
        checked: this._isCurrent(descriptor),
        enabled: true,
      })),
    ).show(event);
    consume(event, true);
  }
}
