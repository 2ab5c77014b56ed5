/** An expression, the texts that it is run over, and what is wanted of them. */
export interface ExpressionWork {
  task: TaskName;
  regex: RegExp;
  texts: readonly string[];
  /** For the task `replaced`. */
  replacement?: string;
}

/** What has happened since the last report. Texts are named by their places. */
export interface WorkReport {
  findings: [text: number, finding: unknown][];
  /** The texts that have been searched to their end. */
  searched: number[];
}

/** Offset and length, in UTF-16 units. */
export type Hit = [offset: number, length: number];

/** What each task finds in a text that matches. */
export interface Findings {
  /** No more than that it does. */
  matches: true;
  /**
   * The first match, and those that are not empty, up to some way beyond the first of these: as many as an excerpt of the
   * line shows. Takes a global expression.
   */
  marks: Hit;
  /**
   * All matches but empty ones. After each the search goes on one character further, in the rest of the text as if it
   * were a text: matches may overlap, and "^" finds the beginning of every rest.
   */
  overlapping: Hit;
  /** The whole text with its matches replaced, unless that is the same. */
  replaced: string;
}

export type TaskName = keyof Findings;

/** How far beyond the first match `marks` looks for others. */
const reachOfMarks = 1000;

const tasks: {
  [Name in TaskName]: (regex: RegExp, text: string, replacement: string) => Iterable<Findings[Name]>;
} = {
  *matches() {
    yield true;
  },
  *marks(regex, text) {
    let part = text;
    regex.lastIndex = 0;
    let match = regex.exec(text);
    if (match && !match[0]) yield [match.index, 0];
    for (; match; match = regex.exec(part)) {
      if (!match[0]) {
        regex.lastIndex++;
        continue;
      }
      yield [match.index, match[0].length];
      // The rest may take much longer than the first match, and is not shown.
      if (part === text) part = text.slice(0, regex.lastIndex + reachOfMarks);
    }
  },
  *overlapping(regex, text) {
    for (let offset = 0; offset < text.length; ) {
      regex.lastIndex = 0;
      const match = regex.exec(text.slice(offset));
      if (!match) return;
      const start = offset + match.index;
      if (match[0]) yield [start, match[0].length];
      offset = start + 1;
    }
  },
  *replaced(regex, text, replacement) {
    const replaced = text.replace(regex, replacement);
    if (replaced !== text) yield replaced;
  },
};

/** Milliseconds between two reports: what was found by then stands, should the next text take for ever. */
const reportInterval = 8;

/** Above this length an expression that is quick as a rule may take for ever: what comes before is reported first. */
const longText = 1000;

/** One character, or a class of them. */
const atom = String.raw`(?:\\[wWdDsS\W]|\[(?:\\.|[^\]\\])+\]|[^\\()[\]{}^$*+?|])`;
const repeatedHead = new RegExp(`^(?:${atom}\\*\\??)*(?:(${atom})\\+\\??)?`);

/**
 * Matches the same texts: a match may as well begin later. In a text without "err", `.*err` runs to the end from every
 * character; `err` takes 10 ms for a megabyte.
 */
function withShortHead({ source, flags }: RegExp): RegExp {
  const head = repeatedHead.exec(source)!;
  return new RegExp((head[1] ?? '') + source.slice(head[0].length), flags.replace('g', ''));
}

/** Goes from the shortest text to the longest: it is there that an expression may take its time. */
export function* reportsOf({ task, regex, texts, replacement = '' }: ExpressionWork): Generator<WorkReport> {
  const run = tasks[task];
  const quickRegex = withShortHead(regex);
  let report: WorkReport = { findings: [], searched: [] };
  let due = performance.now() + reportInterval;
  const takeReport = () => {
    const taken = report;
    report = { findings: [], searched: [] };
    due = performance.now() + reportInterval;
    return taken;
  };

  // A sign that the work has begun.
  yield takeReport();
  for (const place of [...texts.keys()].sort((a, b) => texts[a].length - texts[b].length)) {
    if (texts[place].length > longText || performance.now() >= due) yield takeReport();
    try {
      for (const finding of quickRegex.test(texts[place]) ? run(regex, texts[place], replacement) : []) {
        report.findings.push([place, finding]);
        if (performance.now() >= due) yield takeReport();
      }
      report.searched.push(place);
    } catch {
      // Engines give up by themselves where an expression needs too much memory.
    }
  }
  yield report;
}
