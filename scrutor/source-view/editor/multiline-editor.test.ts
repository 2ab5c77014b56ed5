/*
 * Runs the multiline editor in a real browser through the same entry that cells use: a config,
 * `startEditing`, keys, and at last the commit callback. The editor is installed on the shared
 * `Velsor` object, so it is taken off again after the test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { createChild } from '../../foundation/page/elements.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { EditingConfig, startEditing } from '../../ui/input/editing.ts';
import { installMultilineEditor } from './multiline-editor.ts';

afterEach(() => {
  delete Velsor.createMultilineEditor;
  document.body.replaceChildren();
});

test('markup is edited where it stands, with colours and indentation', async () => {
  installMultilineEditor();
  const cell = createChild(document.body, 'div');
  const commit = vi.fn();
  const config = new EditingConfig(commit, () => {});
  config.setMultilineOptions('<b>\n  x</b>', 'text/html', 'theme', true, true);
  const session = startEditing(cell, config)!;
  // Colours arrive after the language has been loaded, hence the polling.
  await expect.poll(() => cell.querySelector('.cm-xml-tag')?.textContent).toBe('<b');
  session.setWidth(300);
  expect(cell.querySelector<HTMLElement>('.theme')!.offsetHeight).toBeGreaterThan(30);

  // Enter repeats the two blanks in front of `x`, so the new line becomes `  y?`.
  await userEvent.keyboard('{Control>}{End}{/Control}{Enter}y?');
  expect(commit).not.toHaveBeenCalled();
  await userEvent.keyboard('{Control>}{Enter}{/Control}');
  expect(commit).toHaveBeenCalledExactlyOnceWith(cell, '<b>\n  x</b>\n  y?', '<b>\n  x</b>', undefined, '');
});
