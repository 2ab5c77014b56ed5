/*
 * Takes random walks over a real cookie view and reports the first state that contradicts what
 * user and page did. A Walk models the page's cookies, the user's choice and the deletions meant
 * to last. Commands wait in the backend's queue until work turns the oldest into an answer, and
 * answers wait until hear delivers them, so clicks and page changes can fall in between. After its
 * steps a walk empties both queues, refreshes and compares the table with the page.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { findDifference, type Step } from '../../foundation/testing.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { pressKey, showGrid } from '../../grids/table/testing.ts';
import { startModels } from '../../network/testing.ts';
import { ScrutorBackend } from '../../protocol/client.ts';
import { framePayload } from '../testing.ts';
import { CookieItemsView } from './cookie-items-view.ts';

beforeEach(() => {
  const toFake = ['setTimeout', 'clearTimeout', 'requestAnimationFrame', 'cancelAnimationFrame'] as const;
  vi.useFakeTimers({ toFake: [...toFake] });
});
afterEach(() => void vi.useRealTimers());

const names = ['a', 'b', 'c', 'd', 'e'];

/** Cookies that the user deletes while the page sets and removes them. Commands and answers wait for a step. */
class Walk {
  readonly backend = startModels();
  readonly view: CookieItemsView;
  /** What the page has. */
  readonly stored = new Set(names.slice(0, 4));
  /** The cookie that the user has chosen. */
  meant: string | undefined;
  /** By the user, and not set again since. */
  private readonly _deleted = new Set<string>();
  private readonly _answers: object[] = [];

  constructor() {
    // Many walks run within one test, so timers left by the former one have to go.
    vi.clearAllTimers();
    Velsor.showErrorMessage = () => {};
    const frame = framePayload('main', { url: 'http://shop.test/' });
    const resources = [{ url: 'http://shop.test/a', type: 'Script' }];
    this.backend.answer('Page.getResourceTree', { frameTree: { frame, resources } });
    this.backend.commands.length = 0;
    this.view = new CookieItemsView({ subtitleText: '' }, 'shop.test');
    showGrid(this.view);
    // The first list must be answered before there is a row to click.
    this.settle();
    this.click(0);
  }

  /**
   * Reading the rows first runs the next faked frame, so that what the grid draws in it counts.
   */
  get rows(): HTMLTableRowElement[] {
    vi.advanceTimersToNextFrame();
    return [...this.view.element.querySelectorAll<HTMLTableRowElement>('.data tr.revealed')];
  }

  click(choice: number): void {
    const { rows } = this;
    if (!rows.length) return;
    rows[choice % rows.length].cells[0].dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
    // A dispatched mousedown does not move the focus, which the Delete key needs.
    this.view.element.querySelector<HTMLElement>('.data-container')!.focus();
    this._look();
  }

  /**
   * Not called when a new list arrives, so a deletion that hits a row which slid into the chosen
   * one's place is seen as a difference.
   */
  private _look(): void {
    this.meant = this.rows.find(row => row.classList.contains('selected'))?.cells[0].textContent;
  }

  delete(hasButton: boolean): string | undefined {
    const former = new Set(this.backend.commands);
    if (hasButton) (this.view.statusBarItems.at(-1) as HTMLElement).click();
    else pressKey('Delete');
    const deletions = this.backend.commands.filter(
      command => !former.has(command) && command.method === 'Page.deleteCookie',
    );
    if (!deletions.length) return undefined;
    const deleted = deletions.map(({ params }) => params!.cookieName);
    // Several deletions at once are a difference too: 'a,b' equals no single name. Deleting
    // nothing is accepted above.
    if (String(deleted) !== this.meant) return `${deleted} is deleted, and ${this.meant} was meant`;
    this._deleted.add(this.meant);
    this._look();
    return undefined;
  }

  /** The phone takes the next command. */
  work(isRefused = false): void {
    const { id, method, params } = this.backend.commands.shift() ?? {};
    let reply: object = { result: {} };
    // The reply is a snapshot: what the page does before hear delivers it is not in it.
    if (method === 'Page.getCookies') {
      const cookies = [...this.stored].map(name => ({
        name,
        value: '',
        domain: 'shop.test',
        path: '/',
        size: 1,
      }));
      reply = { result: { cookies } };
    } else if (method !== 'Page.deleteCookie') return;
    else if (isRefused) {
      reply = { error: { code: -32000, message: 'Locked' } };
      // A refused deletion leaves the cookie stored, so its row may return.
      this._deleted.delete(String(params!.cookieName));
    } else this.stored.delete(String(params!.cookieName));
    this._answers.push({ id, ...reply });
  }

  set(choice: number): void {
    const name = names[choice % names.length];
    this.stored.add(name);
    // The page has set it anew, so showing it is right again.
    this._deleted.delete(name);
  }

  hear(): string | undefined {
    const answer = this._answers.shift();
    if (answer) ScrutorBackend.dispatch(JSON.stringify(answer));
    // Who is told that a cookie could not be deleted finds it selected again.
    if (answer && 'error' in answer) this._look();
    const back = this.rows.find(({ cells }) => this._deleted.has(cells[0].textContent));
    return back && `${back.cells[0].textContent} is back`;
  }

  settle(): void {
    // Hearing an answer can make the view send more commands, so both queues have to be empty.
    while (this.backend.commands.length || this._answers.length) {
      this.work();
      this.hear();
    }
  }

  /** The page does not tell of its cookies, so the user asks for them. */
  findDifference(): string | undefined {
    this.settle();
    (this.view.statusBarItems[0] as HTMLElement).click();
    this.settle();
    const [table, page] = [this.rows.map(({ cells }) => cells[0].textContent), [...this.stored].sort()];
    return String(table) === String(page) ? undefined : `the table shows ${table}, and the page has ${page}`;
  }
}

const steps = {
  click: (walk, choice) => walk.click(choice),
  delete: (walk, choice) => walk.delete(choice % 2 === 0),
  refresh: walk => (walk.view.statusBarItems[0] as HTMLElement).click(),
  set: (walk, choice) => walk.set(choice),
  // Set.delete returns true for a name it had, which take would read as a difference, hence the
  // void.
  remove: (walk, choice) => void walk.stored.delete(names[choice % names.length]),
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
  return walk.findDifference();
}

test('no cookie is deleted that was not chosen, and none comes back, whatever user, page and phone do at once', () => {
  const names = Object.keys(steps) as (keyof typeof steps)[];
  // 'work' and 'hear' are listed twice, so they make up four of the nine entries.
  expect(findDifference([...names, 'work', 'hear'], { walks: 300, length: 16 }, take)).toBeUndefined();
});
