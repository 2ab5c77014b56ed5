/*
 * Makes the rows for a typed command and for what came of it. A command is an entry of its own
 * that draws one plain text and keeps its row once made. Results and refusals leave the drawing to
 * ConsoleMessageImpl: one hands over its value as the only parameter, the other a text without
 * parameters. Both point back to their command through originatingCommand, if they are given one.
 */
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { ConsoleMessage, MessageSource, MessageType } from '../../runtime/console/console-message.ts';
import type { RemoteObject } from '../../runtime/objects/remote-object.ts';
import { type ConsoleEntry, registerRow } from './console-entry.ts';
import { ConsoleMessageImpl } from './console-message-impl.ts';
import { SearchMarks } from './search-marks.ts';

/** What the user has typed, as the list repeats it. */
export class ConsoleCommand extends ConsoleMessage implements ConsoleEntry {
  declare originatingCommand?: ConsoleEntry;
  override readonly type = MessageType.Command;
  private _element: HTMLElement | undefined;
  private _marks: SearchMarks | undefined;

  constructor(readonly text: string) {
    super(MessageSource.JS, undefined);
  }

  get message(): string {
    return this.text;
  }

  get plainText(): string {
    return this.text;
  }

  toMessageElement(): HTMLElement {
    if (this._element) return this._element;
    this._element = createElementWithClass('div', 'console-user-command');
    registerRow(this._element, this);
    createChild(this._element, 'span', 'console-message-text source-code').textContent = this.text;
    return this._element;
  }

  wasShown(): void {}

  willHide(): void {}

  searchedTexts(): string[] {
    return [this.text];
  }

  matchesRegex(regex: RegExp): boolean {
    // A global expression goes on from where its last match ended, so a second test of the same
    // text could miss.
    regex.lastIndex = 0;
    return regex.test(this.text);
  }

  highlightSearchResults(regex: RegExp): void {
    // Marks of an earlier search go first, or nothing would hold them any more to remove them.
    this.clearHighlight();
    this._marks = new SearchMarks([this.toMessageElement()], regex);
  }

  clearHighlight(): void {
    this._marks?.remove();
    this._marks = undefined;
  }

  clone(): ConsoleMessage {
    return new ConsoleCommand(this.text);
  }

  /**
   * Only the same object counts as equal: typing 1 twice gives two different commands, and even a
   * clone differs.
   */
  isEqual(other: ConsoleMessage | undefined): boolean {
    return other === this;
  }
}

/** What a command has returned or thrown. Line and column count from 1. */
export class ConsoleCommandResult extends ConsoleMessageImpl {
  constructor(
    result: RemoteObject,
    wasThrown: boolean,
    originatingCommand?: ConsoleCommand,
    url?: string,
    line?: number,
    column?: number,
  ) {
    const level = wasThrown ? ConsoleMessage.MessageLevel.Error : ConsoleMessage.MessageLevel.Log;
    super(MessageSource.JS, level, '', MessageType.Result, url, line, column, undefined, [result]);
    this.originatingCommand = originatingCommand;
  }

  /** A result is there to be looked at as a whole. */
  override useArrayPreviewInFormatter(): boolean {
    // With false, an array is drawn from its elements and not from its preview.
    return false;
  }

  override toMessageElement(): HTMLElement {
    const element = super.toMessageElement();
    // The base class may return the same row again; adding the class twice changes nothing.
    element.classList.add('console-user-command-result');
    return element;
  }
}

/** Why the backend has not run a command. */
export class ConsoleCommandRefusal extends ConsoleMessageImpl {
  constructor(reason: string, originatingCommand?: ConsoleCommand) {
    const text = UIString('The expression could not be evaluated: %s', reason);
    super(MessageSource.JS, ConsoleMessage.MessageLevel.Error, text, MessageType.Result);
    this.originatingCommand = originatingCommand;
  }
}
