import './line-messages.css';
import { createChild, createElementWithClass, createTextChild } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { ConsoleMessage } from '../../runtime/console/console-message.ts';
import type { TextEditor } from '../editor/text-editor.ts';

/** A line of a bubble. */
interface Row {
  /** All that are equal, with their counts. */
  messages: Map<ConsoleMessage, number>;
  repeatCount: number;
  element: HTMLElement;
  repeatCountElement?: HTMLElement;
}

interface Bubble {
  element: HTMLElement;
  rows: Row[];
}

/** Messages of the console under the lines that they speak of, in one bubble a line. */
export class LineMessages {
  /** Those that come back after the text was set anew. */
  private _messages: ConsoleMessage[] = [];
  private readonly _bubbles = new Map<number, Bubble>();

  constructor(private readonly _editor: TextEditor) {}

  keep(message: ConsoleMessage): void {
    this._messages.push(message);
  }

  /** After the text was set: that has taken the old bubbles away. */
  restore(): void {
    this._editor.beginUpdates();
    this._bubbles.clear();
    for (const message of this._messages) this.add(message.line - 1, message);
    this._editor.endUpdates();
  }

  clear(): void {
    for (const [line, { element }] of this._bubbles) this._editor.removeDecoration(line, element);
    this._messages = [];
    this._bubbles.clear();
  }

  /**
   * Lines beyond the text stand for the nearest one. Equal messages share one line of the bubble. To be called again
   * when the message has been repeated.
   */
  add(lineNumber: number, message: ConsoleMessage): void {
    const line = this._limit(lineNumber);
    const equalRow = this._bubbles.get(line)?.rows.find(({ messages }) => firstOf(messages).isEqual(message));
    if (equalRow) {
      count(equalRow, message, message.repeatCount);
      return;
    }

    this._editor.beginUpdates();
    const bubble = this._bubbles.get(line) ?? this._createBubble(line);
    const element = createChild(bubble.element, 'div', 'gravik-html-message-line');
    const icon = createChild(element, 'span');
    const kind = kindsOfBubbles.get(message.level);
    if (kind) {
      bubble.element.classList.add(kind.bubble);
      icon.className = kind.icon;
    }
    createTextChild(element, message.message);
    const row = { messages: new Map(), repeatCount: 0, element };
    count(row, message, message.repeatCount);
    bubble.rows.push(row);
    this._editor.endUpdates();
  }

  /** This very message, not one that is equal to it. */
  remove(lineNumber: number, message: ConsoleMessage): void {
    const line = this._limit(lineNumber);
    const bubble = this._bubbles.get(line);
    const row = bubble?.rows.find(({ messages }) => messages.has(message));
    if (!bubble || !row) return;
    count(row, message, 0);
    row.messages.delete(message);
    if (row.messages.size) return;
    this._editor.beginUpdates();
    row.element.remove();
    bubble.rows.splice(bubble.rows.indexOf(row), 1);
    if (!bubble.rows.length) {
      this._editor.removeDecoration(line, bubble.element);
      this._bubbles.delete(line);
    }
    this._editor.endUpdates();
  }

  private _limit(line: number): number {
    return Math.max(0, Math.min(line, this._editor.linesCount - 1));
  }

  private _createBubble(line: number): Bubble {
    const bubble = { element: createElementWithClass('div', 'gravik-html-message-bubble'), rows: [] };
    this._bubbles.set(line, bubble);
    this._editor.addDecoration(line, bubble.element);
    return bubble;
  }
}

const { Error: error, Warning: warning } = ConsoleMessage.MessageLevel;
const kindsOfBubbles = new Map<string | undefined, { bubble: string; icon: string }>([
  [error, { bubble: 'gravik-html-error-message', icon: 'error-icon-small' }],
  [warning, { bubble: 'gravik-html-warning-message', icon: 'warning-icon-small' }],
]);

function firstOf(messages: Row['messages']): ConsoleMessage {
  const [first] = messages.keys();
  return first;
}

function count(row: Row, message: ConsoleMessage, repeatCount: number): void {
  row.repeatCount += repeatCount - (row.messages.get(message) ?? 0);
  row.messages.set(message, repeatCount);
  if (row.repeatCount < 2) {
    row.repeatCountElement?.remove();
    row.repeatCountElement = undefined;
    return;
  }
  row.repeatCountElement ??= createChild(row.element, 'span', 'gravik-html-message-repeat');
  row.repeatCountElement.textContent = UIString(' (repeated %d times)', row.repeatCount);
}
