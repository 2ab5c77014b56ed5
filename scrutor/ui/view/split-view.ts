import './split-view.css';
import { createChild } from '../../foundation/page/elements.ts';
import { type Setting, settings } from '../../foundation/settings/settings.ts';
import type { EventTable } from '../../foundation/velsor-object.ts';
import { elementDragStart, keepTouches } from '../input/dragging.ts';
import { View } from './view.ts';

/** Serves both orientations when a split view is made without sizes. */
const defaultSidebarSize = 200;

/** Neither pane can be dragged smaller than this, in px. */
const smallestPaneSize = 20;

const layoutProperties = [
  'left',
  'right',
  'top',
  'bottom',
  'margin-left',
  'margin-right',
  'margin-top',
  'margin-bottom',
];

/** A least size; below 1 it is a share of the whole. */
interface Constraints {
  width: number;
  height: number;
}

/**
 * Two panes with a resizer between them: the sidebar has a size of its own, which is remembered, the main pane
 * takes the rest. "Vertical" puts them side by side.
 *
 * Sizes are px; when the defaults lie between 0 and 1, the sidebar keeps a share of the whole instead.
 */
export class SplitView<Events extends EventTable = object> extends View<Events> {
  private readonly _firstElement = createChild(this.element, 'div', 'split-view-main');
  private readonly _secondElement = createChild(this.element, 'div', 'split-view-sidebar');
  private readonly _resizerElement = createChild(this.element, 'div', 'split-view-resizer');
  private readonly _resizerElements = new Set<HTMLElement>();
  private _secondIsSidebar = true;
  private _isShowingOne = false;
  private _resizable = true;

  /** The size applied last; -1 when none is. */
  private _sidebarSize = -1;
  private readonly _useFraction: boolean;
  private _savedSidebarWidth: number;
  private _savedSidebarHeight: number;
  private readonly _minimumSidebar: Constraints = { width: 0, height: 0 };
  private readonly _minimumMain: Constraints = { width: 0, height: 0 };

  /** Measured when needed; 0 while unknown. */
  private _totalSize = 0;
  private _resizerElementSize = 0;

  /** Set while the panes are told about a new sidebar size, which is no reason to lay out again. */
  private _muteOnResize = false;
  private _dragOffset = 0;

  constructor(
    private _isVertical: boolean,
    private readonly _sidebarSizeSettingName?: string,
    defaultSidebarWidth?: number,
    defaultSidebarHeight?: number,
  ) {
    super();
    this.element.classList.add('split-view', 'fill', _isVertical ? 'hbox' : 'vbox');
    const defaults = [defaultSidebarWidth, defaultSidebarHeight].filter(size => size !== undefined);
    this._useFraction = defaults.length > 0 && defaults.every(size => size > 0 && size < 1);
    const substitute = this._useFraction ? defaults[0] : defaultSidebarSize;
    this._savedSidebarWidth = defaultSidebarWidth ?? substitute;
    this._savedSidebarHeight = defaultSidebarHeight ?? substitute;
    this.installResizer(this._resizerElement);
  }

  isVertical(): boolean {
    return this._isVertical;
  }

  setVertical(isVertical: boolean): void {
    if (this._isVertical === isVertical) return;
    this._isVertical = isVertical;
    this.element.classList.toggle('hbox', isVertical);
    this.element.classList.toggle('vbox', !isVertical);
    this._resetLayout();
    this._resizerElementSize = 0;
    this._sidebarSize = -1;
    if (this.isShowing()) this._updateLayout();
    for (const element of this._resizerElements) element.style.cursor = this._resizeCursor();
  }

  firstElement(): HTMLElement {
    return this._firstElement;
  }

  secondElement(): HTMLElement {
    return this._secondElement;
  }

  get mainElement(): HTMLElement {
    return this._secondIsSidebar ? this._firstElement : this._secondElement;
  }

  get sidebarElement(): HTMLElement {
    return this._secondIsSidebar ? this._secondElement : this._firstElement;
  }

  isSidebarSecond(): boolean {
    return this._secondIsSidebar;
  }

  setSecondIsSidebar(secondIsSidebar: boolean): void {
    this.mainElement.classList.remove('split-view-main');
    this.sidebarElement.classList.remove('split-view-sidebar');
    this._secondIsSidebar = secondIsSidebar;
    this.mainElement.classList.add('split-view-main');
    this.sidebarElement.classList.add('split-view-sidebar');
  }

  resizerElement(): HTMLElement {
    return this._resizerElement;
  }

  showOnlyFirst(): void {
    this._showOnly(this._firstElement, this._secondElement);
  }

  showOnlySecond(): void {
    this._showOnly(this._secondElement, this._firstElement);
  }

  private _showOnly(shown: HTMLElement, hidden: HTMLElement): void {
    shown.classList.remove('hidden');
    shown.classList.add('maximized');
    hidden.classList.add('hidden');
    hidden.classList.remove('maximized');
    this._resetLayout();
    this._isShowingOne = true;
    this._sidebarSize = -1;
    this.setResizable(false);
    this.doResize();
  }

  showBoth(): void {
    for (const pane of [this._firstElement, this._secondElement])
      pane.classList.remove('hidden', 'maximized');
    this._isShowingOne = false;
    this._sidebarSize = -1;
    this.setResizable(true);
    this.doResize();
  }

  setResizable(resizable: boolean): void {
    this._resizable = resizable;
    this._resizerElement.classList.toggle('hidden', !resizable);
  }

  /** Applies the size as far as both panes keep their least sizes, and remembers the outcome. */
  setSidebarSize(size: number): void {
    this._innerSetSidebarSize(size);
    this._saveSidebarSize();
  }

  /** Holds from the next layout on, unless a width has been stored. */
  setDefaultSidebarWidth(width: number): void {
    this._savedSidebarWidth = width;
  }

  /** In px; 0 before the first layout. */
  sidebarSize(): number {
    return Math.max(0, this._sidebarSize);
  }

  totalSize(): number {
    this._totalSize ||= this._isVertical ? this.element.offsetWidth : this.element.offsetHeight;
    return this._totalSize;
  }

  /** Least sizes of the sidebar in px, or as shares of the whole when below 1. */
  setSidebarElementConstraints(minWidth?: number, minHeight?: number): void {
    setConstraints(this._minimumSidebar, minWidth, minHeight);
  }

  setMainElementConstraints(minWidth?: number, minHeight?: number): void {
    setConstraints(this._minimumMain, minWidth, minHeight);
  }

  override wasShown(): void {
    this._updateLayout();
  }

  override onResize(): void {
    if (!this._muteOnResize) this._updateLayout();
  }

  /** Makes the element, a tab strip say, drag the border between the panes. */
  installResizer(element: HTMLElement): void {
    element.addEventListener('pointerdown', this._onDragStart);
    keepTouches(element);
    element.style.cursor = this._resizeCursor();
    this._resizerElements.add(element);
  }

  uninstallResizer(element: HTMLElement): void {
    element.removeEventListener('pointerdown', this._onDragStart);
    element.style.removeProperty('cursor');
    element.style.removeProperty('touch-action');
    this._resizerElements.delete(element);
  }

  /** Starts from the remembered size, so that a sidebar that had to shrink grows back with the window. */
  private _updateLayout(): void {
    this._totalSize = 0;
    this._innerSetSidebarSize(this._lastSidebarSize());
  }

  private _lastSidebarSize(): number {
    const remembered = this._isVertical ? this._savedSidebarWidth : this._savedSidebarHeight;
    const size = this._sizeSetting()?.get() || remembered;
    return this._useFraction ? size * this.totalSize() : size;
  }

  private _sizeSetting(): Setting<number | undefined> | undefined {
    const name = this._sidebarSizeSettingName;
    return name
      ? settings.createSetting<number | undefined>(this._isVertical ? name : `${name}H`, undefined)
      : undefined;
  }

  private _innerSetSidebarSize(requested: number): void {
    if (this._isShowingOne) {
      this._sidebarSize = requested;
      return;
    }
    const size = this._applyConstraints(requested);
    if (size < 0 || size === this._sidebarSize) return;

    this._resetLayout();
    const text = this._useFraction ? `${(size / this.totalSize()) * 100}%` : `${size}px`;
    this._resizerElementSize ||= this._isVertical
      ? this._resizerElement.offsetWidth
      : this._resizerElement.offsetHeight;
    const [first, second] = this._isVertical ? ['left', 'right'] : ['top', 'bottom'];
    const side = this._secondIsSidebar ? second : first;
    this.sidebarElement.style.flexBasis = text;
    this._resizerElement.style.setProperty(side, text);
    this._resizerElement.style.setProperty(`margin-${side}`, `${-this._resizerElementSize / 2}px`);
    this._sidebarSize = size;

    this._muteOnResize = true;
    this.doResize();
    this._muteOnResize = false;
  }

  private _resetLayout(): void {
    this.sidebarElement.style.removeProperty('flex-basis');
    for (const property of layoutProperties) this._resizerElement.style.removeProperty(property);
  }

  /** The nearest possible size; negative when the panes' least sizes do not fit together. */
  private _applyConstraints(size: number): number {
    const total = this.totalSize();
    const dimension = this._isVertical ? 'width' : 'height';
    const sidebar = leastSize(this._minimumSidebar[dimension], total);
    const main = leastSize(this._minimumMain[dimension], total);
    const floor = sidebar.size;
    const ceiling = total - main.size;
    if (floor <= ceiling) return Math.min(Math.max(size, floor), ceiling);

    // A least size in px holds against one that is only a share.
    if (main.isFraction && size >= floor && floor < total) return floor;
    if (sidebar.isFraction && size <= ceiling && ceiling < total) return ceiling;
    return -1;
  }

  private _saveSidebarSize(): void {
    // A pane that is hidden by its class has no extent, hence no share either.
    if (this._sidebarSize < 0 || !this.totalSize()) return;
    const size = this._useFraction ? this._sidebarSize / this.totalSize() : this._sidebarSize;
    if (this._isVertical) this._savedSidebarWidth = size;
    else this._savedSidebarHeight = size;
    this._sizeSetting()?.set(size);
  }

  /** The split views inside move along; what they show now is what their users want to find again. */
  private _saveSidebarSizeRecursively(): void {
    this._saveSidebarSize();
    saveInside(this);

    function saveInside(view: View): void {
      for (const child of view._children) {
        if (child._parentView !== view || !child._visible) continue;
        if (child instanceof SplitView) child._saveSidebarSize();
        saveInside(child);
      }
    }
  }

  private _resizeCursor(): string {
    return this._isVertical ? 'ew-resize' : 'ns-resize';
  }

  private readonly _onDragStart = (event: PointerEvent): void => {
    elementDragStart(
      event => this._startResizerDragging(event),
      event => this._resizerDragging(event),
      () => this._saveSidebarSizeRecursively(),
      this._resizeCursor(),
      event,
    );
  };

  private _startResizerDragging(event: PointerEvent): boolean {
    if (!this._resizable) return false;
    this._saveSidebarSizeRecursively();
    const edge = this._secondIsSidebar ? this.totalSize() - this._sidebarSize : this._sidebarSize;
    this._dragOffset = edge - this._pointerPosition(event);
    return true;
  }

  private _resizerDragging(event: PointerEvent): boolean {
    const offset = this._pointerPosition(event) + this._dragOffset;
    this.setSidebarSize(this._secondIsSidebar ? this.totalSize() - offset : offset);
    event.preventDefault();
    return false;
  }

  private _pointerPosition(event: PointerEvent): number {
    return this._isVertical ? event.pageX : event.pageY;
  }
}

function setConstraints(constraints: Constraints, width?: number, height?: number): void {
  if (typeof width === 'number') constraints.width = width;
  if (typeof height === 'number') constraints.height = height;
}

function leastSize(minimum: number, total: number): { size: number; isFraction: boolean } {
  const isFraction = minimum > 0 && minimum < 1;
  const size = isFraction ? Math.round(total * minimum) : minimum;
  return { size: Math.max(size, smallestPaneSize), isFraction };
}
