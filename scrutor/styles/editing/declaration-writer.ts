import type { CSSProperty } from '../../css/records/css-property.ts';
import type { CSSStyleDeclaration } from '../../css/records/css-style-declaration.ts';
import { EditQueue, type EditStep, longestSleep } from '../../foundation/edit-queue.ts';
import { NewestOnly } from '../../foundation/newest-only.ts';
import type { StylePropertyTreeElement } from '../rows/style-property-tree-element.ts';

/**
 * Takes the changes of one row to the backend, one at a time. Previews leave the row as the user has it; every
 * other change ends with the section showing what the page has. What the page itself has set meanwhile stays.
 */
export class DeclarationWriter {
  private readonly _queue: EditQueue;
  private readonly _replies = new NewestOnly();
  /** From before the first preview that the page may have taken; empty for a new row. None without such a preview. */
  private _originalPropertyText: string | undefined;
  /** Otherwise the next text is inserted. */
  private _isInStyle: boolean;

  constructor(private readonly _row: StylePropertyTreeElement) {
    this._isInStyle = !_row.isNew;
    // The next text of a new row replaces the first. Sent without the answer to that, it would be a second declaration.
    this._queue = new EditQueue(_row.isNew ? longestSleep : undefined);
  }

  /** Tries the text out in the page. A refusal changes nothing: the user is still typing. */
  preview(text: string): void {
    this._queue.preview(done =>
      this._locate(done, () => {
        const isFirst = this._originalPropertyText === undefined;
        // Without a reply nobody knows whether there is something to take back.
        this._originalPropertyText ??= this._row.property.propertyText;
        this._send(declarationText(text), false, isAccepted => {
          if (isFirst && !isAccepted) this._originalPropertyText = undefined;
          done();
        });
      }),
    );
  }

  /** A step of the undo. An empty text removes the declaration; a refused one takes the previews back. */
  commit(text: string): void {
    const declaration = declarationText(text);
    this._change(done => {
      if (!declaration && !this._isInStyle) {
        this._redraw(done);
        return;
      }
      const takeBack = () => {
        this._row.section._afterUpdate = undefined;
        this._restore(done);
      };
      const reply = (isAccepted: boolean) => (isAccepted ? this._refresh(done) : takeBack());
      this._locate(takeBack, () => this._send(declaration, true, reply));
    });
  }

  /** Takes the previews back. */
  revert(): void {
    this._change(done => this._restore(done));
  }

  setDisabled(disabled: boolean): void {
    this._change(done => {
      const redraw = () => this._redraw(done);
      const reply = (style: CSSStyleDeclaration | null) => {
        if (!style) {
          redraw();
          return;
        }
        this._takeStyle(style);
        this._row.section.pane.dispatchEventToListeners('style property toggled');
        this._refresh(done);
      };
      this._locate(redraw, () => {
        if (this._isInStyle) this._row.property.setDisabled(disabled, reply);
        else this._refresh(done);
      });
    });
  }

  /** The section counts the change as under way while it waits for its turn, too. */
  private _change(step: EditStep): void {
    const endChange = this._row.section.beginChange();
    this._queue.enqueue(done =>
      step(() => {
        this._originalPropertyText = undefined;
        done();
        endChange();
      }),
    );
  }

  private _restore(done: () => void): void {
    const redraw = () => this._redraw(done);
    if (this._originalPropertyText === undefined) {
      // A preview may still wait for the block, and would then never be taken back.
      this._replies.forget();
      redraw();
      return;
    }
    this._locate(redraw, () =>
      this._send(this._originalPropertyText ?? '', false, isAccepted => {
        this._row.property.ownerStyle?._endSmallChanges(isAccepted);
        this._refresh(done);
      }),
    );
  }

  /**
   * Finds the declaration in what the page has by now. One that the page has removed is added anew, if the user goes on
   * with it.
   */
  private _locate(blockIsGone: () => void, next: () => void): void {
    const row = this._row;
    const take = (style: CSSStyleDeclaration | null) => {
      if (!style) {
        blockIsGone();
        return;
      }
      const { property } = row;
      if (style !== property.ownerStyle) {
        const present = this._isInStyle ? style.successorOf(property) : undefined;
        // A page that writes to its inline style drops what does not parse, such as a value that is half typed.
        const isRemovedByPage = this._isInStyle && !present && property.parsedOk;
        if (isRemovedByPage && this._originalPropertyText !== undefined) this._originalPropertyText = '';
        this._isInStyle = Boolean(present);
        row.property = present ?? blankLike(property, style);
      }
      next();
    };
    row.section.readStyle(this._replies.callback(take));
  }

  private _send(text: string, majorChange: boolean, callback: (isAccepted: boolean) => void): void {
    const { property, section } = this._row;
    if (!text && !this._isInStyle) {
      callback(true);
      return;
    }
    const reply = this._replies.callback((style: CSSStyleDeclaration | null) => {
      if (style) {
        this._isInStyle = Boolean(text && style.propertyAt(property.index));
        this._takeStyle(style);
        section.pane.dispatchEventToListeners('style edited');
      }
      callback(Boolean(style));
    });
    property.setText(text, majorChange, this._isInStyle, reply);
  }

  private _takeStyle(style: CSSStyleDeclaration): void {
    const row = this._row;
    const { index } = row.property;
    row.section.takeEditedStyle(style);
    row.property = (this._isInStyle && style.propertyAt(index)) || style.newBlankProperty(index);
  }

  /** For a section that the pane still shows. */
  private _refresh(done: () => void): void {
    const { section } = this._row;
    if (section.element.parentNode) section.pane._refreshUpdate(section, false, done);
    else done();
  }

  /** The page is as it was. */
  private _redraw(done: () => void): void {
    const row = this._row;
    if (row.isNew) row.parent?.removeChild(row);
    else row.updateTitle();
    row.section.afterUpdate();
    done();
  }
}

/** In the same place; what was to be the last of its style is so in the new one. */
function blankLike({ index, ownerStyle }: CSSProperty, style: CSSStyleDeclaration): CSSProperty {
  const isLast = !ownerStyle || index >= ownerStyle.pastLastSourcePropertyIndex();
  return style.newBlankProperty(isLast ? undefined : index);
}

/** A string keeps its white space; elsewhere a no-break space, as texts from web pages have them, would be no blank. */
function declarationText(text: string): string {
  const plain = text
    .replace(/("(?:\\.|[^"\\])*"?|'(?:\\.|[^'\\])*'?)|\s/gs, (_match, string = ' ') => string)
    .trim();
  return !plain || plain.endsWith(';') ? plain : `${plain};`;
}
