import { Velsor } from '../../foundation/velsor.ts';
import { lineNumberOfRow } from '../chunks/text-editor-chunk.ts';
import type { TextEditorModel } from '../model/text-editor-model.ts';
import { blockText, linesBetween } from './page-text.ts';

declare module '../../foundation/velsor.ts' {
  interface VelsorNamespace {
    /** Has the editor hold its rows against its model after every change, and say when it had to search for an edit. */
    debugDefaultTextEditor?: boolean;
  }
}

/** Only writes to the console. */
export function assertDOMMatchesTextModel(container: Element, textModel: TextEditorModel): void {
  if (!Velsor.debugDefaultTextEditor) return;
  const lines = textModel.text().split(textModel.lineBreak);
  console.assert(linesBetween(container).join('\n') === lines.join('\n'), 'DOM does not match model.');
  for (const block of container.childNodes) {
    const lineNumber = lineNumberOfRow(block);
    if (lineNumber === undefined) {
      console.warn('No line number on line row');
      continue;
    }
    const shown = blockText(block).split('\n');
    if (shown.every((line, index) => line === lines[lineNumber + index])) continue;
    console.warn(`${shown.length > 1 ? 'Chunk' : 'Line'} is not matching: %d %O`, lineNumber, block);
  }
}
