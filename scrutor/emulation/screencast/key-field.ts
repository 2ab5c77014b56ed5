import { createChild } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { markBeingEdited } from '../../ui/input/editing.ts';

/**
 * Has the focus while the user's keys go to the mirrored page. Only in a text field does a browser compose an accented
 * letter, or what an input method proposes. Such a text is reported when it is complete; the field itself stays empty.
 */
export function createKeyField(parent: Element, onComposed: (text: string) => void): HTMLInputElement {
  const field = createChild(parent, 'input', 'screencast-key-field');
  field.type = 'text';
  field.ariaLabel = UIString('Keys for the page');
  field.autocomplete = 'off';
  field.spellcheck = false;
  // A touch is to scroll the page, and not to cover it with a keyboard.
  field.inputMode = 'none';
  // Keys that mean something in a text are the page's, and no shortcuts of the window.
  markBeingEdited(field, true);
  // A paste, say: the page gets the key for it.
  field.addEventListener('beforeinput', event => {
    if (!/^insert(Text|CompositionText|FromComposition)$/.test(event.inputType)) event.preventDefault();
  });
  // Firefox may bring the text only after the end of the composition.
  for (const type of ['input', 'compositionend'] as const) {
    field.addEventListener(type, event => {
      if (event instanceof InputEvent && event.isComposing) return;
      const { value } = field;
      field.value = '';
      if (value) onComposed(value);
    });
  }
  return field;
}
