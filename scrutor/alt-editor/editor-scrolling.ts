import type { TextRange } from '../foundation/text/text-range.ts';
import type { TextEditorGutterPanel } from './gutter/gutter-panel.ts';
import { lineAfterChange } from './model/line-attributes.ts';
import type { TextEditorMainPanel } from './text-panel/main-panel.ts';

/** What is in view. */
interface Viewport {
  top: number;
  left: number;
  firstLine: number;
  lastLine: number;
}

/** A line that was asked for while there was no layout to scroll in. */
interface WantedLine {
  lineNumber: number;
  atTop: boolean;
}

/** Scrolling counts as finished after this time without any, in ms. */
const scrollRest = 100;

/** Scrolls text and gutter as one. While they are hidden it answers from memory, and keeps what it is asked to do. */
export class EditorScrolling {
  private _isShown = false;
  private _whileHidden: Viewport = { top: 0, left: 0, firstLine: 0, lastLine: 0 };
  private _inherited: Viewport | undefined;
  private _wanted: WantedLine | undefined;
  private _restTimer = 0;

  constructor(
    private readonly _mainPanel: TextEditorMainPanel,
    private readonly _gutterPanel: TextEditorGutterPanel,
    private readonly _cameToRest: (firstVisibleLine: number) => void,
  ) {
    const text = _mainPanel.element;
    text.addEventListener('scroll', () => this._handleScrollChanged());
    const scrollFromGutter = ({ ctrlKey, deltaX, deltaY }: WheelEvent) => {
      // With Ctrl the wheel changes the size of the page.
      if (!ctrlKey) text.scrollBy(deltaX, deltaY);
    };
    _gutterPanel.element.addEventListener('wheel', scrollFromGutter, { passive: true });
  }

  /** To be called once the view's own offsets are restored, which would undo whatever came before. */
  wasShown(): void {
    this._isShown = true;
    const [inherited, wanted] = [this._inherited, this._wanted];
    this._inherited = this._wanted = undefined;
    if (inherited) this._mainPanel.element.scrollTo(inherited.left, inherited.top);
    if (wanted) this._show(wanted);
    this.syncGutter();
  }

  willHide(): void {
    clearTimeout(this._restTimer);
    this._whileHidden = this.viewport();
    this._isShown = false;
  }

  viewport(): Viewport {
    if (!this._isShown) return this._whileHidden;
    const panel = this._mainPanel;
    // Only rows know their lines, and a scroll may not have led to any yet.
    panel.repaintAll();
    const top = Math.round(panel.scrollTop());
    return {
      top,
      left: panel.element.scrollLeft,
      firstLine: panel.lineNumberAtOffset(top),
      lastLine: panel.lineNumberAtOffset(top + Math.max(0, panel.clientHeight() - 1)),
    };
  }

  scrollToLine(lineNumber: number): void {
    this._show({ lineNumber, atTop: true });
  }

  revealLine(lineNumber: number): void {
    this._show({ lineNumber, atTop: false });
  }

  inherit(other: EditorScrolling): void {
    this._inherited = this._whileHidden = other.viewport();
    this._wanted = undefined;
    if (this._isShown) this.wasShown();
  }

  followEdit(oldRange: TextRange, newRange: TextRange): void {
    const wanted = this._wanted;
    if (wanted)
      wanted.lineNumber = lineAfterChange(wanted.lineNumber, oldRange, newRange) ?? newRange.startLine;
  }

  syncGutter(): void {
    const { clientHeight, scrollTop } = this._mainPanel.element;
    this._gutterPanel.syncClientHeight(clientHeight);
    this._gutterPanel.element.scrollTop = scrollTop;
  }

  private _show(wanted: WantedLine): void {
    const { lineNumber, atTop } = wanted;
    if (!this._isShown) {
      this._wanted = wanted;
      if (atTop) this._whileHidden = { ...this._whileHidden, firstLine: lineNumber, lastLine: lineNumber };
      return;
    }
    if (atTop) this._mainPanel.scrollToLine(lineNumber);
    else this._mainPanel.revealLine(lineNumber);
    this.syncGutter();
    this._gutterPanel.repaintAll();
  }

  private _handleScrollChanged(): void {
    clearTimeout(this._restTimer);
    if (this._isShown)
      this._restTimer = window.setTimeout(() => this._cameToRest(this.viewport().firstLine), scrollRest);
  }
}
