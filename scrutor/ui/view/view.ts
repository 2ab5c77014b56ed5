import '../base.css';
import { positionAt, Size } from '../../foundation/page/elements.ts';
import { isAncestor } from '../../foundation/page/nodes.ts';
import { type EventTable, VelsorObject } from '../../foundation/velsor-object.ts';
import { setCurrentFocusElement } from '../input/focus.ts';
import { assertView, canMove, insertViewElement, removeViewElement, viewOfElement } from './view-tree.ts';

/** Hands over a view, at once or when its code has come; or says that the code could not be had. */
export type ViewFactory = (arrived: (view: View) => void, failed: () => void) => void;

interface ScrollPosition {
  top: number;
  left: number;
}

const scrollPositions = new WeakMap<Element, ScrollPosition>();

/**
 * The base of panels, panes and everything else that wants to know when it comes on screen. A view owns one
 * element; `show` and `detach` are the only ways to put it into the page and to take it out.
 *
 * Views form a tree that mirrors the page's. When one is shown, `wasShown` and `onResize` run on it first,
 * then on the views inside it; when it is hidden, `willHide` runs on the inner ones first. Views that are
 * shown from within such a hook are reached by the same walk, once.
 */
export class View<Events extends EventTable = object> extends VelsorObject<Events> {
  readonly element: HTMLElement = document.createElement('div');

  _parentView: View | undefined;
  readonly _children: View[] = [];
  /** Shown and not detached since; on screen only when the parent is. */
  _visible = false;
  private _isRoot = false;
  private _isShowing = false;
  private _hideOnDetach = false;
  /** True while `willHide` runs for a view that only moves in the page: the focus and a half-typed text stay in it. */
  protected _isMoving = false;
  /** How many of this view's hooks are running. */
  private _notificationDepth = 0;
  private _defaultFocusedElement: HTMLElement | undefined;

  constructor() {
    super();
    viewOfElement.set(this.element, this);
  }

  /** Logs the call stack and throws when the condition is false. */
  static _assert(condition: unknown, message: string): asserts condition {
    assertView(condition, message);
  }

  /** A root can be shown where no view lies above: the main window, a popover in the body. */
  markAsRoot(): void {
    View._assert(!this.element.parentElement, 'Attempt to mark as root attached node');
    this._isRoot = true;
  }

  parentView(): View | undefined {
    return this._parentView;
  }

  /** Whether the view is on screen: it and all views above it are shown. */
  isShowing(): boolean {
    return this._isShowing;
  }

  /** `detach` then leaves the element where it is, without the class "visible". */
  setHideOnDetach(): void {
    this._hideOnDetach = true;
  }

  wasShown(): void {}

  willHide(): void {}

  onResize(): void {}

  /**
   * Shows the view as the last child of the element, or before the given one. Shown elsewhere before, its element
   * moves there without leaving the page: the focus, a half-typed text and the page in a frame stay.
   */
  show(parentElement: Element, insertBefore?: Node | null): void {
    View._assert(parentElement, 'Attempt to attach view with no parent element');
    const isInPlace = this.element.parentElement === parentElement;
    if (isInPlace && this._visible) return;
    if (!isInPlace) {
      if (this.element.parentElement) this._leaveParentView();
      this._joinParentView(parentElement);
    }

    this._visible = true;
    if (this._parentIsShowing()) this._processWillShow();
    this.element.classList.add('visible');
    if (!isInPlace) insertViewElement(parentElement, this.element, insertBefore);
    if (this._parentIsShowing()) this._processWasShown();
  }

  private _joinParentView(parentElement: Element): void {
    let above: Element | null = parentElement;
    while (above && !viewOfElement.has(above)) above = above.parentElement;
    if (!above) {
      View._assert(this._isRoot, 'Attempt to attach view to orphan node');
      return;
    }
    this._parentView = viewOfElement.get(above)!;
    const siblings = this._parentView._children;
    if (!siblings.includes(this)) siblings.push(this);
    this._isRoot = false;
  }

  /** Takes the view off the page; one that hides on detach stays there unless this is overridden. */
  detach(overrideHideOnDetach?: boolean): void {
    if (!this.element.parentElement) return;
    if (this._hideOnDetach && !overrideHideOnDetach) {
      this._hide();
      this.element.classList.remove('visible');
      return;
    }
    this._leaveParentView();
    removeViewElement(this.element);
  }

  private _hide(): void {
    if (this._visible && this._parentIsShowing()) {
      if (!this._isMoving) endSelectionAround(this.element);
      this._processWillHide();
    }
    this._visible = false;
  }

  /** The element stays where it is. */
  private _leaveParentView(): void {
    this._hide();
    const parent = this._parentView;
    if (!parent) {
      View._assert(this._isRoot, 'Removing non-root view from DOM');
      return;
    }
    const index = parent._children.indexOf(this);
    View._assert(index >= 0, 'Attempt to remove non-child view');
    parent._children.splice(index, 1);
    this._parentView = undefined;
  }

  /** Hides the view. If its element is in the page, it waits in that one, which is hidden, for the view's next place. */
  waitIn(parentElement: Element): void {
    if (!this.element.parentElement) return;
    this._isMoving = canMove(this.element, parentElement);
    this._leaveParentView();
    this._isMoving = false;
    this._joinParentView(parentElement);
    insertViewElement(parentElement, this.element);
  }

  detachChildViews(): void {
    for (const child of [...this._children]) child.detach();
  }

  /** The elements whose scroll offsets survive hiding. */
  elementsToRestoreScrollPositionsFor(): Element[] {
    return [this.element];
  }

  storeScrollPositions(): void {
    for (const element of this.elementsToRestoreScrollPositionsFor())
      scrollPositions.set(element, { top: element.scrollTop, left: element.scrollLeft });
  }

  restoreScrollPositions(): void {
    for (const element of this.elementsToRestoreScrollPositionsFor()) {
      const position = scrollPositions.get(element);
      if (position?.top) element.scrollTop = position.top;
      if (position?.left) element.scrollLeft = position.left;
    }
  }

  /** Whether `highlightPosition` can reveal a line of source text. */
  canHighlightPosition(): boolean {
    return false;
  }

  /** Line and column count from zero. */
  highlightPosition(_line: number, _column?: number): void {}

  /** Runs `onResize` on this view and all that are shown inside it. */
  doResize(): void {
    if (this._inNotification() || !this._isShowing) return;
    this._notify(this.onResize);
    this._callOnVisibleChildren(child => child.doResize());
  }

  /** Writes the tree of views below this one to the browser's console. */
  printViewHierarchy(): void {
    const lines: string[] = [];
    this._collectViewHierarchy('', lines);
    console.log(lines.join('\n'));
  }

  private _collectViewHierarchy(prefix: string, lines: string[]): void {
    lines.push(`${prefix}[${this.element.className}]${this._children.length ? ' {' : ''}`);
    for (const child of this._children) child._collectViewHierarchy(`${prefix}    `, lines);
    if (this._children.length) lines.push(`${prefix}}`);
  }

  defaultFocusedElement(): HTMLElement | undefined {
    return this._defaultFocusedElement ?? this.element;
  }

  setDefaultFocusedElement(element: HTMLElement): void {
    this._defaultFocusedElement = element;
  }

  /** Focuses the default element unless the focus is inside it already. */
  focus(): void {
    const element = this.defaultFocusedElement();
    if (!element || isAncestor(element, document.activeElement)) return;
    setCurrentFocusElement(element);
  }

  /** The natural size of a view that is not attached. */
  measurePreferredSize(): Size {
    const { element } = this;
    const { position } = element.style;
    insertViewElement(document.body, element);
    element.style.position = 'absolute';
    positionAt(element, 0, 0);
    const size = new Size(element.offsetWidth, element.offsetHeight);
    positionAt(element, undefined, undefined);
    element.style.position = position;
    removeViewElement(element);
    return size;
  }

  private _parentIsShowing(): boolean {
    return this._isRoot || (this._parentView?._isShowing ?? false);
  }

  private _inNotification(): boolean {
    return this._notificationDepth > 0 || (this._parentView?._inNotification() ?? false);
  }

  private _notify(hook: () => void): void {
    this._notificationDepth++;
    try {
      hook.call(this);
    } finally {
      this._notificationDepth--;
    }
  }

  private _callOnVisibleChildren(step: (child: View) => void): void {
    for (const child of [...this._children]) if (child._parentView === this && child._visible) step(child);
  }

  private _processWillShow(): void {
    this._callOnVisibleChildren(child => child._processWillShow());
    this._isShowing = true;
  }

  private _processWasShown(): void {
    if (this._inNotification()) return;
    this.restoreScrollPositions();
    this._notify(this.wasShown);
    this._notify(this.onResize);
    this._callOnVisibleChildren(child => child._processWasShown());
  }

  private _processWillHide(): void {
    if (this._inNotification()) return;
    this.storeScrollPositions();
    this._callOnVisibleChildren(child => child._processWillHide());
    this._notify(this.willHide);
    this._isShowing = false;
  }
}

/** "Select all" may reach beyond a view on both sides. What comes in its place has not been selected. */
function endSelectionAround(element: HTMLElement): void {
  const selection = getSelection();
  if (selection?.isCollapsed !== false || !selection.containsNode(element, true)) return;
  const { anchorNode, focusNode } = selection;
  if (!element.contains(anchorNode) && !element.contains(focusNode)) selection.removeAllRanges();
}

/** Calls back whenever its size may have changed. */
export class ViewWithResizeCallback extends View {
  constructor(private readonly _resizeCallback: () => void) {
    super();
  }

  override onResize(): void {
    this._resizeCallback();
  }
}
