import { settings } from '../foundation/settings/settings.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { VelsorObject } from '../foundation/velsor-object.ts';
import { MessageLevel, MessageType } from '../runtime/console/console-message.ts';
import { NamedBitSetFilterUI } from '../ui/bar/filters/bit-set-filter.ts';
import type { FilterBar } from '../ui/bar/filters/filter-bar.ts';
import { TextFilterUI } from '../ui/bar/filters/text-filter.ts';
import { ExpressionFilter } from './expression-filter.ts';
import type { ConsoleEntry } from './messages/console-entry.ts';

export interface ConsoleViewFilterEvents {
  /** After every change of any part. */
  FilterChanged: undefined;
  /** The expression has been run over more messages. */
  VerdictsAdded: undefined;
}

/** They hold the list together, whatever the filter says. */
const alwaysVisible: ReadonlySet<string | undefined> = new Set([
  MessageType.StartGroup,
  MessageType.StartGroupCollapsed,
  MessageType.EndGroup,
  MessageType.Command,
  MessageType.Result,
]);

/** Decides by text, level and address which messages the user sees. The latter two outlast the page. */
export class ConsoleViewFilter extends VelsorObject<ConsoleViewFilterEvents> {
  static readonly Events = { FilterChanged: 'FilterChanged' } as const;

  private readonly _hiddenURLs = new Set(Object.keys(settings.messageURLFilters.get()));
  private readonly _textFilter = new TextFilterUI(true);
  private readonly _expressionFilter = new ExpressionFilter(() =>
    this.dispatchEventToListeners('VerdictsAdded'),
  );
  private readonly _levelFilter = new NamedBitSetFilterUI();

  addFilters(filterBar: FilterBar): void {
    this._textFilter.addEventListener('FilterChanged', () => {
      this._expressionFilter.setRegex(this._textFilter.regex());
      this._filterChanged();
    });
    filterBar.addFilter(this._textFilter);

    this._levelFilter.addBit(MessageLevel.Error, UIString('Errors'));
    this._levelFilter.addBit(MessageLevel.Warning, UIString('Warnings'));
    this._levelFilter.addBit(MessageLevel.Info, UIString('Info'));
    this._levelFilter.addBit(MessageLevel.Log, UIString('Logs'));
    this._levelFilter.addBit(MessageLevel.Debug, UIString('Debug'));
    this._levelFilter.bindSetting(settings.messageLevelFilters);
    this._levelFilter.addEventListener('FilterChanged', this._filterChanged, this);
    filterBar.addFilter(this._levelFilter);
  }

  private _filterChanged(): void {
    this.dispatchEventToListeners('FilterChanged');
  }

  /** In the order in which they were hidden. */
  messageURLFilters(): ReadonlySet<string> {
    return this._hiddenURLs;
  }

  addMessageURLFilter(url: string): void {
    this._hiddenURLs.add(url);
    this._hiddenURLsChanged();
  }

  /** Without an address all are shown again. */
  removeMessageURLFilter(url?: string): void {
    if (url === undefined) this._hiddenURLs.clear();
    else this._hiddenURLs.delete(url);
    this._hiddenURLsChanged();
  }

  private _hiddenURLsChanged(): void {
    settings.messageURLFilters.set(Object.fromEntries([...this._hiddenURLs].map(url => [url, true])));
    this._filterChanged();
  }

  /** Undefined until that is known; `VerdictsAdded` follows then. */
  shouldBeVisible(entry: ConsoleEntry): boolean | undefined {
    const { type, url, level } = entry;
    if (alwaysVisible.has(type)) return true;
    if (url && this._hiddenURLs.has(url)) return false;
    if (level && !this._levelFilter.accept(level)) return false;
    const regex = this._textFilter.regex();
    if (!regex) return true;
    if (!this._textFilter.isRegex()) return entry.matchesRegex(regex);
    const verdict = this._expressionFilter.verdictOn(entry);
    return verdict && verdict !== 'differs';
  }

  /** Whether a visible message may not match: the expression takes too long for it. */
  isUnsearched(entry: ConsoleEntry): boolean {
    return this._expressionFilter.isUnsearched(entry);
  }

  /** Hides nothing any more. */
  showAll(): void {
    this._textFilter.setValue('');
    this.reset();
  }

  /** Shows every level and address; the text stays. */
  reset(): void {
    settings.messageLevelFilters.set({});
    this.removeMessageURLFilter();
  }
}
