import './line-messages.css';
import { createChild, createElementWithClass, createTextChild } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { ConsoleMessage } from '../../runtime/console/console-message.ts';
import type { TextEditor } from '../editor/text-editor.ts';

interface RowMessage {
  consoleMessage: ConsoleMessage;
  /** Its line in the bubble. */
  element: HTMLElement;
  repeatCount: number;
  repeatCountElement?: HTMLElement;
}

interface Bubble {
  element: HTMLElement;
  messages: RowMessage[];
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

  /** Lines beyond the text stand for the nearest one. Equal messages share one line of the bubble. */
  add(lineNumber: number, message: ConsoleMessage): void {
    const line = this._limit(lineNumber);
    const repeated = this._bubbles
      .get(line)
      ?.messages.find(({ consoleMessage }) => consoleMessage.isEqual(message));
    if (repeated) {
      repeated.repeatCount = message.totalRepeatCount;
      updateRepeatCount(repeated);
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
    const row: RowMessage = { consoleMessage: message, element, repeatCount: message.totalRepeatCount };
    updateRepeatCount(row);
    bubble.messages.push(row);
    this._editor.endUpdates();
  }

  /** This very message, not one that is equal to it. */
  remove(lineNumber: number, message: ConsoleMessage): void {
    const line = this._limit(lineNumber);
    const bubble = this._bubbles.get(line);
    const index = bubble?.messages.findIndex(({ consoleMessage }) => consoleMessage === message) ?? -1;
    if (!bubble || index < 0) return;
    const [row] = bubble.messages.splice(index, 1);
    this._editor.beginUpdates();
    row.element.remove();
    if (!bubble.messages.length) {
      this._editor.removeDecoration(line, bubble.element);
      this._bubbles.delete(line);
    }
    this._editor.endUpdates();
  }

  private _limit(line: number): number {
    return Math.max(0, Math.min(line, this._editor.linesCount - 1));
  }

  private _createBubble(line: number): Bubble {
    const bubble = { element: createElementWithClass('div', 'gravik-html-message-bubble'), messages: [] };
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

function updateRepeatCount(row: RowMessage): void {
  if (row.repeatCount < 2) return;
  row.repeatCountElement ??= createChild(row.element, 'span', 'gravik-html-message-repeat');
  row.repeatCountElement.textContent = UIString(' (repeated %d times)', row.repeatCount);
}
