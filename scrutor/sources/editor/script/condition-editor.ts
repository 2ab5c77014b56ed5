import { createChild, createElementWithClass } from '../../../foundation/page/elements.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import type { TextEditor } from '../../../source-view/editor/text-editor.ts';
import { EditingConfig, startEditing } from '../../../ui/input/editing.ts';
import { afterPress } from '../../../ui/input/user-input.ts';

/** Asks for a breakpoint's condition in a box under its line. Esc ends that without a call. */
export function editCondition(
  editor: TextEditor,
  lineNumber: number,
  condition: string,
  commit: (condition: string) => void,
): void {
  const box = createElementWithClass('div', 'source-frame-breakpoint-condition');
  const label = createChild(box, 'label', 'source-frame-breakpoint-message');
  label.textContent = UIString(
    'The breakpoint on line %d will stop only if this expression is true:',
    lineNumber + 1,
  );
  const field = createChild(box, 'input', 'monospace');
  field.type = 'text';
  field.autocomplete = 'off';
  field.id = label.htmlFor = 'source-frame-breakpoint-condition';
  editor.addDecoration(lineNumber, box);

  const close = () => {
    // A pressed button would give the focus back to the field itself, and the next keys would go into the text around it.
    field.replaceWith(field.cloneNode());
    // The lines must not move from under the press that leaves the field.
    afterPress(() => editor.removeDecoration(lineNumber, box));
  };
  const closeAndCommit = (_field: HTMLElement, text: string) => {
    close();
    commit(text);
  };
  startEditing(field, new EditingConfig(closeAndCommit, close));
  field.value = condition;
  field.select();
}
