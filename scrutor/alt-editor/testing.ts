import { afterEach, beforeEach, expect, vi } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import type { TextRange } from '../foundation/text/text-range.ts';
import { Velsor } from '../foundation/velsor.ts';
import { caret } from '../source-view/editor/testing.ts';
import type { TextEditor } from '../source-view/editor/text-editor.ts';
import { SourceFrame } from '../source-view/frame/source-frame.ts';
import { showRoot, TextProvider } from '../source-view/testing.ts';
import type { View } from '../ui/view/view.ts';
import { DefaultTextEditor } from './default-text-editor.ts';

/** The editor checks itself during every test of the file, and what it or the page complains of fails the test. */
export function failOnComplaints(): void {
  let complaints: unknown[];
  beforeEach(() => {
    complaints = [];
    Velsor.debugDefaultTextEditor = true;
    for (const method of ['warn', 'error'] as const)
      vi.spyOn(console, method).mockImplementation((...values) => complaints.push(values.join(' ')));
    vi.spyOn(console, 'assert').mockImplementation((holds, ...values) => {
      if (!holds) complaints.push(values.join(' '));
    });
  });
  afterEach(() => {
    for (const root of roots.splice(0)) root.detach();
    Velsor.debugDefaultTextEditor = false;
    vi.restoreAllMocks();
    expect(complaints).toEqual([]);
  });
}

const roots: View[] = [];

/** A source frame with the second editor, editable and in focus. It goes at the end of the test. */
export class EditedFrame {
  readonly root = showRoot();
  readonly frame: SourceFrame;
  readonly editor: TextEditor;

  constructor(text: string, mimeType = 'text/javascript') {
    roots.push(this.root);
    this.frame = new SourceFrame(
      new TextProvider(text),
      (url, delegate) => new DefaultTextEditor(url, delegate),
    );
    this.editor = this.frame.textEditor;
    this.frame.setHighlighterType(mimeType);
    this.frame.show(this.root.element);
    this.editor.setReadOnly(false);
  }

  all(selector: string): HTMLElement[] {
    return [...this.editor.element.querySelectorAll<HTMLElement>(selector)];
  }

  textsOf(selector: string): string[] {
    return this.all(selector).map(({ textContent }) => textContent);
  }

  /** What the page shows, without the elements under the lines. */
  shownText(): string {
    const textOf = (block: Element) =>
      [...block.childNodes]
        .filter(node => !(node instanceof Element && node.matches('.gravik-line-decorations')))
        .map(node => node.textContent)
        .join('');
    return this.all('.text-editor-contents > .inner-container > *').map(textOf).join('\n');
  }

  /** The text with "|" at the caret, and "^" at the anchor of a selection. */
  state(): string {
    const selection = this.editor.selection();
    const offsetOf = (line: number, column: number) => {
      const before = caret(line, column);
      before.startLine = before.startColumn = 0;
      return this.editor.copyRange(before).length;
    };
    const characters = this.editor.text().split('').concat('');
    const mark = (sign: string, offset: number) => {
      characters[offset] = sign + characters[offset];
    };
    mark('|', offsetOf(selection.endLine, selection.endColumn));
    if (!selection.isEmpty()) mark('^', offsetOf(selection.startLine, selection.startColumn));
    return characters.join('');
  }

  /** The reverse of `state`. */
  setState(state: string): void {
    const placeOf = (sign: string, other: string) => {
      const lines = state.replace(other, '').split(sign)[0].split('\n');
      return caret(lines.length - 1, lines.at(-1)!.length);
    };
    const selection: TextRange = placeOf('|', '^');
    if (state.includes('^'))
      ({ startLine: selection.startLine, startColumn: selection.startColumn } = placeOf('^', '|'));
    this.frame.setContent(state.replace(/[|^]/g, ''));
    this.editor.markClean();
    this.editor.setSelection(selection);
  }

  /** Through the clipboard, by the keys for copying and pasting. */
  async paste(text: string): Promise<void> {
    const field = document.body.appendChild(document.createElement('textarea'));
    field.value = text;
    field.focus();
    field.select();
    await userEvent.copy();
    field.remove();
    this.editor.focus();
    await userEvent.paste();
  }
}

export const undoKey = '{Control>}z{/Control}';

/** In one piece, as a keyboard on the screen or an input method gives it. */
export async function insertText(text: string): Promise<void> {
  await cdp().send('Input.insertText', { text });
}

/** What an input method shows while the user has not yet decided. */
export async function compose(text: string): Promise<void> {
  await cdp().send('Input.imeSetComposition', {
    text,
    selectionStart: text.length,
    selectionEnd: text.length,
  });
}
