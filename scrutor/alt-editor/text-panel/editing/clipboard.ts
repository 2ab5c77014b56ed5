/*
 * Answers the container's copy and cut events with text from the model, and has a cut remove the
 * selection in one edit of the panel.
 */
import { consume } from '../../../foundation/page/events.ts';
import type { TextRange } from '../../../foundation/text/text-range.ts';
import type { TextEditorModel } from '../../model/text-editor-model.ts';
import { isInDecorations } from '../page-text.ts';
import type { CommandPanel } from './key-commands.ts';

/** Has the model's own text copied and cut: the browser would turn no-break spaces into blanks. */
export function handleClipboard(
  panel: CommandPanel,
  container: HTMLElement,
  textModel: TextEditorModel,
): void {
  // Answers the selection it has handed over. If that is missing or empty, or the event comes from
  // under a line, the event is left alone.
  const copy = (event: ClipboardEvent): TextRange | undefined => {
    const selection = isInDecorations(event.target) ? null : panel.selection();
    if (!selection || selection.isEmpty()) return undefined;
    event.clipboardData?.setData('text/plain', textToHandOver(textModel, selection));
    consume(event, true);
    return selection;
  };
  container.addEventListener('copy', copy);
  container.addEventListener('cut', event => {
    const selection = panel.readOnly() ? undefined : copy(event);
    if (selection) panel.editAtOnce(() => textModel.editRange(selection.normalize(), '', selection));
  });
}

/**
 * A selection made backwards is put in order first. Where the model breaks lines with \r\n, a\r\nb
 * is handed over as a\nb.
 */
export function textToHandOver(textModel: TextEditorModel, range: TextRange): string {
  return textModel.copyRange(range.normalize()).replaceAll(textModel.lineBreak, '\n');
}
