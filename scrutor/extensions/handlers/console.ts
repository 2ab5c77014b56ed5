import { Velsor } from '../../foundation/velsor.ts';
import { ConsoleMessage, MessageSource, MessageType } from '../../runtime/console/console-message.ts';
import type { Handlers } from '../server/extension-request.ts';
import { ExtensionStatus } from '../server/extension-status.ts';
import { consoleMessageRecord, consoleSeverityOf } from '../server/records.ts';

export function consoleHandlers() {
  return {
    _onGetConsoleMessages() {
      return Velsor.console.messages.map(consoleMessageRecord);
    },

    _onAddConsoleMessage(request) {
      const severity = request.value('severity');
      const level = consoleSeverityOf(severity);
      if (!level) return ExtensionStatus.E_BADARG('message.severity', severity);
      const text = request.required('text', 'string');
      const url = request.optional('url', 'string');
      const line = request.optional('line', 'number');
      Velsor.console.addMessage(
        ConsoleMessage.create(MessageSource.JS, level, text, MessageType.Log, url, line),
      );
      return undefined;
    },
  } satisfies Partial<Handlers>;
}
