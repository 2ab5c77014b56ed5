/*
 * Exercises the filter bar and its four kinds of filter through their real elements, with clicks
 * and hand-made events in place of a user. Checks read the public methods, the class names and the
 * number of change events, so they cover both what a filter reports and what it paints.
 */
import { expect, test } from 'vitest';
import { Setting } from '../../../foundation/settings/settings.ts';
import { VelsorObject } from '../../../foundation/velsor-object.ts';
import { NamedBitSetFilterUI } from './bit-set-filter.ts';
import { CheckboxFilterUI } from './checkbox-filter.ts';
import { ComboBoxFilterUI } from './combo-box-filter.ts';
import { FilterBar, type FilterUI } from './filter-bar.ts';
import { TextFilterUI } from './text-filter.ts';

const setting = <T>(value: T) => new Setting('test', value, new VelsorObject(), undefined);

/**
 * Returns an object rather than a number, so that the caller sees the count go on rising.
 */
function countChanges(filter: FilterUI): { count: number } {
  const changes = { count: 0 };
  filter.addEventListener('FilterChanged', () => changes.count++);
  return changes;
}

// The text 'a' makes the hidden bar read active. Opening it gives shown, whatever the filters
// hold; closing it brings active back, and emptying the text gives inactive.
test('the button tells whether the filters are shown, and else whether one is at work', () => {
  const bar = new FilterBar();
  const filter = new TextFilterUI();
  const toggles: boolean[] = [];
  bar.addEventListener('FiltersToggled', event => toggles.push(event.data));
  bar.addFilter(filter);
  const { element } = bar.filterButton();
  const seen = [element.className];
  filter.setValue('a');
  seen.push(element.className);
  element.click();
  seen.push(element.className);
  element.click();
  seen.push(element.className);
  filter.setValue('');
  seen.push(element.className);
  // Keeps the part of each class name after 'toggled-', which is the button's state.
  expect(seen.map(name => name.split('toggled-')[1])).toEqual([
    'inactive',
    'active',
    'shown',
    'active',
    'inactive',
  ]);
  expect(toggles).toEqual([true, false]);
});

test('text is matched literally unless the box for regular expressions is ticked', () => {
  const filter = new TextFilterUI(true);
  const changes = countChanges(filter);
  // A check box fires `change` on a click only while it is in the document.
  document.body.append(filter.element);
  const [input, box] = filter.element.querySelectorAll('input');
  // Assigning `value` from a script fires no event, so the `input` event is sent by hand.
  const type = (text: string) => {
    input.value = text;
    input.dispatchEvent(new Event('input'));
  };
  type('a.b');
  expect(['xA.Bx', 'aXb'].map(text => filter.regex()!.test(text))).toEqual([true, false]);
  // The text stays a.b, but its dot now stands for any character, so 'aXb' matches too.
  box.click();
  expect(['xA.Bx', 'aXb'].map(text => filter.regex()!.test(text))).toEqual([true, true]);
  // An unclosed group does not compile: there is no expression, yet the filter still counts as
  // active.
  type('(');
  expect(filter.regex()).toBeUndefined();
  expect(filter.isActive()).toBe(true);
  expect(input.classList.contains('filter-text-invalid')).toBe(true);
  type('');
  expect(filter.isActive()).toBe(false);
  expect(input.classList.contains('filter-text-invalid')).toBe(false);
  // Three texts typed and one click on the box.
  expect(changes.count).toBe(4);
  filter.element.remove();
});

// Runs the same clicks without and with a setting, since a bound filter takes the detour through
// the setting's change event and has to end up with the same selection.
test('chips are selected alone, together with the modifier, and All without others', () => {
  for (const isBound of [false, true]) {
    const filter = new NamedBitSetFilterUI();
    filter.addBit('x', 'X');
    filter.addBit('y', 'Y');
    // Neither entry selects a chip: `all` is false and z has none, so the bound filter also starts
    // at All.
    const stored = setting<Record<string, boolean>>({ all: false, z: true });
    if (isBound) filter.bindSetting(stored);
    const selected = () => [...filter.element.querySelectorAll('li.selected')].map(chip => chip.textContent);
    const click = (label: string, ctrlKey = false) => {
      const chip = [...filter.element.querySelectorAll('li')].find(
        ({ textContent }) => textContent === label,
      );
      chip!.dispatchEvent(new MouseEvent('click', { ctrlKey, bubbles: true }));
    };
    expect(selected()).toEqual(['All']);
    // The rows build on each other: each click starts from the selection the row before it left.
    // The fifth removes Y, the last one selected, and so falls back to All.
    for (const [label, withModifier, expected] of [
      ['X', false, 'X'],
      ['X', false, 'X'],
      ['Y', true, 'X,Y'],
      ['X', true, 'Y'],
      ['Y', true, 'All'],
      ['X', true, 'X'],
      ['All', true, 'All'],
    ] as const) {
      click(label, withModifier);
      expect(selected().join(), `${label} ${withModifier}`).toBe(expected);
    }
    click('Y');
    expect([filter.isActive(), filter.accept('x'), filter.accept('y')]).toEqual([true, false, true]);
    if (!isBound) continue;
    // Writing replaces the whole record, so the initial `all` and `z` entries are gone.
    expect(stored.get()).toEqual({ y: true });
    // A change from outside reaches the chips as well, and an empty record means All.
    stored.set({});
    expect(selected()).toEqual(['All']);
    expect(filter.accept('x')).toBe(true);
  }
});

test('a list of presets is at work on all but the first', () => {
  // The filter goes by position: the first preset is inactive because of its index, not because
  // its value is 0.
  const filter = new ComboBoxFilterUI([
    { value: 0, label: 'All', title: 'Everything' },
    { value: 15, label: '15 ms', title: 'Slow ones' },
  ]);
  const changes = countChanges(filter);
  const select = filter.element.querySelector('select')!;
  expect([filter.isActive(), filter.value(), select.parentElement!.title]).toEqual([false, 0, 'Everything']);
  // Selecting by script fires no `change` event, so one is sent by hand.
  select.selectedIndex = 1;
  select.dispatchEvent(new Event('change'));
  expect([filter.isActive(), filter.value(), select.parentElement!.title]).toEqual([true, 15, 'Slow ones']);
  expect(changes.count).toBe(1);
});

test('a box begins inactive, or follows its setting', () => {
  for (const activeWhenChecked of [true, false]) {
    const filter = new CheckboxFilterUI('data', 'Data', activeWhenChecked);
    expect([filter.checked(), filter.isActive()]).toEqual([!activeWhenChecked, false]);
    // The listener sits on the outer element, so the click has to bubble up from the title.
    filter.element.querySelector('span')!.click();
    expect([filter.checked(), filter.isActive()]).toEqual([activeWhenChecked, true]);
  }
  const stored = setting(true);
  const filter = new CheckboxFilterUI('data', 'Data', true, stored);
  const changes = countChanges(filter);
  filter.element.click();
  // One click gives one event, although it passes through the setting. The event sent during
  // construction is not counted, as the counter was attached later.
  expect([stored.get(), filter.checked(), changes.count]).toEqual([false, false, 1]);
  stored.set(true);
  expect(filter.element.querySelector('.checkbox-filter-checkbox-checked')).not.toBeNull();
});
