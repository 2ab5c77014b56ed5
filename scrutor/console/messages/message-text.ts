/*
 * Gives a console message as text and tells whether two messages are equal. `describeMessage`
 * looks up a label for source, type and level and adds the text of the drawn message;
 * `isSameMessage` compares fields and stack frames without drawing.
 */
import {
  type CallFrame,
  MessageLevel,
  MessageSource,
  MessageType,
} from '../../runtime/console/console-message.ts';
import type { ConsoleMessageImpl } from './console-message-impl.ts';

/**
 * As a `Record` over the enum, the table fails to compile when a source has no label; the two
 * below work likewise.
 */
const sourceLabels: Record<MessageSource, string> = {
  [MessageSource.XML]: 'XML',
  [MessageSource.JS]: 'JS',
  [MessageSource.Network]: 'Network',
  [MessageSource.ConsoleAPI]: 'ConsoleAPI',
  [MessageSource.Storage]: 'Storage',
  [MessageSource.AppCache]: 'AppCache',
  [MessageSource.Rendering]: 'Rendering',
  [MessageSource.CSS]: 'CSS',
  [MessageSource.Security]: 'Security',
  [MessageSource.Other]: 'Other',
  [MessageSource.Deprecation]: 'Deprecation',
};

const typeLabels: Record<MessageType, string> = {
  [MessageType.Log]: 'Log',
  [MessageType.Dir]: 'Dir',
  [MessageType.DirXML]: 'Dir XML',
  [MessageType.Table]: 'Table',
  [MessageType.Trace]: 'Trace',
  [MessageType.Clear]: 'Clear',
  [MessageType.StartGroup]: 'Start Group',
  [MessageType.StartGroupCollapsed]: 'Start Group',
  [MessageType.EndGroup]: 'End Group',
  [MessageType.Assert]: 'Assert',
  [MessageType.Result]: 'Result',
  [MessageType.Profile]: 'Profiling',
  [MessageType.ProfileEnd]: 'Profiling',
  [MessageType.Command]: 'Command',
};

const levelLabels: Record<MessageLevel, string> = {
  [MessageLevel.Log]: 'Log',
  [MessageLevel.Info]: 'Info',
  [MessageLevel.Warning]: 'Warning',
  [MessageLevel.Error]: 'Error',
  [MessageLevel.Debug]: 'Debug',
};

/** The message with all that is known of it, as text. */
export function describeMessage(message: ConsoleMessageImpl): string {
  const { source, type, level, url, line, formattedMessage } = message;
  const labels = `${sourceLabels[source]} ${typeLabels[type]} ${levelLabels[level!]}`;
  return `${labels}: ${formattedMessage.textContent}\n${url} line ${line}`;
}

/** A message without a stack trace equals one with it, if all else is the same. */
export function isSameMessage(message: ConsoleMessageImpl, other: ConsoleMessageImpl): boolean {
  // Only the first message's trace is asked for, so the order of arguments matters: swapped, a
  // missing trace fails the length check. An empty trace does not equal a missing one.
  const frames = message.stackTrace;
  if (frames) {
    const others = other.stackTrace;
    if (others?.length !== frames.length) return false;
    if (!frames.every((frame, index) => isSameFrame(frame, others[index]))) return false;
  }
  // Requests are compared by identity: two requests for the same address make different messages.
  return (
    message.source === other.source &&
    message.type === other.type &&
    message.level === other.level &&
    message.line === other.line &&
    message.url === other.url &&
    message.message === other.message &&
    message.request() === other.request()
  );
}

/**
 * Script ids are left out, so frames of a script that was loaded again under a new id still match.
 */
function isSameFrame(a: CallFrame, b: CallFrame): boolean {
  return (
    a.url === b.url &&
    a.functionName === b.functionName &&
    a.lineNumber === b.lineNumber &&
    a.columnNumber === b.columnNumber
  );
}
