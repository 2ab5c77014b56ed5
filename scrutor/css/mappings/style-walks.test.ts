import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { findDifference, type Step } from '../../foundation/testing.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { TestBackend } from '../../network/testing.ts';
import { CSSAgent } from '../../protocol/agents.ts';
import { addFile, loadPage } from '../../workspace/testing.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { addStyleSheet, sheetURL, startCSSModel, startStyleSheetMapping } from '../testing.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const methods = ['CSS.addRule', 'CSS.getStyleSheetText', 'CSS.setStyleSheetText'];

let loads = 0;

/**
 * A sheet of the page and the file that shows it. Every edit adds a rule with a name of its own: by that one sees what
 * has become of it. Commands and answers travel one after the other, and arrive when a step says so.
 */
class Walk {
  readonly backend: TestBackend = startCSSModel();
  readonly file: UISourceCode;
  /** What the page has. */
  text = 'a {}';
  private _sheet = 'main';
  /** The page lacks a text that was sent to it. */
  private _isBehind = false;
  private readonly _executed = new Set<object>();
  private readonly _answers: (() => void)[] = [];
  private _ruleCount = 0;
  /** Of what was added elsewhere: how many warnings there were when the page told of it. */
  private readonly _elsewhere = new Map<string, number>();
  private _typed: string[] = [];

  constructor() {
    Velsor.log = vi.fn();
    Velsor.showErrorMessage = vi.fn();
    startStyleSheetMapping();
    loadPage(this.backend, 'http://shop.test/', [], `walk-${++loads}`);
    this.file = addFile(sheetURL, this.text);
    addStyleSheet(this.backend);
    this.file.requestContent(() => {});
    this.backend.commands.length = 0;
  }

  type(): void {
    const rule = this._newRule('typed');
    this._typed.push(rule);
    this.file.setWorkingCopy(`${this.file.presentText()} ${rule}`);
  }

  /** The user undoes what is not saved. */
  discard(): void {
    if (!this.file.isDirty()) return;
    this.file.resetWorkingCopy();
    const text = this.file.presentText()!;
    this._typed = this._typed.filter(rule => text.includes(rule));
  }

  /** A preview is read into the file later. */
  editInElements(isPreview: boolean): void {
    CSSAgent.addRule(
      1,
      this._newRule('added'),
      Velsor.cssModel._beginEdit(!isPreview, () => {}),
    );
  }

  changeByPage(): void {
    const rule = this._newRule('page');
    this.text += ` ${rule}`;
    this._answers.push(() => this._tellOfChange(rule));
  }

  /** The frame is loaded anew, and has the server's text. */
  replaceSheet(): void {
    const former = this._sheet;
    const next = `${former}+`;
    this._sheet = next;
    this.text = 'a {}';
    this._answers.push(() => {
      this.backend.report('CSS.styleSheetRemoved', { styleSheetId: former });
      addStyleSheet(this.backend, { styleSheetId: next });
      this._elsewhere.clear();
      this._isBehind = true;
      // What was saved into the former one may give way to the next edit in Elements, and is in the file's history.
      const saved = this.file.plainContent()!;
      this._typed = this._typed.filter(rule => !saved.includes(rule));
    });
  }

  /** The phone does the next thing that it was told. */
  execute(isRefused = false): boolean {
    const { backend } = this;
    const command = backend.commands.find(each => methods.includes(each.method) && !this._executed.has(each));
    if (!command) return false;
    this._executed.add(command);
    const { method, params = {} } = command;
    const answer = (result: object | string) => this._answers.push(() => backend.answer(method, result));
    const { styleSheetId = this._sheet, selector } = params;
    if (isRefused || styleSheetId !== this._sheet) {
      if (method === 'CSS.setStyleSheetText') this._isBehind = true;
      answer('Not now');
    } else if (method === 'CSS.getStyleSheetText') {
      answer({ text: this.text });
    } else {
      this.text = method === 'CSS.addRule' ? `${this.text} ${selector}` : String(params.text);
      this._answers.push(() => this._tellOfChange(selector));
      answer({});
    }
    return true;
  }

  arrive(): boolean {
    const answer = this._answers.shift();
    answer?.();
    return answer !== undefined;
  }

  /** Gives what is wrong once all is quiet. */
  findDifference(): string | undefined {
    this._settle();
    if (this._isBehind) {
      // What the page has refused, or lost, it gets by the next save.
      if (this.file.isDirty()) this.file.commitWorkingCopy(() => {});
      else this.file.saveAgain();
      this._settle();
    }
    const shown = this.file.presentText()!;
    const lost = this._typed.filter(rule => !shown.includes(rule));
    if (lost.length) return `${lost} lost in "${shown}"`;
    if (shown !== this.text) return `file "${shown}", page "${this.text}"`;
    const untold = [...this._elsewhere].filter(
      ([rule, warnings]) => !shown.includes(rule) && warnings === this._warnings,
    );
    return untold.length
      ? `${untold.map(([rule]) => rule)} replaced without a word in "${shown}"`
      : undefined;
  }

  private _settle(): void {
    for (let pause = 0; pause < 3; pause++) {
      while (this.execute() || this.arrive());
      vi.advanceTimersByTime(2000);
    }
    while (this.execute() || this.arrive());
  }

  private get _warnings(): number {
    return vi.mocked(Velsor.log).mock.calls.length;
  }

  private _newRule(name: string): string {
    return `${name}-${this._ruleCount++}-{}`;
  }

  private _tellOfChange(rule: unknown): void {
    // One that meets a text on its way looks like the doing of that, and may go with it.
    const isKnown = rule && !this.backend.sent('CSS.setStyleSheetText').length;
    if (isKnown) this._elsewhere.set(String(rule), this._warnings);
    this.backend.report('CSS.styleSheetChanged', { styleSheetId: this._sheet });
  }
}

const steps = {
  type: walk => walk.type(),
  save: walk => walk.file.commitWorkingCopy(() => {}),
  editInElements: (walk, choice) => walk.editInElements(choice % 2 === 0),
  changeByPage: walk => walk.changeByPage(),
  execute: walk => void walk.execute(),
  refuse: walk => void walk.execute(true),
  discard: walk => walk.discard(),
  replaceSheet: walk => walk.replaceSheet(),
  arrive: walk => void walk.arrive(),
  wait: (_walk, choice) => void vi.advanceTimersByTime([50, 200, 1000][choice % 3]),
} satisfies Record<string, (walk: Walk, choice: number) => void>;

function walkAlong(path: Step<keyof typeof steps>[]): string | undefined {
  const walk = new Walk();
  for (const [name, choice] of path) (steps[name] as (walk: Walk, choice: number) => void)(walk, choice);
  return walk.findDifference();
}

test('what is typed into a style sheet stays, and what has changed it elsewhere stays too or its loss is told', () => {
  const names = Object.keys(steps) as (keyof typeof steps)[];
  expect(
    findDifference(names, { walks: 300, length: 30, seeds: [469, 703, 1915] }, walkAlong),
  ).toBeUndefined();
});
