/*
 * Tests the controls that SettingsTab offers to its pages, and the two validators. TestTab holds a
 * select, a validated text field, and a number field in a fieldset that a checkbox turns on. The
 * first test is one long run in which each step relies on the focus and the values left by the
 * step before.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { settings } from '../../foundation/settings/settings.ts';
import { SettingsTab } from './settings-tab.ts';
import { integerValidator, regexValidator } from './validators.ts';

/**
 * The initial value matches neither choice, and the choices mix a number with a string.
 */
const indent = settings.createSetting<string | number>('settings-tab-indent', 'other');
const pattern = settings.createSetting('settings-tab-pattern', 'a');
const count = settings.createSetting('settings-tab-count', 3);
const isOn = settings.createSetting('settings-tab-switch', false);

class TestTab extends SettingsTab {
  constructor() {
    super('Test');
    const group = SettingsTab.createSettingFieldset(isOn);
    // With true, the field stores a number: "12" typed below becomes 12.
    group.append(this._createInputSetting('Count', count, true));
    const checkbox = SettingsTab.createSettingCheckbox('Switch', isOn);
    checkbox.append(group);
    this._appendSection('Section').append(
      this._createSelectSetting(
        'Indent',
        [
          ['Two', 2],
          ['Tab', '\t'],
        ],
        indent,
      ),
      this._createInputSetting('Pattern', pattern, false, 5, '100px', regexValidator),
      checkbox,
    );
  }
}

test('controls write their settings as they are left, and keep the type of the value', async () => {
  const tab = new TestTab();
  tab.markAsRoot();
  tab.show(document.body);

  const select = page.getByLabelText('Indent');
  // The browser displays the first choice when none matches, but merely showing it must not store
  // it.
  await expect.element(select).toHaveDisplayValue('Two');
  expect(indent.get()).toBe('other');
  await select.selectOptions('Tab');
  expect(indent.get()).toBe('\t');
  // A select in the page deals in strings, so this checks that the number 2 comes back and not
  // "2".
  await select.selectOptions('Two');
  expect(indent.get()).toBe(2);

  const message = document.querySelector('.field-error-message')!;
  // The message follows the typing, while the setting still holds "a". Leaving the field then
  // stores even the invalid pattern.
  await userEvent.fill(page.getByLabelText('Pattern'), 'a(');
  expect([message.textContent, pattern.get()]).toEqual(['Invalid pattern', 'a']);
  await userEvent.tab();
  expect(pattern.get()).toBe('a(');
  await userEvent.fill(page.getByLabelText('Pattern'), 'a|b');
  expect(message.textContent).toBe('');
  await userEvent.tab();
  // By another window.
  localStorage.setItem('settings-tab-pattern', '"theirs"');
  // Enters the field and leaves it unchanged. That must not write, or the "a|b" it still shows
  // would replace the other window's value.
  await userEvent.tab({ shift: true });
  await userEvent.tab();
  expect(localStorage.getItem('settings-tab-pattern')).toBe('"theirs"');

  const field = page.getByLabelText('Count');
  await expect.element(field).toBeDisabled();
  await userEvent.click(page.getByLabelText('Switch'));
  await userEvent.fill(field, '12');
  await userEvent.tab();
  expect(count.get()).toBe(12);
  // The fieldset must follow the setting itself, not just clicks on its checkbox.
  isOn.set(false);
  await expect.element(field).toBeDisabled();
  tab.detach();
});

test('validators', () => {
  // Used directly in map, the validator is also passed an index and the array, and must ignore
  // them. An empty pattern is valid.
  expect(['a(', '', 'a|b'].map(regexValidator)).toEqual(['Invalid pattern', undefined, undefined]);
  const outOfRange = 'Value is out of range [1, 100]';
  // Both bounds belong to the range, and an empty text counts as out of range, not as a wrong
  // format.
  for (const [text, message] of [
    ['1', undefined],
    ['100', undefined],
    ['0', outOfRange],
    ['101', outOfRange],
    ['', outOfRange],
    ['abc', 'Invalid number format'],
  ] as const)
    expect([text, integerValidator(1, 100, text)]).toEqual([text, message]);
});
