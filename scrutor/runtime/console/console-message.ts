import type { DebuggerLocation } from '../../debugger/debugger-location.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { numberOf, recordsOf, textOf } from '../../protocol/foreign.ts';

export const MessageSource = {
  XML: 'xml',
  JS: 'javascript',
  Network: 'network',
  ConsoleAPI: 'console-api',
  Storage: 'storage',
  AppCache: 'appcache',
  Rendering: 'rendering',
  CSS: 'css',
  Security: 'security',
  Other: 'other',
  Deprecation: 'deprecation',
} as const;

/** "result" and "command" are the prompt's own; the backend sends all the others. */
export const MessageType = {
  Log: 'log',
  Dir: 'dir',
  DirXML: 'dirxml',
  Table: 'table',
  Trace: 'trace',
  Clear: 'clear',
  StartGroup: 'startGroup',
  StartGroupCollapsed: 'startGroupCollapsed',
  EndGroup: 'endGroup',
  Assert: 'assert',
  Result: 'result',
  Profile: 'profile',
  ProfileEnd: 'profileEnd',
  Command: 'command',
} as const;

export const MessageLevel = {
  Log: 'log',
  Info: 'info',
  Warning: 'warning',
  Error: 'error',
  Debug: 'debug',
} as const;

export type MessageSource = (typeof MessageSource)[keyof typeof MessageSource];
export type MessageType = (typeof MessageType)[keyof typeof MessageType];
export type MessageLevel = (typeof MessageLevel)[keyof typeof MessageLevel];

/** One entry of a stack trace; line and column count from 1. */
export interface CallFrame {
  functionName: string;
  scriptId: string;
  url: string;
  lineNumber: number;
  columnNumber: number;
}

/** What the backend sent as a stack trace: none when it is no list. */
export function callFramesOf(stackTrace: unknown): CallFrame[] | undefined {
  return recordsOf<CallFrame>(stackTrace)?.map(frame => ({
    functionName: textOf(frame.functionName),
    scriptId: textOf(frame.scriptId),
    url: textOf(frame.url),
    lineNumber: numberOf(frame.lineNumber, 1),
    columnNumber: numberOf(frame.columnNumber, 1),
  }));
}

/** Makes a formatted message, without adding it to the console. */
export type CreateConsoleMessage = (
  source: MessageSource,
  level: MessageLevel,
  message: string,
  type?: MessageType,
  url?: string,
  line?: number,
  column?: number,
  repeatCount?: number,
  parameters?: unknown[],
  stackTrace?: CallFrame[],
  requestId?: string,
  isOutdated?: boolean,
) => ConsoleMessage;

/** What every entry of the console has in common. */
export abstract class ConsoleMessage {
  static readonly MessageSource = MessageSource;
  static readonly MessageType = MessageType;
  static readonly MessageLevel = MessageLevel;

  /** Filled in by the console view, which knows how messages are drawn. */
  static create: CreateConsoleMessage;

  /** Null when the message refers to no resource. */
  url: string | null;
  /** What the user reads, without links to sources. */
  abstract readonly message: string;
  /** What the repeat bubble shows. */
  repeatCount: number;
  /** How much the latest change raised the count. */
  repeatDelta: number;
  /** The backend's running total, which goes on when the repeats are listed as a message of their own. */
  totalRepeatCount: number;
  type?: MessageType;
  /** The place in the model's list. */
  index = -1;
  /** The echoed command that this message answers. */
  originatingCommand?: ConsoleMessage;

  /** Line and column count from 1; 0 when there is none. Commands have no level. */
  constructor(
    readonly source: MessageSource,
    readonly level: MessageLevel | undefined,
    url?: string | null,
    public line = 0,
    readonly column = 0,
    repeatCount?: number,
  ) {
    this.url = url || null;
    this.repeatCount = repeatCount || 1;
    this.repeatDelta = this.repeatCount;
    this.totalRepeatCount = this.repeatCount;
  }

  isErrorOrWarning(): boolean {
    return this.level === MessageLevel.Warning || this.level === MessageLevel.Error;
  }

  /** The exchange that the message is about. */
  request(): NetworkRequest | undefined {
    return undefined;
  }

  /** The place in a script that the message speaks of; null while no script has its address. */
  location(): DebuggerLocation | null {
    return null;
  }

  /** Refreshes the repeat bubble of a message that is shown. */
  updateRepeatCount(): void {}

  abstract clone(): ConsoleMessage;

  /** Whether the other one says the same about the same place. */
  abstract isEqual(other: ConsoleMessage | undefined): boolean;
}
