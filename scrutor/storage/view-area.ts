import { createChild } from '../foundation/page/elements.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { ResourceSourceFrame } from '../source-view/frame/resource-source-frame.ts';
import { isBeingEdited } from '../ui/input/editing.ts';
import { keepKeysForNextField } from '../ui/input/type-ahead.ts';
import { isUserActing } from '../ui/input/user-input.ts';
import { awaitedText, createEmptyNote, EmptyView, keepEmptyText, noPageText } from '../ui/view/empty-view.ts';
import type { View } from '../ui/view/view.ts';
import { StorageView } from './storage-view.ts';

/** Beside the tree: the view of the selected row, and below it a strip with that view's controls. */
export class ViewArea {
  private readonly _viewsElement: HTMLElement;
  private readonly _statusBarElement: HTMLElement;
  /** For rows that have nothing to show but their name. */
  private readonly _categoryView = new EmptyView('');
  private _visibleView: View | undefined;
  /** Had the keyboard in a view that the page has taken away. */
  private _formerFocus: Element | undefined;
  private _wasTyping = false;
  /** The address of the file that was being read there. */
  private _formerFile: string | undefined;
  /** Types what is meant for a prompt once that is there again. */
  private _typeHeldKeys: (() => void) | undefined;
  /** Whether the row that the user chose last has been looked for. */
  private _isPageLoaded = false;
  /** Shown by the panel itself, for want of that row. */
  private _standIn: View | undefined;

  constructor(parentElement: Element) {
    const element = createChild(parentElement, 'div', 'fill vbox');
    this._viewsElement = createChild(element, 'div', 'resources-main');
    const hint = createEmptyNote(element);
    keepEmptyText(() => {
      hint.textContent = Velsor.resourceTreeModel.mainFrame
        ? UIString('Select a row to see what it holds.')
        : awaitedText(noPageText);
    });
    this._statusBarElement = createChild(element, 'div', 'resources-status-bar status-bar');
  }

  get visibleView(): View | undefined {
    return this._visibleView;
  }

  /** Whether the row that the user chose last may still be shown when it comes: nobody has turned to anything else. */
  isFreeFor(selectedRow: object | undefined): boolean {
    if (!this._isPageLoaded || !selectedRow) return this._isPageLoaded;
    const isStandIn = this._standIn !== undefined && this._standIn === this._visibleView;
    return isStandIn && !this._viewsElement.contains(document.activeElement);
  }

  showView(view: View, statusBarItems: Element[] = []): void {
    if (this._visibleView === view) return;
    this._detachView();
    this._visibleView = view;
    this._statusBarElement.replaceChildren(...statusBarItems);
    view.show(this._viewsElement);
    if (this._formerFocus && view instanceof StorageView) this._goOnIn(view);
    else if (this._formerFile !== undefined && this._formerFile === fileIn(view)) this._readOnIn(view);
  }

  /** Whoever was typing goes on only in the same text: in a table, their Backspace would delete an item. */
  private _goOnIn(view: StorageView): void {
    if (!this._wasTyping || view.defaultFocusedElement() === this._formerFocus) view.focusWhenFilled();
    this._endWaiting();
  }

  /** Files are only read here, so no key that was meant for the text before does any harm. */
  private _readOnIn(view: View): void {
    if (document.activeElement === document.body) view.focus();
    this._endWaiting();
  }

  /** Nobody waits any longer for what has not come back by now. */
  pageLoaded(hasStandIn: boolean): void {
    this._isPageLoaded = true;
    this._standIn = hasStandIn ? this._visibleView : undefined;
    this._endWaiting();
  }

  private _endWaiting(): void {
    this._typeHeldKeys?.();
    this._typeHeldKeys = undefined;
    this._formerFocus = undefined;
    this._formerFile = undefined;
  }

  showCategoryView(text: string): void {
    this._categoryView.text = text;
    this.showView(this._categoryView);
  }

  /** Nothing happens when another one is visible. */
  closeView(view: View | undefined): void {
    if (!view || view !== this._visibleView) return;
    this._detachView();
    this._visibleView = undefined;
    this._statusBarElement.replaceChildren();
  }

  private _detachView(): void {
    const { activeElement } = document;
    if (activeElement && !isUserActing() && this._viewsElement.contains(activeElement)) {
      this._formerFocus = activeElement;
      this._wasTyping = isBeingEdited(activeElement);
      this._formerFile = fileIn(this._visibleView);
      if (this._wasTyping && isPromptOf(this._visibleView, activeElement))
        this._typeHeldKeys ??= keepKeysForNextField();
    }
    this._visibleView?.detach();
  }

  /** Closes what belonged to the page. */
  reset(): void {
    this._isPageLoaded = false;
    if (this._visibleView !== this._categoryView) this.closeView(this._visibleView);
  }
}

/** A prompt comes back with its view, as it was. A cell that was edited does not, so no key waits for it. */
function isPromptOf(view: View | undefined, text: Element): boolean {
  return view instanceof StorageView && view.defaultFocusedElement() === text;
}

function fileIn(view: View | undefined): string | undefined {
  return view instanceof ResourceSourceFrame ? view.content.contentURL() : undefined;
}
