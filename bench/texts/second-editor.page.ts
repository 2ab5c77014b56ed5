/*
 * Drives the second editor in the page and returns plain numbers. Opening and typing go through
 * untilPainted, for the editor or for a bare editable element, so that both are timed alike. The
 * other measurements look at the editor alone: how soon the end gets its colours, how many rows a
 * scroll leaves and what repaints add to the heap. The rests between the steps matter, since they
 * keep work left over from one step out of the figures of the next.
 */
import { DefaultTextEditor } from '../../scrutor/alt-editor/default-text-editor.ts';
import { TextEditorHighlighter } from '../../scrutor/alt-editor/model/text-editor-highlighter.ts';
import { createChild } from '../../scrutor/foundation/page/elements.ts';
import { TextRange } from '../../scrutor/foundation/text/text-range.ts';
import { nextFrame, showRoot, silentDelegate } from '../../scrutor/source-view/testing.ts';
import { heapSize } from '../heap-size.ts';
import { median } from '../timing.ts';

const [width, height] = [1000, 800];
/**
 * Typed in this order and later looked for as one run, so a lost or misplaced letter makes the
 * check fail.
 */
const keys = 'abcdefghijklmno';

/** The time to open a text and the median time of a key, each until it is painted, in ms. */
export async function openAndType(lines: number, lineLength: number, isBare: boolean) {
  const text = script(lines, lineLength);
  let shown: Element | undefined;
  const opening = await untilPainted(() => {
    shown = isBare ? showBare(text) : showEditor(text).element;
  });
  await rest();
  const times: number[] = [];
  for (const key of keys) times.push(await untilPainted(() => type(key)));
  if (!shown?.textContent.includes(keys)) throw new Error('The keys have not arrived');
  return { opening, key: median(times) };
}

/** From a jump to the end until the last line has its colours, and the longest pass on the way, in ms. */
export async function colorTheEnd(lines: number) {
  // The last line is a lone identifier with a name that script never makes, so its colour cannot
  // be mistaken for that of another line.
  const editor = showEditor(`${script(lines - 1, 60)}\nlastLine`);
  await rest();
  let longestPass = 0;
  const highlighter = TextEditorHighlighter.prototype as unknown as Record<
    string,
    (...values: unknown[]) => unknown
  >;
  const pass = highlighter._highlightLines;
  // A function of its own rather than an arrow, because the highlighter it is called on has to be
  // handed on as this.
  highlighter._highlightLines = function (...values) {
    const start = performance.now();
    const result = pass.apply(this, values);
    longestPass = Math.max(longestPass, performance.now() - start);
    return result;
  };
  const start = performance.now();
  editor.scrollToLine(lines - 1);
  // This collection is live: the loop below sees newly coloured names without another query. While
  // it is empty, the optional chaining gives undefined and the waiting goes on.
  const names = editor.element.getElementsByClassName('gravik-javascript-ident');
  while (names[names.length - 1]?.textContent !== 'lastLine') await nextFrame();
  return { time: performance.now() - start, longestPass };
}

export async function rowsAfterScrolling(lines: number): Promise<number> {
  const editor = showEditor(script(lines, 60));
  const [scroller] = editor.elementsToRestoreScrollPositionsFor();
  // Jumps of 2,400 pixels are three times the height of the view, so that rows are drawn at many
  // places without passing every line.
  for (let top = 0; top < scroller.scrollHeight; top += 3 * height) {
    scroller.scrollTop = top;
    await rest(70);
  }
  return editor.element.querySelectorAll('.gravik-line-content').length;
}

/** In bytes. A search mark that comes and goes has its row painted each time. */
export async function growthByRepaints(repaints: number): Promise<number> {
  const editor = showEditor(script(20, 60));
  const repaint = (count: number) => {
    // One round puts the mark on and takes it off, which is two repaints: 10,000 of them are 5,000
    // rounds.
    for (let done = 0; done < count; done += 2) {
      editor.highlightSearchResults([], new TextRange(5, 3, 5, 30));
      editor.cancelSearchResultsHighlight();
    }
  };
  // A first hundred, so that what is set up once for repainting is already in the heap when it is
  // first read.
  repaint(100);
  await rest();
  const before = heapSize();
  repaint(repaints);
  await rest();
  return heapSize() - before;
}

function showEditor(text: string): DefaultTextEditor {
  const editor = new DefaultTextEditor(undefined, silentDelegate);
  editor.show(showRoot(width, height).element);
  editor.setText(text);
  editor.setMimeType('text/javascript');
  // Typing needs an editor that accepts changes.
  editor.setReadOnly(false);
  return editor;
}

/** What the browser alone makes of an editable text. */
function showBare(text: string): Element {
  const scroller = createChild(showRoot(width, height).element, 'div', 'fill source-code');
  scroller.style.cssText = 'overflow: auto; white-space: pre';
  const area = createChild(scroller, 'div');
  area.contentEditable = 'plaintext-only';
  area.spellcheck = false;
  const lines = text.split('\n');
  // Blocks of 50 lines: 10,000 lines make 200 elements, and a single line makes one.
  for (let line = 0; line < lines.length; line += 50)
    createChild(area, 'div').textContent = lines.slice(line, line + 50).join('\n');
  // The keys go to the active element, so the area has to have the focus before anything is typed.
  area.focus();
  return area;
}

/** The command announces nothing, which a real key does. */
function type(data: string): void {
  const announcement = new InputEvent('beforeinput', { inputType: 'insertText', data, bubbles: true });
  document.activeElement!.dispatchEvent(announcement);
  document.execCommand('insertText', false, data);
}

/** Begins just before a frame is drawn, so that no waiting for one is counted. */
async function untilPainted(action: () => void): Promise<number> {
  await rest(30);
  await nextFrame();
  const start = performance.now();
  action();
  await rest(0);
  return performance.now() - start;
}

function rest(time = 500): Promise<void> {
  return new Promise(resolve => setTimeout(resolve, time));
}

function script(lines: number, lineLength: number): string {
  // The numbers make the statements differ from line to line, and within a long line, where the
  // length so far serves as the index.
  const statement = (index: number) => `function f${index}(e) { return e.id + ${index % 997} || "x"; } `;
  return Array.from({ length: lines }, (_, line) => {
    let text = statement(line);
    while (text.length < lineLength - 20) text += statement(text.length);
    return text;
  }).join('\n');
}
