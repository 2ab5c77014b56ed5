/*
 * Makes a model that holds the given text, for the tests.
 */
import { TextEditorModel } from './text-editor-model.ts';

export function modelOf(text: string): TextEditorModel {
  const model = new TextEditorModel();
  model.setText(text);
  return model;
}
