/*
 * Gives the log list a tab of its own, named 'logs'.
 */
import { PhoneListPanel } from '../phone-list-panel.ts';
import { type LogEntry, LogsView } from './logs-view.ts';

export class CorvaneLogsPanel extends PhoneListPanel<LogEntry> {
  constructor() {
    super('logs', new LogsView());
  }
}
