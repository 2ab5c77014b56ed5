import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { VelsorEvent } from '../../foundation/velsor-object.ts';
import { NetworkAgent } from '../../protocol/agents.ts';
import { recordOf, recordsOf, textOf } from '../../protocol/foreign.ts';
import { multiSelectKey } from '../../ui/bar/filters/bit-set-filter.ts';
import { PhoneListRow } from '../phone-list-row.ts';
import { type PhoneListColumn, PhoneListView } from '../phone-list-view.ts';
import { ScopeBar } from '../scope-bar.ts';
import type { ConnectionEntry } from './connection-entry.ts';
import { stateFromCode, stateGroups } from './connection-states.ts';

type ConnectionRow = PhoneListRow<ConnectionEntry>;

/** The phone's TCP connections. Every snapshot takes the place of the one before. */
export class ConnectionsView extends PhoneListView<ConnectionEntry> {
  constructor() {
    super({
      name: 'connections',
      columns: createColumns(),
      scopeBar: new ScopeBar(
        UIString('Use %s Click to select multiple types.', multiSelectKey()),
        'all',
        UIString('All'),
        stateGroups,
      ),
      scopeOf: ({ statecode }) => stateFromCode(statecode).group,
      toggleTitle: UIString('Autorefresh connections'),
      start: NetworkAgent.corvaneStartSendingConnSnapshots,
      stop: NetworkAgent.corvaneStopSendingConnSnapshots,
      countText: count => UIString('%d connections', count),
      emptyText: UIString('No connections. Maybe Corvane web is not active.'),
    });
    Velsor.networkManager.addEventListener('ConnectionsSnapshot', this._onNewConnectionsSnapshot, this);
  }

  private _onNewConnectionsSnapshot({ data }: VelsorEvent): void {
    const connections = recordsOf<ConnectionEntry>(
      recordOf<{ connections: ConnectionEntry[] }>(data).connections,
    );
    if (!connections) return;
    const rows = this._rowsOf(connections);
    // Rows that are appended in their order need not be moved.
    const comparator = this._comparator();
    const isAscending = this._dataGrid.isSortOrderAscending();
    if (comparator) rows.sort((a, b) => (isAscending ? comparator(a, b) : comparator(b, a)));
    this._dataGrid.replaceRows(rows);
    this._pushArrived();
  }

  /** A connection that is as it was keeps its row, so the page has nothing to draw for it. */
  private _rowsOf(connections: ConnectionEntry[]): ConnectionRow[] {
    const children = this._dataGrid.rootNode.children as ConnectionRow[];
    const known = new Map(children.map(row => [JSON.stringify(row.entry), row]));
    return connections.map(connection => {
      const key = JSON.stringify(connection);
      const row = known.get(key);
      known.delete(key);
      return row ?? new PhoneListRow(this, connection);
    });
  }

  override entrySelected(connection: ConnectionEntry): void {
    this.dispatchEventToListeners('ConnectionSelected', connection);
  }

  override writeCell(cell: HTMLElement, columnId: string, connection: ConnectionEntry): void {
    super.writeCell(cell, columnId, connection);
    breakBetweenParts(cell);
    const { statecode, namespaces } = connection;
    if (columnId === 'state') {
      cell.textContent = stateFromCode(statecode).name;
    } else if (columnId === 'process') {
      // Nothing else shows that a name is longer than its two lines, which end at the right.
      cell.title = cell.textContent;
      if (!Array.isArray(namespaces) || !namespaces.length) return;
      cell.append(' ...');
      cell.title = namespaces.map(name => `${textOf(name)} \u2758 `).join('');
    }
  }
}

/** Addresses, hosts and packages have no blanks; a second line may begin after a dot or a colon. */
function breakBetweenParts(cell: HTMLElement): void {
  const [first, ...rest] = cell.textContent.split(/(?<=[.:])/);
  cell.replaceChildren(first, ...rest.flatMap(part => [document.createElement('wbr'), part]));
}

function createColumns(): PhoneListColumn<ConnectionEntry>[] {
  const column = (
    id: string,
    title: string,
    field: keyof ConnectionEntry,
    wholeText: string,
    align?: 'right',
  ) => ({ id, title, field, align, wholeTexts: [wholeText], sortable: true, weight: 6 });
  const address = '192.168.100.100';
  const port = '65535';
  return [
    column('protocol', UIString('Protocol'), 'type', 'tcp6'),
    column('state', UIString('State'), 'statecode', 'ESTABLISHED'),
    column('laddress', UIString('Local Address'), 'laddress', address),
    column('lport', UIString('Local Port'), 'lport', port),
    column('raddress', UIString('Remote Address'), 'raddress', address),
    column('rport', UIString('Remote Port'), 'rport', port),
    column('rhost', UIString('Remote Host'), 'rhost', 'shop.test'),
    column('uid', UIString('Uid'), 'uid', '99999', 'right'),
    column('process', UIString('Process'), 'namespace', 'com.example.shop', 'right'),
  ];
}
