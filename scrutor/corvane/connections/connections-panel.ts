import { PhoneListPanel } from '../phone-list-panel.ts';
import type { ConnectionEntry } from './connection-entry.ts';
import { ConnectionsView } from './connections-view.ts';

export class CorvaneConnectionsPanel extends PhoneListPanel<ConnectionEntry> {
  constructor() {
    super('connections', new ConnectionsView());
  }
}
