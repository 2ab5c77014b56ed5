import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { findDifference, type Step } from '../../foundation/testing.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { pressKey, showGrid } from '../../grids/table/testing.ts';
import { startModels } from '../../network/testing.ts';
import { ScrutorBackend } from '../../protocol/client.ts';
import { DOMStorageModel } from '../model/dom-storage-model.ts';
import { framePayload, origin } from '../testing.ts';
import { DOMStorageItemsView } from './dom-storage-items-view.ts';

beforeEach(() => {
  const toFake = ['setTimeout', 'clearTimeout', 'requestAnimationFrame', 'cancelAnimationFrame'] as const;
  vi.useFakeTimers({ toFake: [...toFake] });
});
afterEach(() => void vi.useRealTimers());

const storageId = { securityOrigin: origin, isLocalStorage: true };
const keys = ['a', 'b', 'c', 'd', 'e'];

/**
 * A storage that user and page change at once. Commands reach the phone, and what it says comes back, one after the
 * other when a step says so. Every value is another one: by that one sees what has become of it.
 */
class Walk {
  readonly backend = startModels();
  readonly view: DOMStorageItemsView;
  /** What the page has. */
  readonly stored = new Map([
    ['a', 'value 1'],
    ['b', 'value 2'],
    ['c', 'value 3'],
  ]);
  /** Values that nobody has deleted or written over. */
  readonly kept = new Set(this.stored.values());
  /** The names of the item that the user has chosen. */
  meant: string[] = [];
  /** Keys of items that the user has deleted, and nobody has written since. */
  private readonly _deleted = new Set<string>();
  private _valueCount = 3;
  /** By the command that removes an item under its old name: the value that comes under the new one. */
  private readonly _renamed = new Map<number, string>();
  private _itemsBeforeEdit: [key: string, value: string][] = [];
  private readonly _messages: object[] = [];

  constructor() {
    vi.clearAllTimers();
    Velsor.showErrorMessage = text => {
      for (const value of this.kept) if (text.endsWith(`Its value was: ${value}`)) this.kept.delete(value);
    };
    Velsor.domStorageModel = new DOMStorageModel();
    this.backend.answer('Page.getResourceTree', { frameTree: { frame: framePayload('main') } });
    this.backend.commands.length = 0;
    this.view = new DOMStorageItemsView(Velsor.domStorageModel.storageForId(storageId)!);
    showGrid(this.view);
    this.settle();
    this.click(0);
  }

  get rows(): HTMLTableRowElement[] {
    vi.advanceTimersToNextFrame();
    return [...this.view.element.querySelectorAll<HTMLTableRowElement>('.data tr.revealed')];
  }

  /** As the table shows them. */
  get items(): [key: string, value: string][] {
    return this.rows.slice(0, -1).map(({ cells }) => [cells[0].textContent, cells[1].textContent]);
  }

  get field(): HTMLElement | undefined {
    return this.view.element.querySelector<HTMLElement>('.editing') ?? undefined;
  }

  /** What the user does ends with a look at what is selected. Gives the key of an item that is deleted by it. */
  private _act(action: () => void): string | undefined {
    const former = new Set(this.backend.commands);
    const shown = new Map(this.field ? this._itemsBeforeEdit : this.items);
    action();
    const sent = this.backend.commands.filter(command => !former.has(command));
    const removal = sent.find(({ method }) => method.endsWith('removeDOMStorageItem'));
    const written = sent.find(({ method }) => method.endsWith('setDOMStorageItem'))?.params;
    // Written over, also when the phone does not have it yet.
    if (written) this.kept.delete(shown.get(String(written.key)) ?? '');
    if (written?.value) this.kept.add(String(written.value));
    if (written) this._deleted.delete(String(written.key));
    if (removal && written) this._renamed.set(removal.id, String(written.value));
    const selected = this.rows.find(row => row.classList.contains('selected'));
    const key = selected?.cells[0].textContent ?? '';
    this.meant = [key, ...(removal && written ? [String(removal.params!.key)] : [])];
    if (!removal || written) return undefined;
    const deleted = String(removal.params!.key);
    this.kept.delete(shown.get(deleted) ?? '');
    this._deleted.add(deleted);
    return deleted;
  }

  newValue(): string {
    return `value ${++this._valueCount}`;
  }

  click(choice: number): void {
    this._act(() => {
      const { rows } = this;
      const cell = rows[choice % rows.length].cells[0];
      cell.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
      this.view.element.querySelector<HTMLElement>('.data-container')!.focus();
    });
  }

  /** Returns whether the cell is that of a key. */
  private _open(choice: number): boolean {
    this.click(choice);
    this._itemsBeforeEdit = this.items;
    const { rows } = this;
    const [row, column] = [choice % rows.length, Math.floor(choice / 10) % 2];
    rows[row].cells[column].dispatchEvent(new MouseEvent('dblclick', { bubbles: true }));
    // A new item begins with its key.
    return column === 0 || row === rows.length - 1;
  }

  /** Opens a cell, which may offer a text that was begun before, and goes on to another row. */
  passThrough(choice: number): string | undefined {
    this._open(choice);
    const text = this.field!.textContent;
    const count = this.backend.commands.length;
    this.click(choice + 1);
    return this.backend.commands.length > count ? `${text} is written, and nobody has typed it` : undefined;
  }

  /** Opens a cell and types another text into it. */
  type(choice: number): void {
    const isKey = this._open(choice);
    // What was refused may be there again.
    if (!this._itemsBeforeEdit.some(([, value]) => value === this.field!.textContent))
      this.kept.delete(this.field!.textContent);
    this.field!.textContent = isKey ? keys[Math.floor(choice / 20) % keys.length] : this.newValue();
  }

  press(key: string): void {
    this._act(() => pressKey(key));
  }

  delete(hasButton: boolean): string | undefined {
    // There the key takes a letter.
    if (this.field) return undefined;
    const { meant } = this;
    const deleted = this._act(() => {
      if (hasButton) this.view.deleteButton.element.click();
      else pressKey('Delete');
    });
    // Another item is chosen only in place of one that has been deleted.
    if (deleted === undefined) this.meant = meant;
    else if (!meant.includes(deleted)) return `${deleted} is deleted, and ${meant} was meant`;
    return undefined;
  }

  private _write(key: string, newValue: string | undefined): void {
    const oldValue = this.stored.get(key);
    if (oldValue === newValue) return;
    this.kept.delete(oldValue ?? '');
    if (newValue === undefined) this._takeOut(key);
    else {
      this.stored.set(key, newValue);
      this._tell(oldValue === undefined ? 'ItemAdded' : 'ItemUpdated', { key, oldValue, newValue });
    }
  }

  private _takeOut(key: string): void {
    if (this.stored.delete(key)) this._tell('ItemRemoved', { key });
  }

  changeByPage(choice: number): void {
    const key = keys[choice % keys.length];
    if (choice > 900) this._clear();
    else if (choice > 600) this._write(key, undefined);
    else {
      const value = this.newValue();
      this.kept.add(value);
      this._deleted.delete(key);
      this._write(key, value);
    }
  }

  private _clear(): void {
    this.stored.clear();
    this.kept.clear();
    this._tell('ItemsCleared');
  }

  private _tell(event: string, params: object = {}): void {
    this._messages.push({ method: `DOMStorage.domStorage${event}`, params: { storageId, ...params } });
  }

  /** The phone takes the next command. */
  work(isFull = false): void {
    const command = this.backend.commands.shift();
    if (!command?.method.startsWith('DOMStorage')) return;
    const { id, method, params = {} } = command;
    const key = String(params.key);
    let reply: object = { result: {} };
    if (method.endsWith('getDOMStorageItems')) reply = { result: { entries: [...this.stored] } };
    else if (method.endsWith('setDOMStorageItem')) {
      if (isFull) reply = { error: { code: -32000, message: 'Full' } };
      else this._write(key, String(params.value));
    } else if (this._renamed.get(id) === this.stored.get(key)) this._takeOut(key);
    else this._write(key, undefined);
    this._messages.push({ id, ...reply });
  }

  hear(): string | undefined {
    const message = this._messages.shift();
    const former = new Set(this.backend.commands);
    if (message) ScrutorBackend.dispatch(JSON.stringify(message));
    // An item whose new name was refused gets its old one.
    for (const command of this.backend.commands)
      if (!former.has(command)) this._deleted.delete(String(command.params?.key));
    const back = !this.field && this.items.find(([key]) => this._deleted.has(key));
    return back ? `${back} is back` : undefined;
  }

  settle(): void {
    while (this.backend.commands.length || this._messages.length) {
      this.work();
      this.hear();
    }
  }

  /** Once all is quiet, the table shows what the page has, and nothing is lost. */
  findLoss(): string | undefined {
    if (this.field) pressKey('Escape');
    this.settle();
    const [table, page] = [this.items, [...this.stored]].map(items => JSON.stringify(items.sort()));
    if (table !== page) return `the table shows ${table}, and the page has ${page}`;
    const values = [...this.stored.values(), ...Velsor.domStorageModel.unsentTexts.values()];
    const lost = [...this.kept].filter(value => !values.includes(value));
    return lost.length ? `${lost} is lost` : undefined;
  }
}

const steps = {
  type: (walk, choice) => walk.type(choice),
  edit(walk, choice) {
    walk.type(choice);
    walk.press('Enter');
  },
  end: (walk, choice) => walk.press(['Enter', 'Tab', 'Escape'][choice % 3]),
  click: (walk, choice) => walk.click(choice),
  pass: (walk, choice) => walk.passThrough(choice),
  delete: (walk, choice) => walk.delete(choice % 2 === 0),
  refresh: walk => walk.view.refreshButton.element.click(),
  page: (walk, choice) => walk.changeByPage(choice),
  work: (walk, choice) => walk.work(choice % 4 === 0),
  hear: walk => walk.hear(),
} satisfies Record<string, (walk: Walk, choice: number) => unknown>;

function take(path: Step<keyof typeof steps>[]): unknown {
  const walk = new Walk();
  for (const [name, choice] of path) {
    const step: (walk: Walk, choice: number) => unknown = steps[name];
    const difference = step(walk, choice);
    if (difference) return difference;
  }
  return walk.findLoss();
}

test('no item is lost, none deleted that was not chosen, and none comes back, whatever user, page and phone do at once', () => {
  const names = Object.keys(steps) as (keyof typeof steps)[];
  // Commands have to reach the phone, most of all.
  names.push('edit', 'work', 'work', 'work', 'hear', 'hear');
  expect(findDifference(names, { walks: 300, length: 16 }, take)).toBeUndefined();
});
