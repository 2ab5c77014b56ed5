import './console-view.css';
import { createChild, createElementWithClass } from '../foundation/page/elements.ts';
import { consume } from '../foundation/page/events.ts';
import { enclosingNodeOrSelfWithClass } from '../foundation/page/nodes.ts';
import { settings } from '../foundation/settings/settings.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import type { SearchableView } from '../grids/find/searchable-view.ts';
import { ConsoleAgent } from '../protocol/agents.ts';
import { ConsoleMessage, MessageType } from '../runtime/console/console-message.ts';
import { FilterBar } from '../ui/bar/filters/filter-bar.ts';
import { setCurrentFocusElement } from '../ui/input/focus.ts';
import { offerFocus } from '../ui/input/typing.ts';
import { hasSelectedText } from '../ui/text/text-selecting.ts';
import { View } from '../ui/view/view.ts';
import { showConsoleMenu } from './console-menu.ts';
import { ConsolePrompt } from './console-prompt.ts';
import { ConsoleGroup, ConsoleRow } from './console-row.ts';
import { ConsoleSearch } from './console-search.ts';
import { ConsoleViewFilter } from './console-view-filter.ts';
import { createContextSelectors } from './context-selectors.ts';
import { type ConsoleEntry, entryOfNode } from './messages/console-entry.ts';
import { ConsoleMessageImpl } from './messages/console-message-impl.ts';
import { messageLinkifier } from './messages/message-links.ts';
import { RowList } from './row-list.ts';

declare module '../foundation/velsor.ts' {
  interface VelsorNamespace {
    consoleView: ConsoleView;
  }
}

const rightButton = 2;

/**
 * The one console on screen, which moves between its panel and the drawer. Messages can be made as soon as it
 * exists.
 */
export class ConsoleView extends View {
  readonly filter = new ConsoleViewFilter();
  private readonly _statusBar = createChild(this.element, 'div', 'console-status-bar');
  private readonly _filtersContainer = createChild(this.element, 'div', 'console-filters hidden');
  private readonly _search = new ConsoleSearch(this);
  private readonly _filterStatusElement = createElementWithClass('div', 'console-filter-status hidden');
  private readonly _filterStatusText = createChild(this._filterStatusElement, 'span');
  readonly messagesElement = createElementWithClass('div');
  private readonly _list = new RowList(this.messagesElement);
  private readonly _prompt = new ConsolePrompt(this.messagesElement);
  readonly promptElement = this._prompt.element;
  readonly prompt = this._prompt.prompt;
  /** One for each message of the model that draws something, in its order. */
  private _rows: ConsoleRow[] = [];
  /** The rows that no filter hides; those in closed groups are among them. */
  private _visibleRows: ConsoleRow[] = [];
  /** Those that are visible because the filter's expression takes too long for them. */
  private _unsearchedCount = 0;
  /** Those over which the filter's expression has yet to be run. */
  private _undecidedRows: ConsoleRow[] = [];
  /** One of them is visible as it was before, or a later row is: they cannot just join the end. */
  private _areOthersBehindUndecided = false;
  /** Receives the next message. */
  private _currentGroup: ConsoleGroup | undefined;
  /** Outlasts a clear. */
  private readonly _messageCountByURL = new Map<string, number>();

  constructor() {
    super();
    ConsoleMessage.create = (...args) => new ConsoleMessageImpl(...args);
    this.element.classList.add('console-view', 'fill', 'vbox');

    const filterBar = new FilterBar();
    this._statusBar.append(filterBar.filterButton().element, ...createContextSelectors());
    this._filtersContainer.append(filterBar.filtersElement());
    filterBar.addEventListener('FiltersToggled', ({ data: areShown }) => {
      this._filtersContainer.classList.toggle('hidden', !areShown);
      this.doResize();
    });
    this.filter.addFilters(filterBar);
    this.filter.addEventListener('FilterChanged', this._filterChanged, this);
    this.filter.addEventListener('VerdictsAdded', this._showDecidedRows, this);

    const { searchableView } = this._search;
    searchableView.show(this.element);
    const showAllButton = createChild(this._filterStatusElement, 'button');
    showAllButton.textContent = UIString('Show all');
    showAllButton.addEventListener('click', () => this.filter.showAll());
    this.messagesElement.id = 'console-messages';
    this.messagesElement.prepend(this._list.element);
    searchableView.element.prepend(this._filterStatusElement, this.messagesElement);
    this.messagesElement.addEventListener('click', event => this._clicked(event));
    // Before the object, which keeps a click that opens it to itself.
    this.messagesElement.addEventListener('click', event => this._keepKeysFromObject(event), true);
    this.messagesElement.addEventListener('contextmenu', event => this._menuRequested(event));

    const model = Velsor.console;
    model.addEventListener('console-message-added', ({ data }) => this._messageAdded(data as ConsoleEntry));
    model.addEventListener('console-cleared', this._cleared, this);
    Velsor.resourceTreeModel.addEventListener('MainFrameNavigated', () => {
      this._currentGroup = undefined;
    });
    settings.monitoringXHREnabled.addChangeListener(({ data: isEnabled }) =>
      ConsoleAgent.setMonitoringXHREnabled(isEnabled, error => {
        if (error)
          Velsor.showErrorMessage(UIString('The log of XMLHttpRequests could not be switched: %s', error));
      }),
    );
  }

  searchableView(): SearchableView {
    return this._search.searchableView;
  }

  /** How many messages with that address have come since the page was loaded. */
  messageCountForURL(url: string): number {
    return this._messageCountByURL.get(url) ?? 0;
  }

  /** For the search. */
  visibleRows(): readonly ConsoleRow[] {
    return this._visibleRows;
  }

  /** Opens the groups around the row. */
  revealRow(row: ConsoleRow): void {
    if (row.group && !row.group.isOpen()) {
      row.group.open();
      this._showRows();
    }
    this._list.reveal(row);
  }

  private _messageAdded(entry: ConsoleEntry): void {
    // The filter and the files that show errors go by its place long before its row may be drawn.
    if (entry instanceof ConsoleMessageImpl) entry.takePlaceOfInitiator();
    const { url, type } = entry;
    if (url) this._messageCountByURL.set(url, this.messageCountForURL(url) + 1);
    if (type === MessageType.EndGroup) {
      this._currentGroup = this._currentGroup?.parentGroup;
      return;
    }

    // What the user runs is to be seen, also while the page has a closed group open.
    const isOwn = type === MessageType.Command || type === MessageType.Result;
    const row = new ConsoleRow(entry, isOwn ? undefined : this._currentGroup);
    this._rows.push(row);
    if (type === MessageType.StartGroup || type === MessageType.StartGroupCollapsed) {
      row.ownGroup = new ConsoleGroup(this._currentGroup, type === MessageType.StartGroupCollapsed);
      this._currentGroup = row.ownGroup;
    }
    if (this._accepts(row, false)) this._showRow(row);
    else if (row !== this._undecidedRows.at(-1)) this._updateFilterStatus();
  }

  /** What is not known yet stays as it was. */
  private _accepts(row: ConsoleRow, wasVisible: boolean): boolean {
    const isAccepted = this.filter.shouldBeVisible(row.entry);
    if (isAccepted === undefined) this._undecidedRows.push(row);
    const isVisible = isAccepted ?? wasVisible;
    if (isVisible && this.filter.isUnsearched(row.entry)) this._unsearchedCount++;
    if (isVisible && this._undecidedRows.length) this._areOthersBehindUndecided = true;
    return isVisible;
  }

  private _showRow(row: ConsoleRow): void {
    const { originatingCommand } = row.entry;
    if (originatingCommand && this._visibleRows.at(-1)?.entry === originatingCommand) {
      originatingCommand.toMessageElement().classList.add('console-adjacent-user-command-result');
    }
    this._visibleRows.push(row);
    if (row.group?.isOpen() ?? true) this._list.append(row);
    if (row.entry.type === MessageType.Result) this._list.scrollToEnd();
    this._search.rowAdded(row);
  }

  private _filterChanged(): void {
    const wereVisible = new Set(this._visibleRows);
    this._forgetFiltering();
    this._visibleRows = this._rows.filter(row => this._accepts(row, wereVisible.has(row)));
    this._showRows();
    this._search.update();
    this._updateFilterStatus();
  }

  private _forgetFiltering(): void {
    this._unsearchedCount = 0;
    this._undecidedRows = [];
    this._areOthersBehindUndecided = false;
  }

  private _showDecidedRows(): void {
    if (this._areOthersBehindUndecided) {
      this._filterChanged();
      return;
    }
    for (const row of this._undecidedRows.splice(0)) if (this._accepts(row, false)) this._showRow(row);
    this._updateFilterStatus();
  }

  private _showRows(): void {
    for (const { ownGroup, element } of this._visibleRows) {
      if (ownGroup) element?.classList.toggle('collapsed', ownGroup.isCollapsed);
    }
    this._list.setRows(this._visibleRows.filter(({ group }) => group?.isOpen() ?? true));
  }

  private _updateFilterStatus(): void {
    const count = this._rows.length - this._visibleRows.length;
    const text = [hiddenNotice(count), unsearchedNotice(this._unsearchedCount)].filter(Boolean).join(' ');
    this._filterStatusText.textContent = text;
    this._filterStatusElement.classList.toggle('hidden', !text);
  }

  private _cleared(): void {
    this._rows = [];
    this._visibleRows = [];
    this._forgetFiltering();
    this._currentGroup = undefined;
    messageLinkifier.reset();
    this._list.setRows([]);
    this._list.scrollToEnd();
    this._search.update();
    this._updateFilterStatus();
  }

  private _clicked(event: MouseEvent): void {
    const title = enclosingNodeOrSelfWithClass(event.target, 'console-group-title');
    if (title && !hasSelectedText(event, title)) this._toggleGroup(title, event);
    else if (document.getSelection()?.isCollapsed) this._returnToPrompt();
  }

  /**
   * A click on an object or a node leaves the keys in the prompt, unless the press has led to something in there. A
   * tablet's keyboard would cover what a finger has opened.
   */
  private _keepKeysFromObject({ target, pointerType }: PointerEvent): void {
    const object = (target as Element).closest('.object-properties, .elements-tree');
    const { activeElement: focused } = document;
    const selection = document.getSelection()!;
    if (!object || (focused !== object && object.contains(focused))) return;
    if (!selection.isCollapsed || pointerType === 'touch') return;
    setCurrentFocusElement(this.promptElement);
    // What was selected there would go with the next letter.
    if (!selection.isCollapsed) selection.collapseToEnd();
  }

  /** The press has taken the focus from the prompt. A menu gives it back to whoever had it when that opened. */
  private _menuRequested(event: MouseEvent): void {
    if (event.button === rightButton && document.getSelection()?.isCollapsed) this._returnToPrompt();
    showConsoleMenu(this, event);
  }

  private _returnToPrompt(): void {
    this._moveCaretIntoPrompt();
    // The list must not scroll to its end: the user may be reading older messages.
    this.promptElement.focus({ preventScroll: true });
  }

  private _toggleGroup(title: HTMLElement, event: MouseEvent): void {
    const entry = entryOfNode(title);
    const row = this._visibleRows.find(row => row.entry === entry);
    if (!row?.ownGroup) return;
    row.ownGroup.isCollapsed = !row.ownGroup.isCollapsed;
    this._showRows();
    title.scrollIntoView({ block: 'nearest' });
    consume(event, true);
  }

  override onResize(): void {
    this._list.update();
  }

  override elementsToRestoreScrollPositionsFor(): Element[] {
    return [this.messagesElement];
  }

  override restoreScrollPositions(): void {
    // Messages may have come in the meantime.
    if (!this._list.isAtEnd) super.restoreScrollPositions();
  }

  override defaultFocusedElement(): HTMLElement {
    return this.promptElement;
  }

  override wasShown(): void {
    // The focus follows the caret.
    offerFocus({ focus: () => this._moveCaretIntoPrompt() });
  }

  override willHide(): void {
    this._prompt.withdrawCompletions();
    // The pointer may rest on a node that a message shows.
    Velsor.domAgent.endHighlight();
  }

  /** The user has opened the console and wants to type. */
  afterShow(): void {
    setCurrentFocusElement(this.promptElement);
  }

  private _moveCaretIntoPrompt(): void {
    if (!this.prompt.isCaretInsidePrompt()) this.prompt.moveCaretToEndOfPrompt();
  }

  /** Runs the expression as if it had been typed, or shows nothing of it but the result. */
  evaluateUsingTextPrompt(expression: string, showResultOnly?: boolean): void {
    this._prompt.evaluate(expression, showResultOnly);
  }
}

function hiddenNotice(count: number): string {
  if (!count) return '';
  return count === 1
    ? UIString('%d message is hidden by filters.', count)
    : UIString('%d messages are hidden by filters.', count);
}

function unsearchedNotice(count: number): string {
  if (!count) return '';
  return count === 1
    ? UIString('%d message is shown because the expression takes too long for it.', count)
    : UIString('%d messages are shown because the expression takes too long for them.', count);
}
