import { expect, test } from 'vitest';
import { startDebugger } from '../../../debugger/testing.ts';
import { settings } from '../../../foundation/settings/settings.ts';
import { TextRange } from '../../../foundation/text/text-range.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import type { UISourceCode } from '../../../workspace/ui-source-code.ts';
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

/** Every line calls a function of its own, by which it is the same line wherever it stands and whatever follows. */
class Walk {
  private _lineCount = 0;
  readonly url = `http://shop.test/walk-${fileCount++}.js`;
  readonly phone = new SlowPhone(startDebugger(), this.url);
  /** What the server has: each load of the page begins with it. */
  readonly original = Array.from({ length: 5 }, () => this.newLine()).join('\n');
  /** The whole model: the lines that the user has chosen, and whether they stop the page. */
  readonly chosen = new Map<string, { enabled: boolean; condition: string }>();
  frame!: JavaScriptSourceFrame;

  constructor() {
    this.load();
    this.phone.answer();
  }

  get file(): UISourceCode {
    return Velsor.workspace.uiSourceCodeForURL(this.url)!;
  }

  /** Like no other, so that it is not taken for one of them. */
  newLine(): string {
    const count = this._lineCount++;
    const letters = [count % 26, count / 26].map(n => String.fromCharCode(97 + n));
    return `${letters.join('').repeat(4)}();`;
  }

  load(): void {
    this.forgetLostLines();
    this.phone.load(this.original);
    const panel = { addToWatch() {}, showUISourceCode() {} };
    this.frame?.dispose();
    this.frame = showFrame(new JavaScriptSourceFrame(panel, this.file), this.file);
  }

  /** They can be brought back by undoing alone. */
  forgetLostLines(): void {
    const lines = this.fileLines();
    for (const line of this.chosen.keys()) if (!lines.includes(line)) this.chosen.delete(line);
  }

  fileLines(): string[] {
    return namesOf(this.fileText());
  }

  fileText(): string {
    return this.frame ? (this.file.plainContent() ?? this.original) : this.original;
  }

  /** What differs from the model; the backend is looked at once it has answered everything. */
  difference(): object | undefined {
    const { frame, phone } = this;
    if (!frame.loaded) return undefined;
    const shown = namesOf(frame.textEditor.text());
    const marks = shownMarks().map(mark => shown[Number.parseInt(mark.replace('(', ''), 10)]);
    const saved = this.fileLines();
    const stored = settings.breakpoints.get().map(item => `${saved[item.lineNumber]} ${item.condition}`);
    const active = [...phone.breakpoints.values()].filter(({ isActive }) => isActive);
    const running = namesOf(phone.text);
    const stopping = active.map(({ line, condition }) => `${running[line]} ${condition}`);

    const chosen = [...this.chosen].map(([name, state]) => ({ name, ...state }));
    const storable = chosen.filter(({ name }) => saved.includes(name));
    const sent = storable.filter(({ name, enabled }) => enabled && running.includes(name));
    const withCondition = ({ name, condition }: { name: string; condition: string }) =>
      `${name} ${condition}`;
    const found = { marks, stored, stopping };
    const wanted = {
      marks: chosen.map(({ name }) => name).filter(name => shown.includes(name)),
      stored: storable.map(withCondition),
      stopping: phone.isIdle ? sent.map(withCondition) : stopping,
    };
    const texts = [found, wanted].map(record =>
      JSON.stringify(Object.values(record).map(list => list.toSorted())),
    );
    return texts[0] === texts[1] ? undefined : { found, wanted };
  }
}

function namesOf(text: string): string[] {
  return text.split('\n').map(line => /^\w*/.exec(line)![0]);
}

const steps = {
  insert: (walk, choice) => {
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
    textEditor.editRange(new TextRange(place, 0, place, 0), `${text}\n`);
  },
  change({ frame }, choice) {
    const line = choice % frame.textEditor.linesCount;
    insert(frame, '!', line, frame.textEditor.line(line).length);
  },
  undo: ({ frame }) => frame.textEditor.undo(),
  drop: ({ file }) => file.resetWorkingCopy(),
  save: ({ frame }) => frame.commitEditing(),
  refuse({ phone }) {
    phone.refusesEdits = !phone.refusesEdits;
  },
  answer: ({ phone }, choice) => phone.answer(choice % 4),
  load: walk => walk.load(),
  /** By an extension, or by whoever else has the file. */
  outside(walk, choice) {
    const { file } = walk;
    const lines = file.plainContent()!.split('\n');
    lines.splice(choice % lines.length, 0, walk.newLine());
    if (lines.length > 4) lines.splice((choice >> 3) % lines.length, 1);
    lines[(choice >> 6) % lines.length] += '!';
    file.addRevision(lines.join('\n'));
  },
  click({ frame, file, chosen }, choice) {
    const line = choice % frame.textEditor.linesCount;
    const name = namesOf(frame.textEditor.text())[line];
    frame.textEditor.setSelection(TextRange.createFromLocation(line, 0));
    const isMuted = file.isDirty() || file.scriptFile()?.hasDivergedFromVM();
    frame.toggleBreakpointOnCurrentLine();
    if (isMuted || !frame.loaded) return;
    if (!chosen.delete(name)) chosen.set(name, { enabled: true, condition: '' });
  },
  /** In the list of all breakpoints, which is there whatever the editor shows. */
  list({ file, chosen, fileLines }, choice) {
    const breakpoints = Velsor.breakpointManager.breakpointsSetIn(file);
    const breakpoint = breakpoints[choice % breakpoints.length];
    if (!breakpoint) return;
    const name = fileLines()[breakpoint.lineNumber()];
    const state = chosen.get(name)!;
    if (choice % 3 === 0) {
      breakpoint.remove();
      chosen.delete(name);
    } else if (choice % 3 === 1) {
      breakpoint.setEnabled(!state.enabled);
      state.enabled = !state.enabled;
    } else {
      breakpoint.setCondition(`x > ${choice}`);
      state.condition = `x > ${choice}`;
    }
  },
} satisfies Record<string, (walk: Walk, choice: number) => void>;

const withoutText: Step[0][] = ['answer', 'load', 'refuse'];

function walk(path: Step[]): object | undefined {
  const walk = new Walk();
  walk.fileLines = walk.fileLines.bind(walk);
  for (const [name, choice] of [...path, ['answer', 3] as Step]) {
    const step: (walk: Walk, choice: number) => void = steps[name];
    // Without its text the editor takes no keys.
    if (!walk.frame.loaded && !withoutText.includes(name)) continue;
    let difference: object | undefined;
    try {
      step(walk, choice);
      difference = walk.difference();
    } catch (error) {
      difference = { error: String(error) };
    }
    if (difference) return difference;
  }
  walk.phone.answer();
  return walk.difference();
}

/** Leaves out every step without which the walk ends as badly. */
function shortest(path: Step[]): Step[] {
  const shorter = path.map((_, left) => path.filter((_, index) => index !== left)).find(walk);
  return shorter ? shortest(shorter) : path;
}

test('a breakpoint belongs to the text of a line, and stays until somebody deletes it or the line', () => {
  const names = Object.keys(steps) as Step[0][];
  for (let seed = 1; seed <= 300; seed++) {
    const random = createRandom(seed);
    random(1);
    const path = Array.from({ length: 12 }, (): Step => [names[random(names.length)], random(1000)]);
    if (!walk(path)) continue;
    const found = shortest(path);
    expect.fail(`${JSON.stringify(found)} ends with ${JSON.stringify(walk(found), null, 1)}`);
  }
});
