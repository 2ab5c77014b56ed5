import { expect, onTestFinished, test, vi } from 'vitest';
import type { Breakpoint } from '../../../debugger/breakpoints/breakpoint.ts';
import { startDebugger } from '../../../debugger/testing.ts';
import { settings } from '../../../foundation/settings/settings.ts';
import { lineEndings } from '../../../foundation/text/text.ts';
import { sameLines } from '../../../foundation/text/text-comparison.ts';
import { TextRange } from '../../../foundation/text/text-range.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import { FormatterSourceMappingImpl } from '../../../workspace/formatter-source-mapping.ts';
import type { UISourceCode } from '../../../workspace/ui-source-code.ts';
import { mayLeavePage } from '../../../workspace/unsaved-edits.ts';
import { insert, showFrame, shownMarks } from '../testing.ts';
import { JavaScriptSourceFrame } from './javascript-source-frame.ts';
import { SlowPhone } from './testing.ts';

type Step = [name: keyof typeof steps, choice: number];

/** The same numbers in every run. */
function createRandom(seed: number): (below: number) => number {
  return below => {
    seed = (seed * 48271) % 2147483647;
    return seed % below;
  };
}

let fileCount = 0;

/** By the name of a call: that of the one which has come in its place. */
const successors = new Map<string, string>();

/**
 * Every line calls two functions of its own, each on a line of the pretty-printed text. By these names it is the same
 * line wherever it stands and whatever else is done to it.
 */
class Walk {
  private _callCount = 0;
  readonly url = `http://shop.test/walk-${fileCount++}.js`;
  readonly phone = new SlowPhone(startDebugger(), this.url);
  /** What the server has: each load of the page begins with it. */
  readonly original = Array.from({ length: 5 }, () => this.newLine()).join('\n');
  /** The whole model: the calls at which the user has set a breakpoint. */
  readonly chosen = new Map<string, { enabled: boolean; condition: string }>();
  frame!: JavaScriptSourceFrame;
  /** Unsaved text, while the page that has come by itself has yet to show its own. */
  private _keptText: string | undefined;

  constructor() {
    successors.clear();
    vi.clearAllTimers();
    window.confirm = () => true;
    Velsor.createFormatter = () => ({
      formatContent: (_type, content, callback) => callback(...prettyPrint(content)),
    });
    this.load();
    this.phone.answer();
  }

  get file(): UISourceCode {
    return Velsor.workspace.uiSourceCodeForURL(this.url)!;
  }

  get savedText(): string {
    return this.file?.plainContent() ?? this.original;
  }

  get isLoaded(): boolean {
    return this.frame.loaded && this._keptText === undefined;
  }

  newLine(): string {
    const newCall = () => {
      const count = this._callCount++;
      const letters = [count % 26, count / 26].map(n => String.fromCharCode(97 + n));
      return `${letters.join('').repeat(4)}();`;
    };
    return newCall() + newCall();
  }

  /** The user's own load drops what is not saved; after another one it is in the editor again. */
  load(isByUser = true): void {
    const { file, frame } = this;
    if (isByUser) mayLeavePage();
    const text = this._keptText ?? (frame?.loaded && file.isDirty() ? frame.textEditor.text() : undefined);
    this._keptText = isByUser ? undefined : text;
    const left = callsIn(`${this.savedText}\n${this._keptText ?? ''}`);
    // Nothing can be undone any more.
    for (const name of this.chosen.keys()) if (!left.includes(name)) this.chosen.delete(name);
    this.replaceLines(this.savedText, this.original);
    this.phone.load(this.original);
    if (this._keptText === undefined) {
      frame?.dispose();
      this._open();
      return;
    }
    const { file: newFile } = this;
    newFile.requestContent(() => {
      if (newFile !== this.file || this._keptText === undefined) return;
      newFile.setWorkingCopy(this._keptText);
      this._keptText = undefined;
      this._open();
      frame.dispose();
    });
  }

  /** Where as many lines have come as have gone, each stands for one. */
  replaceLines(before: string, after: string): void {
    const [old, now] = [before, after].map(text => text.split('\n').map(namesIn));
    const isIn = (lines: string[][], [name]: string[]) => lines.some(names => names.includes(name));
    for (const name of now.flat()) if (!isIn(old, [name])) successors.delete(name);
    const passages = sameLines(before.split('\n'), after.split('\n'));
    for (const { isCommon, oldStart, oldEnd, newStart, newEnd } of passages) {
      if (isCommon || oldEnd - oldStart !== newEnd - newStart) continue;
      for (const [index, gone] of old.slice(oldStart, oldEnd).entries()) {
        const come = now[newStart + index];
        if (isIn(now, gone) || isIn(old, come)) continue;
        for (const [call, name] of gone.entries()) this._rename(name, come[call]);
      }
    }
  }

  private _rename(gone: string, come: string): void {
    const state = this.chosen.get(nameOf(gone));
    this.chosen.delete(nameOf(gone));
    successors.set(gone, come);
    if (state && !this.chosen.has(come)) this.chosen.set(come, state);
  }

  private _open(): void {
    const panel = { addToWatch() {}, showUISourceCode() {} };
    this.frame = showFrame(new JavaScriptSourceFrame(panel, this.file), this.file);
  }

  /** What differs from the model; the backend is looked at once it has answered everything. */
  difference(): object | undefined {
    if (!this.isLoaded) return undefined;
    const { frame, phone, savedText } = this;
    const shown = frame.textEditor.text().split('\n').map(callsIn);
    const marks = shownMarks().map(mark => shown[Number.parseInt(mark.replace('(', ''), 10)][0]);
    const pretty = callsIn(savedText);
    const saved = savedText.split('\n').map(line => callsIn(line)[0]);
    const stored = settings.breakpoints.get().map(({ sourceFileId, lineNumber, condition }) => {
      const isPretty = sourceFileId.startsWith('deobfuscated:');
      return `${(isPretty ? pretty : saved)[lineNumber]} ${condition}`;
    });
    const running = phone.text.split('\n');
    const stopping = [...phone.breakpoints.values()]
      .filter(({ isActive }) => isActive)
      .map(({ line, column, condition }) => {
        // Of a line that was replaced, the column may be inside a name.
        const callsBefore = (running[line] ?? '').slice(0, column).split('(').length - 1;
        return `${callsIn(running[line] ?? '')[callsBefore]} ${condition}`;
      });

    const storable = [...this.chosen].filter(([name]) => pretty.includes(name));
    const withCondition = ([name, { condition }]: (typeof storable)[0]) => `${name} ${condition}`;
    // The line before may still run, and by now have other ones beside it: then either is right.
    const isSameLine = (name: string) =>
      namesIn(savedText).some(other => nameOf(other) === name && namesIn(phone.text).includes(other));
    const sent = storable.filter(
      one =>
        one[1].enabled &&
        callsIn(phone.text).includes(one[0]) &&
        (isSameLine(one[0]) || stopping.includes(withCondition(one))),
    );
    const found = { marks, stored, stopping };
    const wanted = {
      marks: shown.filter(calls => calls.some(name => this.chosen.has(name))).map(([name]) => name),
      stored: storable.map(withCondition),
      stopping: phone.isIdle && !phone.hasLost ? sent.map(withCondition) : stopping,
    };
    const texts = [found, wanted].map(record =>
      JSON.stringify(Object.values(record).map(list => list.toSorted())),
    );
    return texts[0] === texts[1] ? undefined : { found, wanted };
  }
}

/** The names of the functions that are called, in their order. */
function namesIn(text: string): string[] {
  return Array.from(text.matchAll(/\w+(?=\()/g), ([name]) => name);
}

/** As `namesIn`, but a line that was replaced has the names of the one in its place: undo brings it back. */
function callsIn(text: string): string[] {
  return namesIn(text).map(nameOf);
}

function nameOf(name: string): string {
  const successor = successors.get(name);
  return successor === undefined ? name : nameOf(successor);
}

function prettyPrint(text: string): [string, FormatterSourceMappingImpl] {
  const pretty = text.replace(/;(?=\w)/g, ';\n');
  const starts = (text: string) => Array.from(text.matchAll(/\w+(?=\()/g), ({ index }) => index);
  const mapping = { original: [0, ...starts(text).slice(1)], formatted: [0, ...starts(pretty).slice(1)] };
  return [pretty, new FormatterSourceMappingImpl(lineEndings(text), lineEndings(pretty), mapping)];
}

const steps = {
  insert(walk, choice) {
    insert(walk.frame, `${walk.newLine()}\n`, choice % walk.frame.textEditor.linesCount);
  },
  remove({ frame: { textEditor } }, choice) {
    if (textEditor.linesCount < 3) return;
    const line = choice % (textEditor.linesCount - 1);
    textEditor.editRange(new TextRange(line, 0, line + 1, 0), '');
  },
  /** Cuts a line, and pastes it at another place. */
  move({ frame: { textEditor } }, choice) {
    if (textEditor.linesCount < 3) return;
    const line = choice % (textEditor.linesCount - 1);
    const text = textEditor.line(line);
    textEditor.editRange(new TextRange(line, 0, line + 1, 0), '');
    const place = (choice >> 4) % textEditor.linesCount;
    textEditor.setSelection(TextRange.createFromLocation(place, 0));
    textEditor.editRange(new TextRange(place, 0, place, 0), `${text}\n`);
  },
  /** Always at the same place: of a line that has changed everywhere nobody could tell which it was. */
  change({ frame }, choice) {
    const line = choice % frame.textEditor.linesCount;
    const text = frame.textEditor.line(line);
    insert(frame, '1', line, text.indexOf(')'));
  },
  undo: ({ frame }) => frame.textEditor.undo(),
  drop: ({ file }) => file.resetWorkingCopy(),
  save: ({ frame }) => frame.commitEditing(),
  refuse({ phone }) {
    phone.refusesEdits = !phone.refusesEdits;
  },
  answer: ({ phone }, choice) => phone.answer(choice % 4),
  lose({ phone }) {
    phone.losesNext = true;
  },
  load: (walk, choice) => walk.load(choice % 2 > 0),
  /** The page gets what was saved, as from a folder, whose files stay. */
  loadSaved: ({ phone, savedText }) => phone.load(savedText, true),
  pretty: ({ file }) => file.setFormatted(!file.formatted()),
  /** By an extension, or by whoever else has the file. */
  outside(walk, choice) {
    const lines = walk.savedText.split('\n');
    lines.splice(choice % lines.length, 0, walk.newLine());
    if (lines.length > 4) lines.splice((choice >> 3) % lines.length, 1);
    const changed = (choice >> 6) % lines.length;
    lines[changed] = lines[changed].replace(')', '1)');
    walk.replaceLines(walk.savedText, lines.join('\n'));
    walk.file.addRevision(lines.join('\n'));
  },
  /** Another program puts a new line in place of one, or one from elsewhere. */
  replace(walk, choice) {
    const lines = walk.savedText.split('\n');
    const isMoved = choice % 2 > 0 && lines.length > 2;
    const line = isMoved ? lines.splice((choice >> 4) % lines.length, 1)[0] : walk.newLine();
    lines[(choice >> 1) % lines.length] = line;
    walk.replaceLines(walk.savedText, lines.join('\n'));
    walk.file.addRevision(lines.join('\n'));
  },
  click({ file, frame, chosen }, choice) {
    const { textEditor } = frame;
    const line = choice % textEditor.linesCount;
    const calls = callsIn(textEditor.line(line));
    const present = calls.filter(name => chosen.has(name));
    // One mark may stand for two.
    const isMuted = file.isDirty() || file.scriptFile()?.hasDivergedFromVM();
    if (isMuted || present.length > 1) return;
    textEditor.setSelection(TextRange.createFromLocation(line, 0));
    frame.toggleBreakpointOnCurrentLine();
    if (present.length) chosen.delete(present[0]);
    else {
      chosen.set(calls[0], { enabled: true, condition: '' });
      // A line that undo brings back did not have it.
      for (const [gone, come] of successors) if (come === calls[0]) successors.delete(gone);
    }
  },
  /** In the list of all breakpoints, which is there whatever the editor shows. */
  list(walk, choice) {
    const breakpoints = Velsor.breakpointManager.breakpointsSetIn(walk.file).filter(one => one._isStored());
    const breakpoint: Breakpoint | undefined = breakpoints[choice % breakpoints.length];
    if (!breakpoint) return;
    const [line, calls] = [breakpoint.lineNumber(), callsIn(walk.savedText)];
    const name = breakpoint.isOfPrettyText ? calls[line] : callsIn(walk.savedText.split('\n')[line])[0];
    const state = walk.chosen.get(name)!;
    if (choice % 3 === 0) {
      breakpoint.remove();
      walk.chosen.delete(name);
    } else if (choice % 3 === 1) {
      state.enabled = !state.enabled;
      breakpoint.setEnabled(state.enabled);
    } else {
      state.condition = `x > ${choice}`;
      breakpoint.setCondition(state.condition);
    }
  },
} satisfies Record<string, (walk: Walk, choice: number) => void>;

const editingSteps: Step[0][] = ['insert', 'remove', 'move', 'change', 'undo', 'drop', 'save'];
const stepsWithoutText: Step[0][] = ['answer', 'lose', 'load', 'refuse'];

function walk(path: Step[]): object | undefined {
  const walk = new Walk();
  for (const [name, choice] of path) {
    const step: (walk: Walk, choice: number) => void = steps[name];
    if (!walk.isLoaded && !stepsWithoutText.includes(name)) continue;
    if (walk.frame.textEditor.readOnly() && editingSteps.includes(name)) continue;
    // Who edits in many places moves the caret, and undoes them one by one.
    walk.frame.textEditor.setSelection(TextRange.createFromLocation(choice % 4, choice % 3));
    try {
      step(walk, choice);
    } catch (error) {
      return { error: String(error) };
    }
    const difference = walk.difference();
    if (difference) return difference;
  }
  const { phone } = walk;
  phone.answer();
  const difference = walk.difference();
  if (difference || !phone.hasLost) return difference;
  // After the next load, and a while, the page stops also where the phone had not taken the breakpoint.
  phone.losesNext = false;
  walk.load();
  phone.answer();
  vi.advanceTimersByTime(30_000);
  phone.answer();
  phone.hasLost = false;
  return walk.difference();
}

/** Leaves out every step without which the walk ends as badly. */
function shortest(path: Step[]): Step[] {
  const shorter = path.map((_, left) => path.filter((_, index) => index !== left)).find(walk);
  return shorter ? shortest(shorter) : path;
}

test('a breakpoint belongs to the text of a line, and stays until somebody deletes it or the line', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const names = [...(Object.keys(steps) as Step[0][]), 'click' as const, 'click' as const];
  for (let seed = 1; seed <= 300; seed++) {
    const random = createRandom(seed);
    random(1);
    const path = Array.from({ length: 12 }, (): Step => [names[random(names.length)], random(1000)]);
    if (!walk(path)) continue;
    const found = shortest(path);
    expect.fail(`${JSON.stringify(found)} ends with ${JSON.stringify(walk(found), null, 1)}`);
  }
});
