import { settings } from '../../foundation/settings/settings.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import { ConsoleAgent, registerConsoleDispatcher } from '../../protocol/agents.ts';
import { isRecord, numberOf, optionalTextOf, textOf, type Unread } from '../../protocol/foreign.ts';
import type { Dispatcher } from '../../protocol/signatures.ts';
import { hasSourceMapRequestHeader } from '../source-map-request.ts';
import {
  type CallFrame,
  ConsoleMessage,
  callFramesOf,
  type MessageLevel,
  type MessageSource,
  type MessageType,
} from './console-message.ts';

declare module '../../foundation/velsor.ts' {
  interface VelsorNamespace {
    console: ConsoleModel;
  }
}

export interface ConsoleModelEvents {
  /** Fired while the old messages are still in place. */
  'console-cleared': undefined;
  'console-message-added': ConsoleMessage;
  'repeat-count-updated': ConsoleMessage;
}

/** The one store of console messages, in order of arrival. */
export class ConsoleModel extends VelsorObject<ConsoleModelEvents> {
  static readonly Events = {
    ConsoleCleared: 'console-cleared',
    MessageAdded: 'console-message-added',
    RepeatCountUpdated: 'repeat-count-updated',
  } as const;

  messages: ConsoleMessage[] = [];
  /** How often errors and warnings happened since the last clear, repeats included. */
  errors = 0;
  warnings = 0;
  private _previousBackendMessage?: ConsoleMessage;
  /** Whether the latest message came from the front-end. */
  private _interruptRepeatCount = false;
  private _enablingConsole = false;

  constructor() {
    super();
    registerConsoleDispatcher(new ConsoleDispatcher(this));
  }

  /** The backend answers with what was logged before; those messages are marked as outdated. */
  enableAgent(): void {
    if (settings.monitoringXHREnabled.get()) ConsoleAgent.setMonitoringXHREnabled(true);
    this._enablingConsole = true;
    ConsoleAgent.enable(() => {
      this._enablingConsole = false;
    });
  }

  get enablingConsole(): boolean {
    return this._enablingConsole;
  }

  /** What the backend says about our own requests for source maps is dropped. */
  addMessage(message: ConsoleMessage, isFromBackend = false): void {
    if (isFromBackend && hasSourceMapRequestHeader(message.request())) return;
    message.index = this.messages.length;
    this.messages.push(message);
    this._count(message);
    if (isFromBackend) this._previousBackendMessage = message;
    this._interruptRepeatCount = !isFromBackend;
    this.dispatchEventToListeners('console-message-added', message);
  }

  private _count(message: ConsoleMessage): void {
    if (message.level === ConsoleMessage.MessageLevel.Warning) this.warnings += message.repeatDelta;
    else if (message.level === ConsoleMessage.MessageLevel.Error) this.errors += message.repeatDelta;
  }

  requestClearMessages(): void {
    ConsoleAgent.clearMessages();
    this.clearMessages();
  }

  clearMessages(): void {
    this.dispatchEventToListeners('console-cleared');
    this.messages = [];
    this._previousBackendMessage = undefined;
    this.errors = 0;
    this.warnings = 0;
  }

  /**
   * `count` is the backend's running total for the last message that it sent. When the front-end has added
   * a message since, the new repeats are listed after that one, so that the list stays in order of time.
   */
  _messageRepeatCountUpdated(count: number): void {
    const message = this._previousBackendMessage;
    if (!message || !Number.isFinite(count)) return;
    const delta = count - message.totalRepeatCount;
    if (this._interruptRepeatCount) {
      const repeats = message.clone();
      repeats.totalRepeatCount = count;
      repeats.repeatCount = delta || 1;
      repeats.repeatDelta = repeats.repeatCount;
      this.addMessage(repeats, true);
      return;
    }
    message.repeatDelta = delta;
    message.repeatCount += delta;
    message.totalRepeatCount = count;
    message.updateRepeatCount();
    this._count(message);
    this.dispatchEventToListeners('repeat-count-updated', message);
  }
}

interface ConsoleMessagePayload {
  source: MessageSource;
  level: MessageLevel;
  text: string;
  type?: MessageType;
  url?: string;
  line?: number;
  column?: number;
  repeatCount?: number;
  parameters?: unknown[];
  stackTrace?: CallFrame[];
  networkRequestId?: string;
}

class ConsoleDispatcher implements Dispatcher<'Console'> {
  constructor(private readonly _console: ConsoleModel) {}

  messageAdded(added: unknown): void {
    if (!isRecord(added)) {
      console.error("Protocol Error: 'Console.messageAdded' has no message");
      return;
    }
    const payload: Unread<ConsoleMessagePayload> = added;
    const { type, parameters, networkRequestId } = payload;
    const message = ConsoleMessage.create(
      textOf(payload.source) as MessageSource,
      textOf(payload.level) as MessageLevel,
      textOf(payload.text),
      (textOf(type) || undefined) as MessageType | undefined,
      textOf(payload.url),
      numberOf(payload.line, 0),
      numberOf(payload.column, 0),
      numberOf(payload.repeatCount, 1),
      Array.isArray(parameters) && parameters.length ? parameters : undefined,
      callFramesOf(payload.stackTrace),
      optionalTextOf(networkRequestId),
      this._console.enablingConsole,
    );
    this._console.addMessage(message, true);
  }

  messageRepeatCountUpdated(count: unknown): void {
    this._console._messageRepeatCountUpdated(numberOf(count, Number.NaN));
  }

  messagesCleared(): void {
    if (!settings.preserveConsoleLog.get()) this._console.clearMessages();
  }
}
