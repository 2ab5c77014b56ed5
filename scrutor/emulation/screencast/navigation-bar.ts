import { NewestOnly } from '../../foundation/newest-only.ts';
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { isEnterKey } from '../../foundation/page/events.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { PageAgent } from '../../protocol/agents.ts';
import { numberOf, recordsOf, textOf } from '../../protocol/foreign.ts';
import { StatusBarButton } from '../../ui/bar/status-bar-button.ts';
import { mayLeavePage } from '../../workspace/unsaved-edits.ts';
import { ProgressTracker } from './progress-tracker.ts';

interface HistoryEntry {
  id: number;
  url: string;
}

export const navigationBarHeight = 29;

/** Back, forward, reload and an address field for the mirrored page, with the progress of its loading. */
export class NavigationBar {
  readonly element = createElementWithClass('div', 'toolbar-background screencast-navigation');
  private readonly _back = this._addButton(UIString('Back'), 'back', () => this._navigateToHistoryEntry(-1));
  private readonly _forward = this._addButton(UIString('Forward'), 'forward', () =>
    this._navigateToHistoryEntry(1),
  );
  private readonly _urlField: HTMLInputElement;
  private readonly _historyReplies = new NewestOnly();
  private _historyIndex = 0;
  private _historyEntries: HistoryEntry[] = [];

  /** `_focusPage` gives the focus on, once an address has been entered or the history has come to its end. */
  constructor(private readonly _focusPage: () => void) {
    this.element.style.height = `${navigationBarHeight}px`;
    this._back.setEnabled(false);
    this._forward.setEnabled(false);
    this._addButton(UIString('Reload'), 'reload', () => {
      if (mayLeavePage()) Velsor.resourceTreeModel.reloadPage();
    });
    this._urlField = createChild(this.element, 'input');
    this._urlField.type = 'text';
    this._urlField.ariaLabel = UIString('Address');
    this._urlField.addEventListener('keyup', event => this._urlKeyUp(event), true);
    new ProgressTracker(createChild(this.element, 'div', 'progress'));

    this._requestNavigationHistory();
    Velsor.resourceTreeModel.addEventListener('InspectedURLChanged', this._requestNavigationHistory, this);
  }

  focus(): void {
    this._urlField.focus();
    this._urlField.select();
  }

  private _addButton(title: string, className: string, action: () => void): StatusBarButton {
    const button = new StatusBarButton(title, className);
    button.addEventListener('click', action);
    this.element.append(button.element);
    return button;
  }

  private _requestNavigationHistory(): void {
    const answered = (error: string | null, currentIndex: unknown, payloads: unknown) => {
      const index = numberOf(currentIndex, -1);
      const entries = recordsOf<HistoryEntry>(payloads)?.map(({ id, url }) => ({
        id: numberOf(id, 0),
        url: textOf(url),
      }));
      if (error || !entries?.[index]) return;
      // A page that moves on by itself takes nobody's half-typed address away.
      const isTyping = document.activeElement === this._urlField && this._isEdited();
      this._historyIndex = index;
      this._historyEntries = entries;
      this._back.setEnabled(index > 0);
      this._forward.setEnabled(index < entries.length - 1);
      if (!isTyping) this._urlField.value = shownAddress(entries[index].url);
      if (this.element.querySelector('button:disabled:focus')) this._focusPage();
    };
    PageAgent.getNavigationHistory(this._historyReplies.callback(answered));
  }

  private get _currentURL(): string {
    return this._historyEntries[this._historyIndex]?.url ?? '';
  }

  private _isEdited(): boolean {
    return this._urlField.value !== shownAddress(this._currentURL);
  }

  private _navigateToHistoryEntry(offset: -1 | 1): void {
    const entry = this._historyEntries[this._historyIndex + offset];
    if (!entry || !mayLeavePage()) return;
    PageAgent.navigateToHistoryEntry(entry.id, sayRefusal);
    this._requestNavigationHistory();
  }

  private _urlKeyUp(event: KeyboardEvent): void {
    const text = this._urlField.value;
    if (!isEnterKey(event) || !text || !mayLeavePage()) return;
    PageAgent.navigate(this._isEdited() ? completedAddress(text) : this._currentURL, sayRefusal);
    this._focusPage();
  }
}

/** Nothing else would show that the page has stayed: the field keeps what was typed. */
function sayRefusal(error: string | null): void {
  if (error) Velsor.showErrorMessage(UIString('The page could not be left: %s', error));
}

function shownAddress(url: string): string {
  return url.replace(/^https?:\/\/(?=.)/, '');
}

/** A colon alone makes no scheme: it may stand before a port. */
function completedAddress(text: string): string {
  return /^(about:|[a-z][a-z\d+.-]*:\/\/)/i.test(text) ? text : `http://${text}`;
}
