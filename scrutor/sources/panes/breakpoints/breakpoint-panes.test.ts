/*
 * Tests three sidebar panes of breakpoints: on source lines, on requests and on events. Each test
 * fills the settings or the breakpoint manager, shows a pane, works it through clicks, keys and
 * menus, and then compares the visible rows with the commands sent to the test backend and with
 * what was stored. The backend is made anew before each test, so the commands compared come from
 * that test alone.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { startDebugger } from '../../../debugger/testing.ts';
import { settings } from '../../../foundation/settings/settings.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import type { TestBackend } from '../../../network/testing.ts';
import { installFocusTracking } from '../../../ui/input/focus.ts';
import { openMenu } from '../../../ui/menu/testing.ts';
import { addFile } from '../../../workspace/testing.ts';
import { checkboxOf, elementWith, showPane, takeCommands, textsOf } from '../testing.ts';
import { eventNameForUI } from './event-categories.ts';
import { EventListenerBreakpointsSidebarPane } from './event-listener-breakpoints-sidebar-pane.ts';
import { JavaScriptBreakpointsSidebarPane } from './javascript-breakpoints-sidebar-pane.ts';
import { XHRBreakpointsSidebarPane } from './xhr-breakpoints-sidebar-pane.ts';

installFocusTracking();

let backend: TestBackend;

beforeEach(() => {
  backend = startDebugger();
});

/**
 * Takes in the info text beside the rows, so an empty pane reads as one entry, 'No Breakpoints'.
 */
const shown = () => textsOf('.sidebar-pane :is(li, .info)');
const marked = () => textsOf('.breakpoint-hit');

describe('on lines', () => {
  // Sets one breakpoint before the pane exists and two after, so that both ways into the list are
  // used. Lines count from 0 here and from 1 in the pane: 11 is shown as b.js:12. The file has
  // three lines, so that row has no text.
  function listThree() {
    const manager = Velsor.breakpointManager;
    const file = addFile('http://h/b.js', 'zero\none\ntwo');
    const first = manager.setBreakpoint(file, 11, '', true);
    const showLine = vi.fn();
    const pane = showPane(new JavaScriptBreakpointsSidebarPane(manager, showLine));
    const second = manager.setBreakpoint(file, 2, '', false);
    manager.setBreakpoint(addFile('http://h/a.js', 'x'.repeat(2000)), 0, '', false);
    return { pane, file, showLine, first, second };
  }

  test('they are listed by address and line with their text, those from before the pane too', () => {
    const { file, showLine, second } = listThree();
    // The order is by address and then by line as a number; as text, b.js:12 would come before
    // b.js:3. The 2000 characters of a.js are cut to 999 and an ellipsis, 1000 in all.
    expect(shown()).toEqual([`a.js:1${'x'.repeat(999)}…`, 'b.js:3two', 'b.js:12']);
    // A click on the checkbox enables the breakpoint without showing its line; a click on the row
    // shows the line, as 2 counted from 0.
    checkboxOf('b.js:3').click();
    expect([second.enabled(), showLine.mock.calls]).toEqual([true, []]);
    elementWith('b.js:3').click();
    expect(showLine).toHaveBeenCalledWith(file, 2);

    file.addRevision('0\n1\nnew');
    // The text is checked after a change to the breakpoint itself, so this does not tell whether a
    // new revision alone would redraw the row.
    second.setEnabled(false);
    expect(shown()[1]).toBe('b.js:3new');
  });

  test('the menu follows how many are listed and checked', () => {
    listThree();
    // Opens a new menu on each call, because the labels reflect the state at the time of opening.
    const menu = () => openMenu(elementWith('b.js:3'));
    // One of the three is checked at this point, and Disable All is already in parentheses; once
    // all three are checked, Enable All is instead.
    expect(menu().labels.slice(-2)).toEqual(['Enable All Breakpoints', '(Disable All Breakpoints)']);
    menu().choose('Enable All Breakpoints');
    expect(menu().labels.slice(-2)).toEqual(['(Enable All Breakpoints)', 'Disable All Breakpoints']);
    for (const text of ['a.js', 'b.js:12']) openMenu(elementWith(text)).choose('Remove Breakpoint');
    // With a single breakpoint left, both items for all of them are gone.
    expect(menu().labels).toEqual(['Remove Breakpoint', '-', 'Deactivate Breakpoints']);
    menu().choose('Deactivate Breakpoints');
    menu().choose('Remove Breakpoint');
    // The empty pane still has a menu, opened on its info text. It offers Activate because
    // Deactivate was chosen before the last row went.
    expect(openMenu(elementWith('No Breakpoints', '.info')).labels).toEqual(['Activate Breakpoints']);
  });

  test('a pause that is reported anew moves the mark', () => {
    const { pane, first, second } = listThree();
    pane.highlightBreakpoint(first);
    // No clearing in between: the second call alone must take the mark off the first row.
    pane.highlightBreakpoint(second);
    expect(marked()).toEqual(['b.js:3two']);
    pane.clearBreakpointHighlight();
    expect(marked()).toEqual([]);
  });
});

describe('on requests', () => {
  const contains = (text: string) => `URL contains "${text}"`;

  // The settings are written before the pane is made, so that it starts from them. The cast lets
  // malformed entries through, which some tests store on purpose.
  function restore(...stored: unknown[]): XHRBreakpointsSidebarPane {
    settings.xhrBreakpoints.set(stored as []);
    return showPane(new XHRBreakpointsSidebarPane());
  }

  async function add(keys: string): Promise<void> {
    await userEvent.click(document.querySelector('.pane-title-button.add')!);
    await userEvent.keyboard(keys);
  }

  test('new ones are sent, stored by age and listed in descending order', async () => {
    restore();
    await add('given up{Escape}');
    expect(shown()).toEqual(['No Breakpoints']);
    // Six texts, but c comes twice, and the repeat is neither listed, sent nor stored again. The
    // list is sorted, whereas commands and settings keep the order of entry.
    for (const text of ['a', 'c', 'b', '', '0', 'c']) await add(`${text}{Enter}`);
    expect(shown()).toEqual([...['c', 'b', 'a'].map(contains), 'Any XHR', contains('0')]);
    const texts = ['a', 'c', 'b', '', '0'];
    expect(takeCommands(backend)).toEqual(texts.map(text => `setXHRBreakpoint ${text}`));
    expect(settings.xhrBreakpoints.get()).toEqual(texts.map(url => ({ url, enabled: true })));
  });

  test('the backend hears only of those that are checked', async () => {
    // Of these five only two survive: the number and null are dropped, and of the two entries for
    // api the first counts, which is unchecked. That leaves 'on' as the only one to send.
    restore(
      { url: 'api' },
      { url: 5 },
      null,
      { url: 'api', enabled: true },
      { url: 'on', enabled: true },
    ).expand();
    expect(takeCommands(backend)).toEqual(['setXHRBreakpoint on']);
    const edit = async (text: string, keys: string) => {
      await userEvent.dblClick(elementWith(contains(text), 'li > span'));
      // Selects the old text first, so that what is typed replaces it.
      await userEvent.keyboard(`{ControlOrMeta>}a{/ControlOrMeta}${text}${keys}`);
    };
    // Renaming an unchecked breakpoint sends nothing; it first reaches the backend as api2, when
    // it is checked below. Escape in the next edit leaves 'on' as it was.
    await edit('api', '2{Enter}');
    await edit('on', 'ce{Escape}');
    await edit('on', 'e{Enter}');
    checkboxOf(contains('api2')).click();
    checkboxOf(contains('one')).click();
    expect(settings.xhrBreakpoints.get()).toEqual([
      { url: 'api2', enabled: true },
      { url: 'one', enabled: false },
    ]);
    openMenu(elementWith(contains('one'))).choose('Remove All Breakpoints');
    // The first two commands come from renaming 'on' to 'one', the next two from the clicks on
    // api2 and 'one', and the last from Remove All. 'one' was unchecked by then, so it is not
    // removed a second time.
    expect(takeCommands(backend)).toEqual([
      'removeXHRBreakpoint on',
      'setXHRBreakpoint one',
      'setXHRBreakpoint api2',
      'removeXHRBreakpoint one',
      'removeXHRBreakpoint api2',
    ]);
    expect([shown(), settings.xhrBreakpoints.get()]).toEqual([['No Breakpoints'], []]);
  });

  test('a hit opens the pane and marks one row', () => {
    const pane = restore({ url: 'a' }, { url: '' });
    // A URL that is not listed must leave the pane closed.
    pane.highlightBreakpoint('unknown');
    expect(pane.isShowing()).toBe(false);
    pane.highlightBreakpoint('a');
    pane.highlightBreakpoint('');
    expect(marked()).toEqual(['Any XHR']);
  });
});

describe('on events', () => {
  function restore(...stored: unknown[]): EventListenerBreakpointsSidebarPane {
    settings.eventListenerBreakpoints.set(stored as []);
    return showPane(new EventListenerBreakpointsSidebarPane());
  }

  test('a category checks all its events, and a mixed one clears them', () => {
    // Only timerFired takes effect: null is no record, and drag belongs to no category. The drag
    // entry is also gone from the settings once a click has rewritten them.
    const pane = restore(null, { eventName: 'listener:drag' }, { eventName: 'instrumentation:timerFired' });
    pane.expand();
    expect(pane.categoriesTreeOutline.children.flatMap(category => category.children)).toHaveLength(59);
    // One of the three timer events is checked, so the category is mixed, and the click on it
    // removes just that one. Device starts unchecked, so its click sets both of its events.
    expect(checkboxOf('Timer').indeterminate).toBe(true);
    checkboxOf('Timer').click();
    checkboxOf('Device').click();
    pane.highlightBreakpoint('listener:devicemotion');
    checkboxOf('deviceorientation').click();
    expect(takeCommands(backend)).toEqual([
      'setInstrumentationBreakpoint timerFired',
      'removeInstrumentationBreakpoint timerFired',
      'setEventListenerBreakpoint deviceorientation',
      'setEventListenerBreakpoint devicemotion',
      'removeEventListenerBreakpoint deviceorientation',
    ]);
    expect(settings.eventListenerBreakpoints.get()).toEqual([{ eventName: 'listener:devicemotion' }]);
  });

  test('what the backend refuses is said once for a click, and not at all for stored ones', () => {
    Velsor.showErrorMessage = vi.fn();
    restore({ eventName: 'listener:click' }).expand();
    const refuseAll = () => {
      // Loops over a copy, so that commands added while answering cannot prolong the loop.
      for (const { method } of [...backend.commands]) backend.answer(method, 'No page');
    };
    refuseAll();
    expect(Velsor.showErrorMessage).not.toHaveBeenCalled();
    // Device has two events, so two commands are refused, yet a single message is expected.
    checkboxOf('Device').click();
    refuseAll();
    expect(Velsor.showErrorMessage).toHaveBeenCalledExactlyOnceWith(
      'The breakpoint could not be changed: No page',
    );
  });

  test('a hit opens the pane and its category, and marks one row', () => {
    const pane = restore();
    pane.highlightBreakpoint('listener:click');
    pane.highlightBreakpoint('instrumentation:setTimer');
    expect(marked()).toEqual(['Set Timer']);
  });

  // Without a known title the bare name is shown, and a name without a colon stays whole. For a
  // WebGL error the last hexadecimal number is picked, so 0X050a wins over 0x01; a text without
  // one is shown in full, and a value that is no string, such as 7, is ignored.
  test.each([
    ['listener:click', undefined, 'click'],
    ['instrumentation:other', undefined, 'other'],
    ['plain', undefined, 'plain'],
    ['instrumentation:webglErrorFired', 7, 'WebGL Error Fired'],
    ['instrumentation:webglErrorFired', 'ERROR 0x01 (0X050a)', 'WebGL Error Fired (0X050a)'],
    ['instrumentation:webglErrorFired', 'INVALID_ENUM', 'WebGL Error Fired (INVALID_ENUM)'],
  ])('%s with the error %s reads "%s"', (eventName, webglErrorName, text) => {
    expect(eventNameForUI(eventName, { webglErrorName })).toBe(text);
  });
});
