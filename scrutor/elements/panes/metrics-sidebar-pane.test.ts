/*
 * Exercises the box model pane in a real browser against a backend whose replies each test gives
 * by hand. showBoxModel opens the panel on a paragraph and returns helpers that play the page's
 * part. A typical test opens a number with edit, types, reads the commands from writes and answers
 * them with accept. The order matters, because an edit reads the inline style before it writes and
 * later changes wait for earlier ones.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { addStyleSheet, computedPayload, stylePayload } from '../../css/testing.ts';
import { longestWait } from '../../foundation/edit-queue.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { openPanel, textsOf } from '../testing.ts';

/**
 * Borders and padding take 1 + 1 + 10 + 10 = 22px of the width, so the content is drawn as 200 -
 * 22 = 178.
 */
const borderBox = {
  'box-sizing': 'border-box',
  width: '200px',
  'border-left-width': '1px',
  'border-right-width': '1px',
  'padding-left': '10px',
  'padding-right': '10px',
};

/** The pane shows the paragraph "#a". */
function showBoxModel(computed: Record<string, string> = {}, inline = '') {
  const opened = openPanel('<p id="a"></p><p id="b"></p>');
  const { backend, select, refuseAll } = opened;
  select('#a');
  const computedStyle = computedPayload({ position: 'static', width: '50px', height: 'auto', ...computed });
  backend.answer('CSS.getComputedStyleForNode', { computedStyle });
  const page = { inline };
  // Answers with the inline text of this moment, so a setInline made before it decides which
  // declarations the edit finds.
  const showInlineStyle = () => {
    while (backend.sent('CSS.getInlineStylesForNode').length)
      backend.answer('CSS.getInlineStylesForNode', { inlineStyle: stylePayload(page.inline, 'a') });
  };
  showInlineStyle();
  refuseAll();
  return {
    ...opened,
    /** The inline style of "#a" as the page has it. */
    setInline: (text: string) => {
      // Nothing is reported to the panel; the new text is seen only with the next reading.
      page.inline = text;
    },
    writes: () => {
      // A write is sent only once its reading has been answered, so the readings are served before
      // the commands are listed.
      showInlineStyle();
      return backend
        .sent('CSS.setPropertyText')
        .map(
          ({ params }) =>
            `${params!.overwrite ? 'overwrite' : 'insert'} ${params!.propertyIndex} ${params!.text}`,
        );
    },
    accept: (text: string) => {
      // Readings that already wait get the old text; the new one holds from the reply to the write
      // onwards.
      showInlineStyle();
      page.inline = text;
      backend.answer('CSS.setPropertyText', { style: stylePayload(text, 'a') });
    },
  };
}

/** The halves of a double click may land on two numbers. Only the presses are counted in every browser. */
function edit(selector: string, second = selector, betweenHalves = () => {}): void {
  const click = (selector: string, count: number) => {
    const number = document.querySelector(`.metrics ${selector}`)!;
    // The detail of a mouse event is its click count, so 1 and then 2 make the two presses a
    // double click.
    number.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, detail: count }));
    number.dispatchEvent(new MouseEvent('mouseup', { bubbles: true }));
  };
  click(selector, 1);
  betweenHalves();
  click(second, 2);
}

// A margin of 0px is drawn as a dash, but a top of 0px as 0, since the neutral value of a position
// is "auto". A table cell has no margin box, and a table row has neither margin nor padding.
test.each<[Record<string, string>, string[], string, string]>([
  [{ 'margin-top': '0px' }, ['margin', 'border', 'padding'], '.margin > .top', '‒'],
  [
    { position: 'absolute', top: '0px' },
    ['position', 'margin', 'border', 'padding'],
    '.position > .top',
    '0',
  ],
  [{ display: 'table-cell', 'padding-top': '10.5px' }, ['border', 'padding'], '.padding > .top', '10.500'],
  [{ display: 'table-row', ...borderBox }, ['border'], '.border > .content', '178 × auto'],
])('%o is drawn with the boxes %o', (computed, boxes, selector, text) => {
  showBoxModel(computed);
  expect([textsOf('.metrics .label'), textsOf(`.metrics ${selector}`)]).toEqual([boxes, [text]]);
});

// For the border-box width, 100 is written as 100 + 22 = 122px and keeps its priority. 178 is the
// text already shown, so nothing is written. 50% cannot have the 22px added to it and brings up
// the error message instead.
test.each([
  ['.margin > .top', '-1', 'insert 1 margin-top: -1px;'],
  ['.margin > .top', '1.5', 'insert 1 margin-top: 1.5px;'],
  ['.padding > .left', '{Delete}', 'insert 1 padding-left: 0px;'],
  ['.position > .top', 'AUTO', 'insert 1 top: auto;'],
  ['.content > span', '100', 'overwrite 0 width: 122px !important;'],
  ['.content > span', '178', undefined],
  ['.content > span', '50%', undefined],
])('in %s, typing %s writes "%s"', async (selector, keys, written) => {
  Velsor.showErrorMessage = vi.fn();
  const { writes } = showBoxModel({ ...borderBox, position: 'relative' }, 'width: 200px !important;');
  edit(selector);
  await userEvent.keyboard(`${keys}{Enter}`);
  expect(writes()).toEqual(written ? [written] : []);
  expect(Velsor.showErrorMessage).toHaveBeenCalledTimes(keys === '50%' ? 1 : 0);
});

// The declaration that is switched off comes first, at index 0, yet the active one at index 1 is
// chosen.
test('of a declaration that is switched off and one that counts, the latter is written', async () => {
  const { writes } = showBoxModel({ 'padding-top': '2px' }, '/* padding-top: 1px; */ padding-top: 2px;');
  edit('.padding > .top');
  await userEvent.keyboard('7{Enter}');
  expect(writes()).toEqual(['overwrite 1 padding-top: 7px;']);
});

// All three keys are pressed before the first reading is answered. The steps lead from 1 to 2 and
// 3, and PageDown stops at 0 because padding may not be negative. Only 2px and the latest value,
// 0px, are written. Escape then writes an empty text, since the first step had added the
// declaration.
test('steps over a slow line add one declaration, and Escape takes it away again', async () => {
  const { writes, accept } = showBoxModel({ 'padding-top': '1px' }, 'color: red;');
  edit('.padding > .top');
  await userEvent.keyboard('{ArrowUp}{ArrowUp}{PageDown}');
  expect(writes()).toEqual(['insert 1 padding-top: 2px;']);
  accept('color: red; padding-top: 2px;');
  await userEvent.keyboard('{Escape}');
  expect(writes()).toEqual(['overwrite 1 padding-top: 0px;']);
  accept('color: red; padding-top: 0px;');
  expect(writes()).toEqual(['overwrite 1 ']);
});

// If the step's reading was never answered, Escape drops it and nothing is written. Once the step
// has been sent, the page may have taken it without a reply, so the added declaration is removed.
test.each([
  ['before it is sent', false, []],
  ['before it is answered', true, ['insert 1 padding-top: 2px;', 'overwrite 1 ']],
])(
  'a step that Escape takes back while the phone sleeps, %s, does not stay',
  async (_when, isSent, written) => {
    const { writes, setInline } = showBoxModel({ 'padding-top': '1px' }, 'color: red;');
    onTestFinished(() => void vi.useRealTimers());
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    edit('.padding > .top');
    await userEvent.keyboard('{ArrowUp}');
    if (isSent) writes();
    await userEvent.keyboard('{Escape}');
    // No reply to the step comes here; the queue goes on to the revert after this wait.
    vi.advanceTimersByTime(longestWait);
    if (isSent) setInline('color: red; padding-top: 2px;');
    expect(writes()).toEqual(written);
  },
);

// The declaration moves from index 0 to 1 and back. Each write names the index found by a fresh
// reading, and Escape restores only margin-top, not the page's new value of left.
test('steps and Escape leave alone what the page has set meanwhile', async () => {
  const { writes, accept, setInline } = showBoxModel({ 'margin-top': '1px' }, 'margin-top: 1px; left: 0;');
  edit('.margin > .top');
  setInline('left: 1px; margin-top: 1px;');
  await userEvent.keyboard('{ArrowUp}');
  expect(writes()).toEqual(['overwrite 1 margin-top: 2px;']);
  accept('left: 1px; margin-top: 2px;');
  setInline('margin-top: 2px; left: 2px;');
  await userEvent.keyboard('{Escape}');
  expect(writes()).toEqual(['overwrite 0 margin-top: 1px;']);
});

// The old text returns exactly as it was, without a space after the colon, and goes to the style
// of "#a" although "#b" is selected by then. Unlike padding, a margin may step below zero: 0.5 - 1
// = -0.5.
test('another node ends the edit, and the former one gets its declaration back', async () => {
  const { backend, page, panel, writes, accept } = showBoxModel(
    { 'margin-top': '0.5px' },
    'margin-top:.5px;',
  );
  edit('.margin > .top');
  await userEvent.keyboard('{ArrowDown}');
  expect(writes()).toEqual(['overwrite 0 margin-top: -0.5px;']);
  panel.selectDOMNode(page.node('#b'));
  accept('margin-top: -0.5px;');
  expect(writes()).toEqual(['overwrite 0 margin-top:.5px;']);
  expect(backend.sent('CSS.setPropertyText')[0].params!.styleId).toEqual({ styleSheetId: 'a' });
});

test('a reply that was under way leaves the field alone; a commit refreshes the rules and is a step of the undo', async () => {
  const { backend, page, sent, accept, refuseAll } = showBoxModel();
  // Causes a request for the computed style that is still unanswered when the field opens.
  page.setAttribute('#a', 'class', 'x');
  edit('.content > span');
  backend.answer('CSS.getComputedStyleForNode', { computedStyle: computedPayload({ width: '1px' }) });
  refuseAll();
  await userEvent.keyboard('7{Enter}');
  // There was no declaration of width, so the commit adds one and has to mark the step of the undo
  // itself.
  accept('width: 7px;');
  const commands = ['CSS.getMatchedStylesForNode', 'CSS.getComputedStyleForNode', 'DOM.markUndoableState'];
  expect(commands.map(method => sent(method).length)).toEqual([1, 1, 1]);
});

// The redraw between the presses replaces the number elements, and the second press lands on a
// border number, yet the padding number must open.
test('a double click opens the number that was pressed first, also when all is drawn anew and has moved meanwhile', () => {
  const { backend } = showBoxModel();
  const drawAnew = () => {
    backend.report('CSS.mediaQueryResultChanged');
    backend.answer('CSS.getComputedStyleForNode', { computedStyle: computedPayload({ width: '1px' }) });
  };
  edit('.padding > .top', '.border > .top', drawAnew);
  expect(document.activeElement).toBe(document.querySelector('.metrics .padding > .top'));
});

test('a new sheet makes the pane ask again; a refusal empties it only for a new node', () => {
  const { backend, page, select, refuseAll } = showBoxModel();
  page.setAttribute('#a', 'class', 'x');
  // Refused for the same node, so the earlier drawing stays.
  refuseAll();
  expect(textsOf('.metrics .content')).toEqual(['50 × auto']);

  select('#b');
  addStyleSheet(backend);
  backend.answer('CSS.getComputedStyleForNode', {
    computedStyle: computedPayload({ width: '9px', height: '8px' }),
  });
  expect(textsOf('.metrics .content')).toEqual(['9 × 8']);
  refuseAll();
  // The node is new this time, and the numbers of "#b" must not remain as if they were its own.
  select('#a');
  refuseAll();
  expect(textsOf('.metrics')).toEqual([]);
});

test('the box under the pointer is the one that is coloured, here and in the page', () => {
  const { sent } = showBoxModel();
  const hover = (selector: string) => {
    document.querySelector(selector)!.dispatchEvent(new MouseEvent('mouseover', { bubbles: true }));
    return [...document.querySelectorAll('.metrics [style*="rgba"]')].map(box => box.className);
  };
  expect(hover('.metrics .padding > .top')).toEqual(['padding']);
  expect(sent('DOM.highlightNode')).toMatchObject([
    { highlightConfig: { paddingColor: {}, showInfo: false } },
  ]);
  // Outside the boxes there is no mode: all four are coloured, position being absent for a static
  // element, and the page's highlight is hidden.
  expect([hover('.metrics').length, sent('DOM.hideHighlight').length]).toEqual([4, 1]);
});
