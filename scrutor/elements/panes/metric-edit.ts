import type { CSSProperty } from '../../css/records/css-property.ts';
import type { CSSStyleDeclaration } from '../../css/records/css-style-declaration.ts';
import { EditQueue } from '../../foundation/edit-queue.ts';
import { NewestOnly } from '../../foundation/newest-only.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { EditingConfig, type EditingSession, startEditing } from '../../ui/input/editing.ts';
import { CSSNumberRegex, handleElementValueModifications } from '../../ui/input/value-stepping.ts';
import { frameSize, type Metric, neutralValue, noValue, withoutPx } from './box-model.ts';

/** The inline style of one element. Changes that still wait go to it, whichever node is selected by then. */
export class InlineStyle {
  readonly queue = new EditQueue();
  /** As far as the pane knows. */
  isEditable = false;
  private readonly _replies = new NewestOnly();

  constructor(private readonly _nodeId = 0) {}

  /** As the page has it by now: edits name a declaration by its index, and the page may set others meanwhile. */
  read(callback: (style: CSSStyleDeclaration | null) => void): void {
    Velsor.cssModel.getInlineStylesAsync(this._nodeId, this._replies.callback(callback));
  }

  /** A reading that is still awaited leads to nothing any more. */
  forgetReading(): void {
    this._replies.forget();
  }
}

export interface MetricEditDelegate {
  /** The field is gone; what it has written may still be on its way. */
  closed(): void;
  /** The page has taken a value. */
  written(isCommit: boolean): void;
  /** Nothing more will be written. */
  settled(): void;
}

/** One number of the box model while it is a field. Stepping it changes the page at once. */
export class MetricEdit {
  private readonly _session: EditingSession;
  private readonly _listeners = new AbortController();
  /** The text of the declaration before the first step that the page may have taken; empty if that has added it. */
  private _original: string | undefined;

  constructor(
    private readonly _metric: Metric,
    private readonly _inline: InlineStyle,
    private readonly _delegate: MetricEditDelegate,
  ) {
    const { element } = _metric;
    element.addEventListener('keydown', event => this._step(event), { signal: this._listeners.signal });
    const config = new EditingConfig(
      (_element, text, oldText) => this._finish(text === oldText ? undefined : this._valueFor(text)),
      () => this._finish(undefined),
    );
    this._session = startEditing(element, config)!;
    getSelection()?.selectAllChildren(element);
  }

  cancel(): void {
    this._session.cancel();
  }

  private _step(event: KeyboardEvent): void {
    const { element, box } = this._metric;
    const constrain = (value: string | number) =>
      box !== 'margin' && typeof value === 'number' ? Math.max(value, 0) : value;
    handleElementValueModifications(
      event,
      element,
      (_old, word) => this._preview(word),
      undefined,
      constrain,
    );
  }

  private _preview(text: string): void {
    if (!this._inline.isEditable) {
      this.cancel();
      return;
    }
    const value = this._valueFor(text);
    if (value !== undefined) this._inline.queue.preview(done => this._write(value, false, done));
  }

  /** Without a value the page gets back what it had. */
  private _finish(value: string | undefined): void {
    this._listeners.abort();
    this._delegate.closed();
    this._inline.queue.enqueue(done => {
      const settle = () => {
        this._delegate.settled();
        done();
      };
      if (value === undefined) this._revert(settle);
      else this._write(value, true, settle);
    });
  }

  /** The value of the property that makes the drawing show the text; none where there is no such value. */
  private _valueFor(text: string): string | undefined {
    const { box, styleProperty, computedStyle } = this._metric;
    let value = text.trim().toLowerCase();
    if (!value || value === noValue) value = neutralValue(box);
    if (CSSNumberRegex.test(value)) value += 'px';

    const frame = box === 'content' ? frameSize(computedStyle, styleProperty) : undefined;
    if (frame === undefined) return value;
    if (!value.endsWith('px')) {
      Velsor.showErrorMessage(
        UIString(
          'For elements with box-sizing: border-box, only absolute content area dimensions can be applied',
        ),
      );
      return undefined;
    }
    const size = Number(withoutPx(value));
    return Number.isNaN(size) ? undefined : `${size + frame}px`;
  }

  private _write(value: string, isCommit: boolean, done: () => void): void {
    this._inline.read(style => {
      if (!style?.id) {
        done();
        return;
      }
      const property = this._declarationIn(style);
      const isFirst = this._original === undefined;
      this._original ??= property?.propertyText ?? '';
      const reply = (newStyle: CSSStyleDeclaration | null) => {
        if (!newStyle && isFirst) this._original = undefined;
        if (newStyle) {
          // An overwritten declaration has its mark already.
          if (isCommit && !property) Velsor.cssModel._endStep();
          this._delegate.written(isCommit);
        }
        done();
      };
      if (property) property.setValue(value, isCommit, true, reply);
      else style.appendProperty(this._metric.styleProperty, value, reply);
    });
  }

  private _revert(done: () => void): void {
    const original = this._original;
    if (original === undefined) {
      this._inline.forgetReading();
      done();
      return;
    }
    this._inline.read(style => {
      const property = style?.id && this._declarationIn(style);
      if (property) property.setText(original, false, true, () => done());
      else done();
    });
  }

  /**
   * The one that counts; one that is switched off would lose to it. A side that the page has only worked out from a
   * shorthand has no text to overwrite, or to put back.
   */
  private _declarationIn(style: CSSStyleDeclaration): CSSProperty | undefined {
    const ofSide = style.allProperties.filter(({ name }) => name === this._metric.styleProperty);
    return ofSide.find(({ active }) => active) ?? ofSide.find(({ disabled }) => disabled);
  }
}
