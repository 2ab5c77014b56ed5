import './console-message.css';
import type { DebuggerLocation } from '../../debugger/debugger-location.ts';
import { createElementWithClass } from '../../foundation/page/elements.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { oneOf } from '../../protocol/foreign.ts';
import {
  type CallFrame,
  ConsoleMessage,
  MessageLevel,
  MessageSource,
  MessageType,
} from '../../runtime/console/console-message.ts';
import type { RemoteObject } from '../../runtime/objects/remote-object.ts';
import { wholeTextOf } from '../../ui/text/whole-text.ts';
import { type ConsoleEntry, registerRow } from './console-entry.ts';
import type { ConsoleTable } from './console-table.ts';
import { type FormattedMessage, formatMessage, isPlainText } from './message-body.ts';
import { describeMessage, isSameMessage } from './message-text.ts';
import { SearchMarks } from './search-marks.ts';

/**
 * A message as the user sees it. Its elements are made when they are first needed; that of a plain text are
 * given up with the row, since long logs consist of them.
 */
export class ConsoleMessageImpl extends ConsoleMessage implements ConsoleEntry {
  declare type: MessageType;
  declare originatingCommand?: ConsoleEntry;
  /** Those of its values that are drawn as tables. */
  readonly tables: ConsoleTable[] = [];
  private readonly _request: NetworkRequest | undefined;
  private _formatted: FormattedMessage | undefined;
  private _message: string | undefined;
  private _element: HTMLElement | undefined;
  private _repeatCountElement: HTMLElement | undefined;
  /** The running search, while this message is its current result. */
  private _highlightedRegex: RegExp | undefined;
  private _marks: SearchMarks | undefined;

  /** `parameters` holds payloads of remote objects, remote objects or plain values. */
  constructor(
    source: MessageSource,
    level: MessageLevel,
    readonly text: string,
    type: MessageType = MessageType.Log,
    url?: string | null,
    line?: number,
    column?: number,
    repeatCount?: number,
    readonly parameters?: unknown[],
    public stackTrace?: CallFrame[],
    requestId?: string,
    readonly isOutdated = false,
  ) {
    super(source, level, url, line, column, repeatCount);
    this.type = type;
    this._request = requestId === undefined ? undefined : Velsor.networkLog?.requestForId(requestId);
  }

  override request(): NetworkRequest | undefined {
    return this._request;
  }

  /** A request knows best where it comes from: what the network says about it gets that place and stack. */
  takePlaceOfInitiator(): void {
    const initiator = this._request?.initiator;
    if (!initiator || this.source !== MessageSource.Network) return;
    this.stackTrace = initiator.stackTrace;
    if (!initiator.url) return;
    this.url = initiator.url;
    this.line = initiator.lineNumber ?? 0;
  }

  /** The top of its stack, else its own line. Formats nothing. */
  override location(): DebuggerLocation | null {
    const frame = this.stackTrace?.[0];
    const [line, column] = frame
      ? [frame.lineNumber - 1, Math.max(frame.columnNumber - 1, 0)]
      : [this.line - 1, 0];
    return Velsor.debuggerModel.createRawLocationByURL(this.url ?? '', line, column);
  }

  get message(): string {
    this._message ??= this.plainText ?? wholeTextOf(this._format().body);
    return this._message;
  }

  get plainText(): string | undefined {
    return isPlainText(this) ? this.text : undefined;
  }

  /** The row's content: text, link, and the stack trace where it is shown. */
  get formattedMessage(): HTMLElement {
    return this._format().element;
  }

  private _format(): FormattedMessage {
    this._formatted ??= formatMessage(this);
    return this._formatted;
  }

  /** Whether an array is drawn from what came along with it, else from its elements. */
  useArrayPreviewInFormatter(array: RemoteObject): boolean {
    return this.type !== MessageType.DirXML && Boolean(array.preview);
  }

  toMessageElement(): HTMLElement {
    if (this._element) return this._element;
    const element = createElementWithClass('div', 'console-message');
    // The model keeps a level that it does not know as it came.
    const level = oneOf(this.level, Object.values(MessageLevel));
    if (level) element.classList.add(`console-${level}-level`);
    this._element = element;
    registerRow(element, this);
    const { StartGroup, StartGroupCollapsed } = MessageType;
    if (this.type === StartGroup || this.type === StartGroupCollapsed) {
      element.classList.add('console-group-title');
    }
    element.append(this.formattedMessage);
    if (this.repeatCount > 1) this.updateRepeatCount();
    if (this._highlightedRegex) this._mark(this._highlightedRegex);
    return element;
  }

  override updateRepeatCount(): void {
    if (!this._element) return;
    if (!this._repeatCountElement) {
      this._repeatCountElement = createElementWithClass('span', 'bubble');
      this._element.prepend(this._repeatCountElement);
      this._element.classList.add('repeated-message');
    }
    this._repeatCountElement.textContent = String(this.repeatCount);
  }

  wasShown(): void {
    for (const table of this.tables) table.show();
  }

  willHide(): void {
    for (const table of this.tables) table.hide();
    if (!isPlainText(this)) return;
    this._element = undefined;
    this._formatted = undefined;
    this._repeatCountElement = undefined;
    this._marks = undefined;
  }

  searchedTexts(): string[] {
    const link = isPlainText(this) ? undefined : this._format().link;
    return link ? [this.message, wholeTextOf(link)] : [this.message];
  }

  matchesRegex(regex: RegExp): boolean {
    return this.searchedTexts().some(text => {
      regex.lastIndex = 0;
      return regex.test(text);
    });
  }

  highlightSearchResults(regex: RegExp): void {
    this.clearHighlight();
    this._highlightedRegex = regex;
    if (this._element) this._mark(regex);
  }

  private _mark(regex: RegExp): void {
    const { body, link } = this._format();
    this._marks = new SearchMarks([body, link], regex);
  }

  clearHighlight(): void {
    this._highlightedRegex = undefined;
    this._marks?.remove();
    this._marks = undefined;
  }

  override toString(): string {
    return describeMessage(this);
  }

  isEqual(other: ConsoleMessage | undefined): boolean {
    return other instanceof ConsoleMessageImpl && isSameMessage(this, other);
  }

  clone(): ConsoleMessage {
    const { source, level, text, type, url, line, column, repeatCount } = this;
    return ConsoleMessage.create(
      source,
      level!,
      text,
      type,
      url ?? undefined,
      line,
      column,
      repeatCount,
      this.parameters,
      this.stackTrace,
      this._request?.requestId,
      this.isOutdated,
    );
  }
}
