import { invertedEffects } from '@codemirror/commands';
import {
  type Extension,
  RangeSet,
  StateEffect,
  StateField,
  type Text,
  type Transaction,
} from '@codemirror/state';
import { Decoration, EditorView, GutterMarker, gutterLineClass } from '@codemirror/view';
import { followLine, type Passage, turnedAround } from '../../../foundation/text/text-comparison.ts';
import type { EditorTarget } from '../component.ts';
import { hasLine } from '../positions.ts';

/** What belongs to one line and moves with it. */
export interface LineValues {
  readonly attributes: ReadonlyMap<string, unknown>;
  /** For the line's text and for its cell in the gutter. */
  readonly classes: readonly string[];
}

/** By the offset where the line begins. */
type LineTable = ReadonlyMap<number, LineValues>;

interface LineChange {
  start: number;
  values: LineValues;
}

const noValues: LineValues = { attributes: new Map(), classes: [] };

/** What says something about this moment does not come back when the line does. */
const passingClasses = ['cm-execution-line', 'cm-highlight'];

const setValues = StateEffect.define<LineChange>({
  // Lines may come in front of it, and text into it: `update` looks for its start again.
  map: ({ start, values }, changes) => ({ start: changes.mapPos(start, 1), values }),
});

/** Comes with a text that is set in place of another, and with its undoing: how the two compare. */
export const otherText = StateEffect.define<readonly Passage[]>();

const lineTable = StateField.define<LineTable>({
  create: () => new Map(),
  update(table, transaction) {
    const { effects } = transaction;
    const changes = effects.filter(effect => effect.is(setValues));
    const isMoved = transaction.docChanged && table.size > 0;
    if (!isMoved && !changes.length) return table;

    const result = new Map(isMoved ? movedLines(table, transaction) : table);
    for (const { value } of changes) {
      const { from } = transaction.newDoc.lineAt(value.start);
      if (value.values.attributes.size || value.values.classes.length) result.set(from, value.values);
      else result.delete(from);
    }
    return result;
  },
  provide: field => [
    EditorView.decorations.compute([field], state =>
      Decoration.set(
        withClasses(state.field(field)).map(([start, name]) => Decoration.line({ class: name }).range(start)),
        true,
      ),
    ),
    gutterLineClass.compute([field], state =>
      RangeSet.of(
        withClasses(state.field(field)).map(([start, name]) => new ClassMarker(name).range(start)),
        true,
      ),
    ),
  ],
});

export const lineValues: Extension = [
  lineTable,
  invertedEffects.of(transaction => {
    if (!transaction.docChanged) return [];
    const passages = comparisonOf(transaction);
    const newStart = lineFollowerOf(transaction);
    const gone = [...transaction.startState.field(lineTable)]
      .filter(([start]) => newStart(start) === undefined)
      .map(([start, { attributes, classes }]) =>
        setValues.of({ start, values: { attributes, classes: without(classes, passingClasses) } }),
      );
    return passages ? [otherText.of(passages.map(turnedAround)), ...gone] : gone;
  }),
];

export function valuesOfLine(editor: EditorTarget, line: number): LineValues {
  const { state, doc } = editor;
  return (hasLine(doc, line) && state.field(lineTable).get(doc.line(line + 1).from)) || noValues;
}

export function setAttribute(editor: EditorTarget, line: number, name: string, value: unknown): void {
  const values = valuesOfLine(editor, line);
  const attributes = new Map(values.attributes);
  if (value === undefined) attributes.delete(name);
  else attributes.set(name, value);
  change(editor, line, { ...values, attributes });
}

export function linesWithAttribute({ state, doc }: EditorTarget, name: string): number[] {
  return [...state.field(lineTable)]
    .filter(([, { attributes }]) => attributes.has(name))
    .map(([start]) => doc.lineAt(start).number - 1)
    .sort((a, b) => a - b);
}

export function addLineClasses(editor: EditorTarget, line: number, classes: readonly string[]): void {
  const values = valuesOfLine(editor, line);
  change(editor, line, { ...values, classes: [...without(values.classes, classes), ...classes] });
}

/** From all lines, or from the given one. */
export function removeLineClasses(editor: EditorTarget, classes: readonly string[], line?: number): void {
  const { state, doc } = editor;
  if (line !== undefined && !hasLine(doc, line)) return;
  const only = line === undefined ? undefined : doc.line(line + 1).from;
  const effects = [...state.field(lineTable)]
    .filter(
      ([start, values]) => (only ?? start) === start && values.classes.some(name => classes.includes(name)),
    )
    .map(([start, values]) =>
      setValues.of({ start, values: { ...values, classes: without(values.classes, classes) } }),
    );
  if (effects.length) editor.dispatch({ effects });
}

/** Gives a cell of the gutter a class. */
export class ClassMarker extends GutterMarker {
  constructor(override readonly elementClass: string) {
    super();
  }

  override eq(other: ClassMarker): boolean {
    return other.elementClass === this.elementClass;
  }
}

function without(classes: readonly string[], removed: readonly string[]): string[] {
  return classes.filter(name => !removed.includes(name));
}

function change(editor: EditorTarget, line: number, values: LineValues): void {
  if (hasLine(editor.doc, line))
    editor.dispatch({ effects: setValues.of({ start: editor.doc.line(line + 1).from, values }) });
}

function withClasses(table: LineTable): [start: number, classes: string][] {
  return [...table]
    .filter(([, { classes }]) => classes.length)
    .map(([start, { classes }]) => [start, classes.join(' ')]);
}

function movedLines(table: LineTable, transaction: Transaction): [number, LineValues][] {
  const newStart = lineFollowerOf(transaction);
  return [...table].flatMap(([start, values]) => {
    const place = newStart(start);
    return place === undefined ? [] : [[place, values]];
  });
}

/** Answers where a line begins after a change, and with nothing when it has gone. */
function lineFollowerOf(transaction: Transaction): (start: number) => number | undefined {
  const { startState, newDoc, changes } = transaction;
  const passages = comparisonOf(transaction);
  return start => {
    if (passages) {
      const line = followLine(passages, startState.doc.lineAt(start).number - 1);
      return line === undefined ? undefined : newDoc.line(line + 1).from;
    }
    const place = placeAfterEdit(startState.doc, changes, start);
    return place === undefined ? undefined : newDoc.lineAt(place).from;
  };
}

function comparisonOf({ effects }: Transaction): readonly Passage[] | undefined {
  return effects.find(effect => effect.is(otherText))?.value;
}

/**
 * A place in the line that a line has become; none when it is gone. Complete lines that are replaced are gone, and
 * the line after them is not concerned: a line break typed in front of a line moves it down. Of lines that are
 * changed in part the first one stays, and the last one when the new text has a line break.
 */
function placeAfterEdit(doc: Text, changes: Transaction['changes'], start: number): number | undefined {
  let place: number | undefined = changes.mapPos(start, 1);
  changes.iterChanges((from, to, _from, newEnd, inserted) => {
    if (place === undefined || start > to) return;
    const first = doc.lineAt(from).from;
    if (start < first) return;
    const last = doc.lineAt(to).from;
    if (from === first && to === last) {
      if (start < to) place = undefined;
    } else if (start === first) {
      place = changes.mapPos(start, -1);
    } else {
      place = start === last && inserted.lines > 1 ? newEnd : undefined;
    }
  }, true);
  return place;
}
