import './logs-view.css';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { VelsorEvent } from '../../foundation/velsor-object.ts';
import { EndWatch } from '../../grids/log/log-grid.ts';
import { NetworkAgent } from '../../protocol/agents.ts';
import { recordsOf } from '../../protocol/foreign.ts';
import { multiSelectKey } from '../../ui/bar/filters/bit-set-filter.ts';
import { StatusBarButton } from '../../ui/bar/status-bar-button.ts';
import { PhoneListRow } from '../phone-list-row.ts';
import { type PhoneListColumn, PhoneListView } from '../phone-list-view.ts';
import { ScopeBar } from '../scope-bar.ts';

/** One line of the phone's log as it sends it. No field is sure to be there, or to be what it should be. */
export interface LogEntry {
  /** The first letter of the level. */
  level?: unknown;
  time?: unknown;
  pid?: unknown;
  tid?: unknown;
  tag?: unknown;
  text?: unknown;
}

/** By the letter that stands for them. Others exist, and are shown as they come. */
const levels: ReadonlyMap<unknown, string> = new Map([
  ['D', 'DEBUG'],
  ['I', 'INFO'],
  ['W', 'WARN'],
  ['E', 'ERROR'],
  // Fatal: whoever looks for errors must not miss the worst.
  ['F', 'ERROR'],
]);

/** When more entries than this are held, the oldest go, several at once, before the next one is added. */
const fullAt = 1000;
const droppedAtOnce = 500;

/** The phone's log, newest last. */
export class LogsView extends PhoneListView<LogEntry> {
  private readonly _clearButton = new StatusBarButton(UIString('Clear'), 'clear-status-bar-item');
  private readonly _endWatch = new EndWatch(this._dataGrid);

  constructor() {
    super({
      name: 'logs',
      columns: createColumns(),
      scopeBar: new ScopeBar(
        UIString('Use %s Click to select multiple levels.', multiSelectKey()),
        'Verbose',
        UIString('Verbose'),
        new Set(levels.values()),
      ),
      scopeOf: ({ level }) => levels.get(level),
      toggleTitle: UIString('Capture logcat'),
      start: NetworkAgent.corvaneStartSendingLogs,
      stop: NetworkAgent.corvaneStopSendingLogs,
      countText: count => UIString('%d log entries', count),
      emptyText: UIString('No logcat entries. Maybe Corvane web is not active.'),
    });
    this._clearButton.addEventListener('click', this._clear, this);
    this.addEventListener('RowSizeChanged', this._followEnd, this);
    Velsor.networkManager.addEventListener('LogsFetch', this._onNewLogsFetch, this);
  }

  override get statusBarItems(): HTMLElement[] {
    return [this._clearButton.element, ...super.statusBarItems];
  }

  private _onNewLogsFetch({ data }: VelsorEvent): void {
    const entries = recordsOf<LogEntry>(data);
    if (!entries) return;
    const followsEnd = this._dataGrid.isScrolledToLastRow();
    const rows = entries.map(entry => new PhoneListRow(this, entry));
    for (const row of rows) this._mergeLog(row);
    this._sortItems(rows);
    this._pushArrived();
    if (followsEnd) this._dataGrid.scrollToLastRow();
  }

  private _mergeLog(row: PhoneListRow<LogEntry>): void {
    const { rootNode } = this._dataGrid;
    if (rootNode.children.length > fullAt) {
      for (const oldest of rootNode.children.slice(0, droppedAtOnce)) rootNode.removeChild(oldest);
    }
    rootNode.appendChild(row);
  }

  protected override _scopesChanged(): void {
    super._scopesChanged();
    this._followEnd();
  }

  /** Other rows, or larger ones, have moved the newest out of view. */
  private _followEnd(): void {
    if (this._endWatch.isFollowed) this._dataGrid.scrollToLastRow();
  }

  private _clear(): void {
    this._endWatch.reset();
    this._dataGrid.rootNode.removeChildren();
    this._updateSummaryBar();
  }

  override entrySelected(entry: LogEntry): void {
    this.dispatchEventToListeners('LogSelected', entry);
  }

  override writeCell(cell: HTMLElement, columnId: string, entry: LogEntry): void {
    super.writeCell(cell, columnId, entry);
    if (columnId === 'text') cell.title = cell.textContent;
    const level = levels.get(entry.level);
    if (level && (columnId === 'level' || columnId === 'text'))
      cell.classList.add(`log-level-${level.toLowerCase()}`);
  }
}

function createColumns(): PhoneListColumn<LogEntry>[] {
  const column = (field: keyof LogEntry, title: string, weight: number, wholeText: string) => ({
    id: field,
    title,
    field,
    wholeTexts: [wholeText],
    sortable: true,
    weight,
  });
  return [
    column('level', UIString('Level'), 1, UIString('Level')),
    column('time', UIString('Time'), 3, '12-31 23:59:59.999'),
    column('pid', UIString('Pid'), 3, '99999'),
    column('tid', UIString('Tid'), 3, '99999'),
    column('tag', UIString('Tag'), 3, 'Activity'),
    column('text', UIString('Text'), 6, 'Activity'),
  ];
}
