import { SourceRange } from '../../foundation/text/text-range.ts';

/** A text as it is drawn, and what it stands for: the same with another part in place of a sign, or with line breaks. */
interface ShortForm {
  drawn: string;
  whole: string;
}

/** As they were when they were drawn. What has been written over them since is no short form. */
const shortForms = new WeakMap<Node, ShortForm>();

/**
 * To be called for an element that leaves out a part of a text, or draws it in one line. It is searched and copied
 * as the whole text.
 */
export function setWholeText(element: Element, whole: string): void {
  const drawn = element.textContent!;
  if (drawn !== whole) shortForms.set(element, { drawn, whole });
}

const softlyBroken = new WeakSet<Node>();

/** To be called for an element in which zero-width spaces only let lines wrap: they are not copied. */
export function dropSoftBreaks(element: Element): void {
  softlyBroken.add(element);
}

export function hasSoftBreaks(element: Element): boolean {
  return softlyBroken.has(element);
}

function shortFormOf(node: Node): ShortForm | undefined {
  const form = shortForms.get(node);
  return form && form.drawn === node.textContent ? form : undefined;
}

/** Whether the element itself draws a text otherwise than it is. */
export function hasWholeText(element: Element): boolean {
  return shortFormOf(element) !== undefined;
}

/** Also in another document, which has a `Text` of its own. */
function isText(node: Node): node is Text {
  return node.nodeType === Node.TEXT_NODE;
}

/** Like `textContent`, with whole texts. */
export function wholeTextOf(node: Node): string {
  if (isText(node)) return node.data;
  const form = shortFormOf(node);
  if (form) return form.whole;
  let text = '';
  for (let child = node.firstChild; child; child = child.nextSibling) text += wholeTextOf(child);
  return text;
}

function* piecesOf(node: Node): Generator<ShortForm> {
  const form = isText(node) ? { drawn: node.data, whole: node.data } : shortFormOf(node);
  if (form) yield form;
  else for (let child = node.firstChild; child; child = child.nextSibling) yield* piecesOf(child);
}

/**
 * What an element with a whole text stands for between two places in the drawn one. A word that is selected up to the
 * sign that cuts it off is meant whole: a double click reaches no further.
 */
export function wholeTextBetween(element: Element, start = 0, end?: number): string {
  const form = shortFormOf(element)!;
  const isCutOff = end !== undefined && end < form.drawn.length && end === lengthInCommon(form);
  const wholeEnd = end === undefined ? undefined : wholeOffset(form, end);
  return form.whole.slice(wholeOffset(form, start), isCutOff ? endOfWord(form.whole, end) : wholeEnd);
}

function endOfWord(text: string, offset: number): number {
  const word = /(?<=[\p{L}\p{N}_])[\p{L}\p{N}_]*/uy;
  word.lastIndex = offset;
  return offset + (word.exec(text)?.[0].length ?? 0);
}

function wholeOffset({ drawn, whole }: ShortForm, offset: number): number {
  const toEnd = drawn.length - offset;
  return toEnd && offset <= lengthInCommon({ drawn, whole }) ? offset : whole.length - toEnd;
}

/** Where stretches of the element's whole text are drawn: the part that is left out, by its sign. */
export function drawnRanges(element: Element, ranges: Iterable<SourceRange>): SourceRange[] {
  const pieces = [...piecesOf(element)];
  if (pieces.every(({ drawn, whole }) => drawn === whole)) return [...ranges];
  let wholeStart = 0;
  let drawnStart = 0;
  /** For characters in the order of the text. */
  const placeOf = (character: number) => {
    while (wholeStart + pieces[0].whole.length <= character) {
      const { drawn, whole } = pieces.shift()!;
      wholeStart += whole.length;
      drawnStart += drawn.length;
    }
    return drawnStart + drawnPlace(pieces[0], character - wholeStart);
  };
  const drawn: SourceRange[] = [];
  let end = 0;
  for (const { offset, length } of ranges) {
    const start = Math.max(end, placeOf(offset));
    end = placeOf(offset + length - 1) + 1;
    if (end > start) drawn.push(new SourceRange(start, end - start));
  }
  return drawn;
}

function drawnPlace(form: ShortForm, character: number): number {
  const common = lengthInCommon(form);
  return character < common ? character : Math.max(common, form.drawn.length - form.whole.length + character);
}

/** How far the texts agree from the start. A line break may be drawn as a sign. */
function lengthInCommon({ drawn, whole }: ShortForm): number {
  let length = 0;
  while (length < drawn.length && (drawn[length] === whole[length] || whole[length] === '\n')) length++;
  return length;
}
