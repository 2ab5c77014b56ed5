/*
 * Plays user journeys through the styles pane in a browser, with keys, clicks and hand-made
 * events, against a backend that answers only when a test tells it to. That lets a test put a key,
 * a change by the page or a timeout between a request and its reply. Each test builds its own
 * fixture in the shared variable `panes`, which the helpers read when they are called and the
 * clean-up disposes of. The outcome is mostly read as text: the declarations of a rule, the texts
 * that were sent, and the open field, which stands in square brackets. Where the clock is faked,
 * time passes by explicit steps, so unanswered requests run into their limit without real waiting.
 */
import { afterEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { addStyleSheet, matchPayloads, rulePayload } from '../../css/testing.ts';
import { longestWait } from '../../foundation/edit-queue.ts';
import { createChild } from '../../foundation/page/elements.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { ScrutorView } from '../../shell/scrutor-view.ts';
import { PaneFixture } from '../testing.ts';

const setText = 'CSS.setPropertyText';
const name = '.gravik-css-property';
const value = '.value';
/**
 * In the key syntax of user-event, ">" holds Shift down until "{/Shift}" releases it, so the Tab
 * between them goes backwards.
 */
const shiftTab = '{Shift>}{Tab}{/Shift}';

/**
 * Has to be set before a test does anything else, since the helpers below and the clean-up use it
 * unchecked.
 */
let panes: PaneFixture;

afterEach(() => {
  // Some tests fake setTimeout and clearTimeout. Undone here, this also happens after a failed
  // test; otherwise the next one would run on a clock that nobody advances.
  vi.useRealTimers();
  panes.dispose();
});

/** The backend answers after each group of keys. */
async function type(...groups: string[]): Promise<void> {
  // Keys within one string all arrive before any reply. So '2{Enter}' leaves no reply between the
  // typing and the commit, while '2', '{Enter}' puts one there.
  for (const keys of groups) {
    await userEvent.keyboard(keys);
    panes.answerAll();
  }
}

/**
 * Counts the texts that are still unanswered. A test that tries two endings in a loop relies on
 * this: it expects 1 again in its second round.
 */
const waiting = () => panes.backend.sent(setText).length;
/**
 * A preview leaves some time after the key, hence the polling. Tests with a faked clock advance it
 * by 100 ms instead.
 */
const untilPreviewed = () => expect.poll(waiting).toBe(1);
const suggestions = () => [...document.querySelectorAll<HTMLElement>('.suggest-box-content-item')];
/** Beside the text of the row. */
const clickBeside = (row: string) => userEvent.click(panes.row(row), { position: { x: 250, y: 8 } });

describe('journeys with the keyboard', () => {
  // The pane shows them in this order. Tab from the blank row behind left therefore reaches the
  // selector "div p", and Shift+Tab from that selector reaches the blank row of the first rule.
  const rules = ['p { top: 0; left: 1px; }', 'div p { width: 0; }'];
  const unchanged = 'top: 0; left: 1px;';

  // The columns are the declaration to click, its field, the groups of keys, what the first rule
  // holds afterwards, and the open field, undefined for none. '[]: ;' is the open name of a blank
  // row, '[div p]' an open selector. A text with "?" is refused: after '{ArrowUp}', '?{Tab}' the
  // preview is taken back and no field opens. A semicolon ends a value unless a string or url( is
  // still open, so '?"a;' stays in its field.
  test.each<[string, string, string[], string, string | undefined]>([
    ['top', name, [':'], unchanged, 'top: [0];'],
    ['top', name, ['zz{Tab}'], 'zz: 0; left: 1px;', 'zz: [0];'],
    ['top', name, ['{Delete}{Enter}'], 'left: 1px;', 'left: [1px];'],
    ['left', name, ['{Delete}{Enter}'], 'top: 0;', '[]: ;'],
    ['left', name, [shiftTab], unchanged, 'top: [0];'],
    ['top', name, [`zz${shiftTab}`], 'zz: 0; left: 1px;', '[p]'],
    ['top', value, [';'], unchanged, '[left]: 1px;'],
    ['top', value, ['2{Enter}'], 'top: 2; left: 1px;', '[left]: 1px;'],
    ['top', value, ['{Delete}{Tab}'], 'left: 1px;', '[left]: 1px;'],
    ['left', value, ['{Delete}{Tab}'], 'top: 0;', '[]: ;'],
    ['top', value, [`2${shiftTab}`], 'top: 2; left: 1px;', '[top]: 2;'],
    ['top', value, ['?"a;'], unchanged, 'top: [?"a;];'],
    ['top', value, ['?url(a;'], unchanged, 'top: [?url(a;];'],
    ['top', value, ['?url(a) url("b");'], unchanged, undefined],
    ['top', value, ['2{Escape}'], unchanged, undefined],
    ['top', value, ['{ArrowUp}', '?{Tab}'], unchanged, undefined],
    ['left', value, ['{Tab}', 'zz:', '3;'], `${unchanged} zz: 3;`, '[]: ;'],
    ['left', value, ['{Tab}', '{Tab}'], unchanged, '[div p]'],
    ['left', value, ['{Tab}', 'zz:', '{Tab}'], unchanged, '[div p]'],
    ['left', value, ['{Tab}', `zz${shiftTab}`], unchanged, 'left: [1px];'],
    ['left', value, ['{Tab}', 'zz:{Backspace}'], unchanged, '[zz]: ;'],
    ['left', value, ['{Tab}', 'zz:3{ArrowUp}', shiftTab, '{Escape}'], unchanged, undefined],
    ['width', value, ['{Tab}', '{Tab}', 'zz:3;'], unchanged, '[]: ;'],
    ['width', name, [shiftTab, shiftTab, 'zz:3;'], `${unchanged} zz: 3;`, '[]: ;'],
  ])('from %s %s: %j', async (row, field, keys, declarations, next) => {
    panes = new PaneFixture(...rules);
    await userEvent.click(panes.row(row, field));
    await type(...keys);
    expect([panes.declarations(), panes.field]).toEqual([declarations, next]);
    // With all replies in, the pane is busy just as long as a field is open. Where no field
    // follows, this shows that the change has also reported its end.
    expect(panes.pane.marks.isBusy).toBe(Boolean(next));
  });

  test('whoever types faster than the backend answers loses no key', async () => {
    panes = new PaneFixture(...rules);
    await userEvent.click(panes.row('left', value));
    // No reply comes in between. 5 goes to left, zz: 6 and width: 7 become new rows, the next Tab
    // leaves the blank row for the second selector, which becomes p, and 8 lands in the name of
    // that rule's width: 0, hence '[8]: 0;'.
    await type('5{Tab}zz{Tab}6{Tab}width{Enter}7{Enter}{Tab}p{Tab}8');
    expect([panes.declarations(), panes.field]).toEqual(['top: 0; left: 5; zz: 6; width: 7;', '[8]: 0;']);
  });

  test('walking through sends nothing; a commit is one step of the undo, and rebuilds nothing', async () => {
    panes = new PaneFixture(...rules);
    const edited = vi.fn();
    panes.pane.addEventListener('style edited', edited);
    await userEvent.click(panes.row('top', name));
    await type('{Tab}{Tab}{Tab}');
    expect(panes.texts).toEqual([]);
    panes.answered.length = 0;
    // Three Tabs from the name of top lead to the value of left, so that is what becomes 2. Escape
    // then closes the blank row that Enter has opened.
    await type('2{Enter}', '{Escape}');
    // One mark for the undo, and no CSS.getMatchedStylesForNode, which would mean that the styles
    // are read again.
    expect(panes.answered.filter(method => /Undoable|Matched/.test(method))).toEqual([
      'DOM.markUndoableState',
    ]);
    expect(edited).toHaveBeenCalled();
  });
});

describe('changes', () => {
  test.each<[string, () => unknown]>([
    ['a class', () => panes.page.setAttribute('div', 'class', 'a')],
    ['an inline style', () => panes.page.setAttribute('div', 'style', 'top: 1px')],
    ['a new sheet', () => addStyleSheet(panes.backend, { styleSheetId: 'late' })],
    ['a sheet taken away', () => panes.backend.report('CSS.styleSheetRemoved', { styleSheetId: 'main' })],
    ['another medium', () => panes.backend.report('CSS.mediaQueryResultChanged')],
  ])(
    'what the page does while a preview is on its way is followed after the edit: %s',
    async (_name, change) => {
      panes = new PaneFixture('p { top: 0; }');
      await userEvent.click(panes.row('top', value));
      await userEvent.keyboard('5');
      await untilPreviewed();
      // Comes between the preview and its reply, while the field is open.
      change();
      panes.answerAll();
      // Emptied after the reply, so that a reading of the styles counts only if it follows Escape.
      panes.answered.length = 0;
      await type('{Escape}');
      await expect
        .poll(() => {
          // Answers within the poll, because the reading may be sent later, or only after the
          // reply to another request.
          panes.answerAll();
          return panes.answered;
        })
        .toContain('CSS.getMatchedStylesForNode');
    },
  );

  test('typing is tried out; Escape, and typing the old text again, bring back what was written', async () => {
    // The three blanks tell the written text from a rebuilt one. A commit of the retyped value
    // would send 'top: 0;', so an unchanged text has to end in revert, which sends the saved
    // propertyText.
    panes = new PaneFixture('p { top:   0; }');
    // Then the sheet's file gets the text, before somebody can type into it.
    const committed = vi.fn();
    Velsor.cssModel.addEventListener('StyleCommitted', committed);
    for (const ending of ['{Escape}', '{Backspace}0{Enter}']) {
      // Without this the event of the first ending would still be counted in the second round,
      // where none may have come before the ending.
      committed.mockClear();
      await userEvent.click(panes.row('top', value));
      await userEvent.keyboard('5');
      await untilPreviewed();
      panes.answerAll();
      expect([panes.declarations(), panes.field]).toEqual(['top: 5;', 'top: [5];']);
      // A preview is sent with majorChange false. So is the text that takes it back, but _restore
      // then calls _endSmallChanges, and the event is expected after all.
      expect(committed).not.toHaveBeenCalled();
      await type(ending);
      expect(panes.declarations()).toBe('top:   0;');
      expect(committed).toHaveBeenCalled();
    }
  });

  test.each([
    ['{Enter}', 'top: 0; zz: 4;', ['zz: 1;', 'zz: 4;']],
    ['{Escape}', 'top: 0;', ['zz: 1;', '']],
  ])('%s before the reply to a preview waits for its turn', async (key, declarations, texts) => {
    panes = new PaneFixture('p { top: 0; }');
    await clickBeside('top');
    await userEvent.keyboard('zz:1');
    await untilPreviewed();
    // The arrows step 1 to 4 while 'zz: 1;' is unanswered. The values 2 and 3 are never sent: the
    // queue goes straight to the ending. For Escape that is an empty text, because the row was new
    // and had none before its first preview.
    await userEvent.keyboard(`{ArrowUp}{ArrowUp}{ArrowUp}${key}`);
    // Still the first request alone. A second text sent now would be inserted beside the first, as
    // the row does not know yet that its declaration exists.
    expect(waiting()).toBe(1);
    panes.answerAll();
    expect([panes.declarations(), panes.texts]).toEqual([declarations, texts]);
  });

  test('a click during a slow commit opens its field afterwards, on the right declaration', async () => {
    panes = new PaneFixture('p { top: 0; left: 1px; width: 2px; }');
    await userEvent.click(panes.row('top', value));
    await userEvent.keyboard('{Delete}');
    // The list of keywords would lie over the next row.
    await expect.poll(() => suggestions().length).toBeGreaterThan(0);
    // Closes the list and leaves the field open and empty. The click on left is what ends the
    // edit, and the empty text removes top.
    await userEvent.keyboard('{Escape}');
    await userEvent.click(panes.row('left', value));
    // This reply moves left from the second place to the first. The 7 must follow the declaration,
    // not the place, or it would land in width.
    panes.answerAll();
    await type('7{Enter}');
    expect(panes.declarations()).toBe('left: 7; width: 2px;');
  });

  test('of two values that are clicked during a slow change the second gets what is typed', async () => {
    panes = new PaneFixture('p { top: 0; left: 1px; width: 2px; }');
    panes.row('top', 'input').click();
    // Neither click waits for the reply to the check box, and the 7 is typed before it as well.
    // Left keeps its 1px.
    for (const row of ['left', 'width']) await userEvent.click(panes.row(row, value));
    await type('7{Enter}');
    expect(panes.declarations()).toBe('/* top: 0; */ left: 1px; width: 7;');
  });

  test('a rule that is shown twice shows its edits in both places', async () => {
    panes = new PaneFixture('* { top: 0; color: red; }');
    const rule = rulePayload('* { top: 0; color: red; }');
    // Gives the payload the same ordinal as the fixture's own rule, so that both sections stand
    // for one rule in the sheet. Removing top in one has to remove it in the other, which leaves
    // two rows with color.
    Object.assign(rule.style.styleId!, { ordinal: 1 });
    panes.replies['CSS.getMatchedStylesForNode'] = { inherited: [{ matchedCSSRules: matchPayloads(rule) }] };
    panes.select('p');
    await userEvent.click(panes.row('top', value));
    await type('{Delete}{Enter}', '{Escape}');
    expect(panes.textsOf('li')).toEqual(['color: red;', 'color: red;']);
  });

  test('a late reply does not take the user out of another field', async () => {
    panes = new PaneFixture('p { top: 0; left: 0; }', 'div p { width: 0; }');
    await userEvent.click(panes.row('top', value));
    // The commit stays unanswered. Its reply would normally lead on to the name of left, but by
    // then the user is in the second selector.
    await userEvent.keyboard('1{Enter}');
    await userEvent.click(panes.all('.selector')[1]);
    await type('b');
    expect(panes.field).toBe('[b]');
  });

  test.each([
    ['types elsewhere', 'input', (place: HTMLElement) => place.focus()],
    ['presses elsewhere', 'button', (place: HTMLElement) => userEvent.click(place)],
  ] as const)('a late reply opens no field when the user %s', async (_what, tag, turnTo) => {
    panes = new PaneFixture('p { top: 0; left: 0; }');
    const place = createChild(panes.root.element, tag);
    // Functions rather than elements, because the first round changes the pane before the selector
    // is looked up. In both rounds Tab asks for a next field, and focus moves to the other place
    // before the reply.
    for (const field of [() => panes.row('top', value), () => panes.all('.selector')[0]]) {
      await userEvent.click(field());
      await userEvent.keyboard('b{Tab}');
      await turnTo(place);
      panes.answerAll();
      expect([panes.field, document.activeElement]).toEqual([undefined, place]);
    }
    // The edit itself is not given up with the field: the new selector has been written.
    expect(panes.textsOf('.selector')).toContain('b');
  });

  test('"!important" is shown and survives an edit of either field', async () => {
    panes = new PaneFixture('p { top: 0 !important; }');
    await userEvent.click(panes.row('top', name));
    await type('zz{Tab}');
    expect(panes.field).toBe('zz: [0 !important];');
    // The field opens with its text selected. ArrowLeft puts the caret in front of '0 !important',
    // so the 1 makes it 10.
    await type('{ArrowLeft}1{Enter}');
    expect(panes.declarations()).toBe('zz: 10 !important;');
  });

  test('blanks are written as typed: one behind the colon, and any kind in a string', async () => {
    panes = new PaneFixture('p { top: 0; }');
    await userEvent.click(panes.row('top', value));
    await type('{Tab}', 'content:', ' "a\u00a0b"  c;');
    // The blank typed first does not add to the one behind the colon. declarationText leaves the
    // no-break space inside the quotes alone and makes each blank outside a plain one, without
    // merging the two before c.
    expect(panes.texts.at(-1)).toBe('content: "a\u00a0b"  c;');
  });

  test('a pasted declaration fills both fields', async () => {
    panes = new PaneFixture('p { top: 0; left: 0; }');
    await clickBeside('top');
    const clipboardData = new DataTransfer();
    // Blanks surround the name and the value, and the url holds a second colon, so the name has to
    // end at the first one.
    clipboardData.setData('text/plain', ' background : url(http://a.test/b) ');
    document.activeElement!.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }));
    panes.answerAll();
    // The click beside top opened a blank row right behind it, which is why the new declaration
    // stands before left.
    expect(panes.declarations()).toBe('top: 0; background: url(http://a.test/b); left: 0;');
    expect(panes.field).toBe('[left]: 0;');
  });

  test('the check box switches off and on; after a refusal it tells the truth', () => {
    panes = new PaneFixture('.a { top: 0; }', '.b { top: 1px; }');
    const toggled = vi.fn();
    panes.pane.addEventListener('style property toggled', toggled);
    const toggle = () => {
      panes.row('top', 'input').click();
      panes.answerAll();
      return [
        panes.declarations(),
        panes.row('top', 'input').matches(':checked'),
        ...panes.textsOf('.overloaded'),
      ];
    };
    // Switched off, the declaration counts as overloaded itself and no longer overrides the one of
    // .b. Switched on again, it does, and 'top: 1px;' is the overloaded one.
    expect(toggle()).toEqual(['/* top: 0; */', false, '/* top: 0; */']);
    expect(toggle()).toEqual(['top: 0;', true, 'top: 1px;']);
    // A string as the reply stands for a refusal.
    panes.replies['CSS.toggleProperty'] = 'No style';
    expect(toggle()).toEqual(['top: 0;', true, 'top: 1px;']);
    // The refused third switch takes the path through _redraw, which dispatches no event but still
    // ends the change, so the pane is not left busy.
    expect([toggled.mock.calls.length, panes.pane.marks.isBusy]).toEqual([2, false]);
  });

  test('keys go on at the check box that they have switched, also after a refusal', async () => {
    panes = new PaneFixture('p { top: 0; left: 0; }');
    panes.row('top', 'input').focus();
    await type('{Tab}', ' ');
    expect(panes.declarations()).toBe('top: 0; /* left: 0; */');
    panes.replies['CSS.toggleProperty'] = 'No style';
    await type(' ');
    delete panes.replies['CSS.toggleProperty'];
    // The first blank switches left on again, Shift+Tab goes back to the box of top, and the
    // second blank switches that off. This works only if focus has survived the refusal before.
    await type(' ', '{Shift>}{Tab}{/Shift}', ' ');
    expect(panes.declarations()).toBe('/* top: 0; */ left: 0;');
    // As after an undo, or a change by the page.
    panes.insertRule('b p { left: 1px; }');
    // The inserted rule now stands first and the old one second. The blank that follows must still
    // reach the box of top in the old rule.
    panes.select('p');
    await type(' ');
    expect([panes.declarations(1), panes.declarations(2)]).toEqual(['left: 1px;', 'top: 0; left: 0;']);
  });
});

describe('what the page sets during an edit stays', () => {
  // The columns are what the page writes while a field of width is open, the field, the keys, and
  // the result. Width starts in the second place. Where left has moved into that place, an edit by
  // place would overwrite it; successorOf finds width in its new one. If width is gone, an empty
  // text sends nothing, while 7 adds it anew at the end.
  test.each<[string, string, string[], string]>([
    ['top: 0; left: 5px; width: 1px;', value, ['7{Enter}'], 'top: 0; left: 5px; width: 7;'],
    ['width: 2px; top: 1px;', value, ['{ArrowUp}', '{Enter}'], 'width: 2px; top: 1px;'],
    ['width: 1px; top: 1px;', name, ['zz{Tab}'], 'zz: 1px; top: 1px;'],
    ['top: 0; left: 5px; width: 1px;', value, ['{Delete}{Enter}'], 'top: 0; left: 5px;'],
    ['left: 5px;', value, ['{Delete}{Enter}'], 'left: 5px;'],
    ['left: 5px;', value, ['7{Enter}'], 'left: 5px; width: 7;'],
    ['top: 0; width: 1px; left: 5px;', value, ['{Tab}', 'zz:3;'], 'top: 0; width: 1px; left: 5px; zz: 3;'],
  ])('%s, then %s %j', async (present, field, keys, result) => {
    panes = new PaneFixture();
    panes.changeInlineStyle('top: 0; width: 1px;');
    panes.select('p');
    await userEvent.click(panes.row('width', field));
    // The row still holds the property of the old style here. It learns of the new one when the
    // next change calls _locate.
    panes.changeInlineStyle(present);
    await type(...keys, '{Escape}');
    expect(panes.declarations(0)).toBe(result);
  });

  test('Escape takes back what was tried out, where the page has it by then', async () => {
    panes = new PaneFixture();
    panes.changeInlineStyle('top: 0; width: 1px;');
    panes.select('p');
    const edit = async (keys: string, changed: string) => {
      await userEvent.click(panes.row('width', value));
      await type(`${keys}{ArrowUp}`);
      panes.changeInlineStyle(changed);
      await type('{Escape}');
      return panes.declarations(0);
    };
    // ArrowUp has tried out 2px, and the page has moved width to the front with that value. Escape
    // puts 1px back there and leaves left and top alone.
    expect(await edit('', 'width: 2px; left: 5px; top: 0;')).toBe('width: 1px; left: 5px; top: 0;');
    // A browser drops what does not parse when the page sets another property.
    expect(await edit('3~', 'left: 5px; top: 0;')).toBe('width: 1px; left: 5px; top: 0;');
    // Here 2px did parse, so its absence means that the page has removed width. The saved text
    // becomes empty, and Escape does not bring the declaration back.
    expect(await edit('', 'left: 6px;')).toBe('left: 6px;');
  });

  test.each([
    ['the page', '', () => {}],
    ["the sheet's file", 'CSS.setStyleSheetText', () => Velsor.cssModel.setStyleSheetText('main', '', true)],
    ['an undo', 'DOM.undo', () => Velsor.domAgent.undo()],
  ])('after a change by %s, edits go to the rule that was shown', async (_changer, command, send) => {
    const insertRule = (text: string) => {
      // The command stays open while the rule is inserted and is answered after that, so the
      // change arrives during a request of the front end's own.
      send();
      panes.insertRule(text);
      if (command) panes.backend.answer(command);
    };
    panes = new PaneFixture('p { top: 0; }', 'b, p { top: 0; }');
    insertRule('p { left: 0; top: 1px; }');
    // This box was drawn for the rule 'p { top: 0; }', which the insertion has moved to the second
    // place. The switch has to go there and not to the new first rule.
    panes.all('li input')[0].click();
    panes.answerAll();
    expect([1, 2, 3].map(ordinal => panes.declarations(ordinal))).toEqual([
      'left: 0; top: 1px;',
      '/* top: 0; */',
      'top: 0;',
    ]);

    await userEvent.click(panes.all('.selector').at(-1)!);
    // Inserted while the last selector is open: the rule 'b, p' moves from the third place to the
    // fourth before its new text is sent.
    insertRule('i { left: 0; }');
    await type('a{Enter}', '{Escape}');
    panes.select('p');
    expect(panes.textsOf('.selector')).toEqual(['i', 'p', 'p', 'a']);
  });
});

test('after an edit without an answer no box switches, and nothing is sent, until the styles are read anew', () => {
  panes = new PaneFixture('p { top: 0; left: 0; }');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const boxes = () => panes.all('li input').map(box => box.matches(':checked'));
  panes.row('top', 'input').click();
  // Drops the request of the first box, so that it never gets an answer.
  panes.backend.commands.length = 0;
  panes.row('left', 'input').click();
  // The first box shows the switch that is under way. The second refuses the click, and nothing is
  // queued for it.
  expect([boxes(), panes.backend.commands]).toEqual([[false, true], []]);
  vi.advanceTimersByTime(longestWait);
  panes.answerAll();
  // The page never carried out the switch, so after the limit the styles are read again and the
  // first box returns to on.
  expect([boxes(), panes.declarations()]).toEqual([[true, true], 'top: 0; left: 0;']);
  panes.row('left', 'input').click();
  panes.answerAll();
  expect(panes.declarations()).toBe('top: 0; /* left: 0; */');
});

test('what was tried out without an answer does not hold the commit back for ever', async () => {
  panes = new PaneFixture('p { top: 0; }');
  await userEvent.click(panes.row('top', value));
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  panes.row('top', value).textContent = '5';
  panes.row('top', value).dispatchEvent(new InputEvent('input', { bubbles: true }));
  vi.advanceTimersByTime(100);
  expect(waiting()).toBe(1);
  // The preview is thrown away unanswered, so the revert behind Escape has to wait until the queue
  // gives up on it.
  panes.backend.commands.length = 0;
  panes.row('top', value).dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
  vi.advanceTimersByTime(longestWait);
  panes.answerAll();
  // The old text is sent although nobody knows whether the page took the 5: preview saves it
  // before sending, and only a reply can clear it. The dropped text is not in the list, which
  // holds what was answered.
  expect([panes.texts, panes.declarations()]).toEqual([['top: 0;'], 'top: 0;']);
});

test.each([
  ['Enter', 'top: 5;'],
  ['Escape', 'top: 0;'],
])(
  'an inline style that is edited while the phone sleeps is as the user has left it: %s',
  async (key, result) => {
    panes = new PaneFixture();
    panes.changeInlineStyle('top: 0;');
    panes.select('p');
    await userEvent.click(panes.row('top', value));
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const field = document.activeElement!;
    field.textContent = '5';
    field.dispatchEvent(new InputEvent('input', { bubbles: true }));
    vi.advanceTimersByTime(100);
    field.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
    // Nothing is dropped this time. The requests outlast their limit and are carried out late, and
    // the page must still end up with what the last key meant.
    vi.advanceTimersByTime(2 * longestWait);
    panes.answerAll();
    expect(panes.declarations(0)).toBe(result);
  },
);

test('a new declaration that the page takes without answering in time is not added twice', async () => {
  panes = new PaneFixture('p { top: 0; }');
  await clickBeside('top');
  await userEvent.keyboard('left{Tab}');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const field = document.activeElement!;
  for (const text of ['1', '12']) {
    field.textContent = text;
    field.dispatchEvent(new InputEvent('input', { bubbles: true }));
    // More than the usual limit, yet 12 must not be sent before 1 is answered. The queue of a new
    // row waits for longestSleep, since a second text without that answer would be inserted as
    // another declaration: 'left: 1; left: 12;'.
    vi.advanceTimersByTime(longestWait + 200);
  }
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  panes.answerAll();
  expect(panes.declarations()).toBe('top: 0; left: 12;');
});

describe('the mouse', () => {
  test('a click beside a row adds a declaration, unless it ends an edit', async () => {
    panes = new PaneFixture('p { top: 0; left: 0; }');
    await userEvent.click(panes.row('top', name));
    await userEvent.click(panes.row('top', value));
    expect(panes.field).toBe('top: [0];');
    await userEvent.keyboard('1');
    // This click ends the edit of top and does nothing more. The same kind of click a few lines
    // on, with no field open, adds a blank row.
    await clickBeside('left');
    panes.answerAll();
    expect([panes.declarations(), panes.field]).toEqual(['top: 1; left: 0;', undefined]);
    await clickBeside('top');
    expect(panes.textsOf('li')).toEqual(['top: 1;', ': ;', 'left: 0;']);
  });

  test('a press on the other field of a declaration opens that, also where the triangle comes back', async () => {
    panes = new PaneFixture('p { margin: 0; margin-top: 0; }');
    // As the panel, which would get the focus.
    panes.root.element.tabIndex = -1;
    for (const [field, open] of [
      [name, '[margin]: 0;'],
      [value, 'margin: [0];'],
      [name, '[margin]: 0;'],
    ]) {
      await userEvent.click(panes.row('margin', field));
      expect(panes.field).toBe(open);
    }
    await userEvent.keyboard('zz');
    // One pixel into the value, where the returning triangle can shift the text while the button
    // is down. The press has to decide which field opens.
    await userEvent.click(panes.row('zz', value), { position: { x: 1, y: 8 } });
    panes.answerAll();
    expect(panes.field).toBe('zz: [0];');
  });

  test('a double click opens a value, also at its end, and while a change is on its way', async () => {
    panes = new PaneFixture('p { color: red; top: 0; }');
    panes.root.element.tabIndex = -1;
    // In the second round the double click falls while the switch of top is unanswered, and the
    // field has to be open once the reply is in.
    for (const isAnswered of [true, false]) {
      panes.row('top', 'input').click();
      if (isAnswered) panes.answerAll();
      const field = panes.row('color', value);
      // Without its swatch the text ends further left.
      await userEvent.dblClick(field, { position: { x: field.offsetWidth - 2, y: 8 } });
      panes.answerAll();
      expect(panes.field).toBe('color: [red];');
      await type('{Escape}');
    }
  });

  test('with the command key a click opens the source of a selector or a declaration', async () => {
    // Elsewhere that key is Ctrl, with which a Mac makes it a right click.
    const userAgent = vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('Mac OS X');
    onTestFinished(() => userAgent.mockRestore());
    panes = new PaneFixture('b {}', 'a, p { top: 0; }');
    const showUILocation = vi.fn();
    // Hands over the panel at once, so the places can be read right after the clicks.
    const showPanel = (_name: string, callback: (panel: object) => void) => callback({ showUILocation });
    Velsor.scrutorView = { showPanel } as unknown as ScrutorView;
    for (const element of [
      panes.all('.simple-selector')[2],
      panes.row('top', name),
      panes.row('top', value),
    ]) {
      await userEvent.click(element, { modifiers: ['Meta'] });
    }
    const places = showUILocation.mock.calls.map(([place]) => `${place.linkText()}:${place.columnNumber}`);
    // Index 2 passes over b and a and takes p, at column 3 of 'a, p'. In 'top: 0;' the name starts
    // at column 0 and the value at column 5. No field opens on these clicks.
    expect([places, panes.field]).toEqual([['main.css:3:3', 'main.css:3:0', 'main.css:3:5'], undefined]);
  });
});

describe('the prompt', () => {
  test.each([
    ['{Tab}', 'color: [0];'],
    ['{Enter}', 'color: [0];'],
    [shiftTab, '[p]'],
  ])('%s takes the proposed name and moves on', async (key, next) => {
    panes = new PaneFixture('p { top: 0; }');
    await userEvent.click(panes.row('top', name));
    await userEvent.keyboard('col');
    // A key pressed before the proposal stands there would commit the bare 'col'.
    await expect.poll(() => panes.textsOf('.auto-complete-text')).toEqual(['or']);
    await type(key);
    expect([panes.declarations(), panes.field]).toEqual(['color: 0;', next]);
  });

  test('keywords from the list are tried out, by key and by click; Enter on a whole word commits', async () => {
    panes = new PaneFixture('p { display: none; }');
    await userEvent.click(panes.row('display', value));
    await userEvent.keyboard('inl');
    await expect.poll(() => suggestions().length).toBeGreaterThan(2);
    // The first entry is skipped because ArrowDown moves from it to the second.
    const [, second, third] = suggestions().map(item => item.textContent);
    await type('{ArrowDown}');
    expect(panes.declarations()).toBe(`display: ${second};`);
    await userEvent.click(suggestions()[2]);
    panes.answerAll();
    expect(panes.declarations()).toBe(`display: ${third};`);

    await userEvent.keyboard('{ControlOrMeta>}a{/ControlOrMeta}inline');
    await expect.poll(() => suggestions().length).toBeGreaterThan(2);
    // The list is open and offers longer words, but 'inline' is complete, so Enter commits it and
    // moves on to a new row.
    await type('{Enter}');
    expect([panes.declarations(), panes.field]).toEqual(['display: inline;', '[]: ;']);
  });

  test('numbers are stepped, but not those that are keywords', async () => {
    panes = new PaneFixture('p { font-weight: 400; width: 400px; }');
    await userEvent.click(panes.row('font-weight', value));
    // 400 is a keyword of font-weight and stays. Width goes from 400px to 401px with the arrow,
    // and the wheel with Shift adds 10 more, which makes 411px.
    await type('{ArrowUp}{Tab}', '{Tab}{ArrowUp}');
    document.activeElement!.dispatchEvent(new WheelEvent('wheel', { deltaY: -1, shiftKey: true }));
    panes.answerAll();
    expect(panes.declarations()).toBe('font-weight: 400; width: 411px;');
  });
});

describe('selectors', () => {
  test('one that matches no more leaves the cascade, a refused one falls back, and edits go on after both', async () => {
    panes = new PaneFixture('p { top: 0; }', 'div p { top: 1px; }');
    const edit = async (selector: string) => {
      await userEvent.click(panes.all('.selector')[0]);
      await type(`${selector}{Enter}`);
      return [panes.textsOf('.selector')[0], panes.all('.no-affect').length, ...panes.textsOf('.overloaded')];
    };
    // b does not match the element, so its rule is marked and no longer overrides 'top: 1px;'.
    // Hence the list ends without an overloaded text, until 'b, p' matches again.
    expect(await edit('b')).toEqual(['b', 1]);
    expect(await edit('p?')).toEqual(['b', 1]);
    expect(await edit('b, p')).toEqual(['b, p', 0, 'top: 1px;']);
    await userEvent.click(panes.all('.selector')[0]);
    await type('p{Tab}', '{Tab}2{Enter}');
    expect(panes.textsOf('li')).toEqual(['top: 2;', ': ;', 'top: 1px;']);
  });

  test('a new rule stands below the inline style; Escape and a refusal take it away', async () => {
    panes = new PaneFixture('div p { top: 0; }');
    for (const keys of ['{Escape}', '?{Enter}', '{Enter}']) {
      // Counts the inline style and 'div p'. Checked at the start of each round, it shows that
      // Escape and the refusal have left no section behind.
      expect(panes.all('.styles-section').length).toBe(2);
      await userEvent.click(panes.all('.add')[0]);
      expect([panes.field, panes.textsOf('.blank-section .title .subtitle')]).toEqual([
        '[body > div > p]',
        ['via scrutor'],
      ]);
      await type(keys);
    }
    await type('top:1px;', '{Escape}');
    expect(panes.textsOf('.styles-section')).toEqual([
      'element.style {}',
      'body > div > p {top: 1px;}',
      'div p {top: 0;}',
    ]);
    expect(panes.textsOf('.overloaded')).toEqual(['top: 0;']);
  });

  test('a new order comes while the next field is open, and leaves that as it is', async () => {
    panes = new PaneFixture('p { top: 0; left: 1px; }', 'div p { top: 1px; }');
    const marks = () => [panes.textsOf('.selector'), panes.textsOf('.overloaded')];
    await userEvent.click(panes.all('.selector')[0]);
    panes.weaken(1);
    await userEvent.keyboard('body p{Tab}');
    // Answers one request at a time and stops as soon as the next field opens, so that the reading
    // with the new order is still to come.
    while (!panes.field) panes.answerNext();
    await userEvent.keyboard('{Tab}2');
    const { activeElement } = document;
    const caret = () => window.getSelection()!.focusOffset;
    expect([marks(), panes.field, caret()]).toEqual([[['body p', 'div p'], ['top: 1px;']], 'top: [2];', 1]);
    panes.answerAll();
    // The order and the overloaded mark change around the open field, while its text, its caret
    // and its very element stay. Rebuilding the row would lose what is being typed.
    expect([marks(), panes.field, caret()]).toEqual([[['div p', 'body p'], ['top: 2;']], 'top: [2];', 1]);
    expect(document.activeElement).toBe(activeElement);
    await type('px{Tab}', '{Tab}3px{Enter}');
    expect([panes.declarations(1), panes.declarations(2)]).toEqual(['top: 2px; left: 3px;', 'top: 1px;']);
  });

  test('one that waits for the styles of its element is given up by a press elsewhere', async () => {
    panes = new PaneFixture('p { top: 0; }');
    for (const [press, field] of [
      [() => {}, '[body > div > b]'],
      [() => userEvent.click(panes.row('top', value)), undefined],
    ] as const) {
      panes.select('p');
      panes.pane.update(panes.page.node('b'), true);
      // Clicked before the styles of b have been answered, so the new rule has to wait for them.
      // In the second round the press in between withdraws the wish.
      await userEvent.click(panes.all('.add')[0]);
      await press();
      panes.answerAll();
      expect(panes.field).toBe(field);
    }
  });

  test('what is typed into a new rule while the phone sleeps is there when it wakes up', async () => {
    panes = new PaneFixture('div p { top: 0; }');
    await userEvent.click(panes.all('.add')[0]);
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    for (const key of ['Enter', 'z', ':', '1']) {
      // Looked up for each key, since focus may move on. Keydown events made by a script insert no
      // text, so 'z: [1];' comes about only if the pane keeps the keys and enters them itself.
      const target = document.activeElement!;
      target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
    }
    vi.advanceTimersByTime(2 * longestWait);
    panes.answerAll();
    expect(panes.field).toBe('z: [1];');
  });
});
