/*
 * Drives the editors of a tree row with keys and clicks, and checks what the row shows, which
 * commands went out, and where selection and focus end up. openTree() gives each test a tree with
 * a page and a backend, and a command stays open until the test calls answer() or refuse(). That
 * lets a test put a keystroke, a change in the page or a new selection between a command and its
 * reply. Where a reply should find a change already made, the test changes the page first and
 * answers afterwards. Unsent markup from "Edit as HTML" is kept per module, not per tree, so it
 * can carry over between edits that start from the same markup.
 */
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { createChild } from '../../../foundation/page/elements.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import { installFocusTracking } from '../../../ui/input/focus.ts';
import { openTree, partOf, textOf } from '../testing.ts';

beforeAll(installFocusTracking);
beforeEach(() => {
  // A fresh mock for each test, so that the messages counted in one do not include those of
  // another.
  Velsor.showErrorMessage = vi.fn();
});

/**
 * Undefined means that no field is open, and several tests expect just that.
 */
const field = () => document.querySelector('.editing')?.textContent;
const backwards = '{Shift>}{Tab}{/Shift}';

/** What is in the field after each key. */
async function walk(...keys: string[]) {
  const fields = [];
  // One key at a time, because a key acts on the field that the key before it has opened.
  for (const key of keys) {
    await userEvent.keyboard(key);
    fields.push(field());
  }
  return fields;
}

// From the blank slot, Tab finds no attribute of that name and no text, so it goes to the tag
// name. Backwards, the first attribute leads to the name, the name to the blank slot, and the
// untouched slot to the last attribute, here hidden.
test('Tab walks the ring of name, attributes and blank slot, and Shift+Tab walks back', async () => {
  const { backend, tree, select } = openTree('<p id="a" hidden></p>');
  const row = select('p');
  // Drops what opening and selecting may have sent, so that the empty list below speaks for the
  // walk alone.
  backend.commands.length = 0;
  expect(await walk('{Enter}', '{Tab}', '{Tab}', '{Tab}', '{Tab}')).toEqual([
    'id="a"',
    'hidden=""',
    ' ',
    'p',
    'id="a"',
  ]);
  expect(await walk(backwards, backwards, backwards, '{Escape}')).toEqual(['p', ' ', 'hidden=""', undefined]);
  expect([textOf(row), backend.commands, document.activeElement]).toEqual([
    '<p id="a" hidden></p>',
    [],
    tree.element,
  ]);
  // An open field turns dragging off so that the pointer can select text; closing has to turn it
  // on again.
  expect(row.listItemElement!.draggable).toBe(true);
});

// With no value to select, the caret is put behind the two characters =" and so between the
// quotes. The second Enter commits unchanged text, which sends nothing; typing a b there gives
// alt="a b".
test('what is typed by key into an attribute without a value becomes its value', async () => {
  const { backend, select } = openTree('<img alt="">');
  select('img');
  await userEvent.keyboard('{Enter}{Enter}');
  expect(backend.sent('DOM.setAttributesAsText')).toEqual([]);
  await userEvent.keyboard('{Enter}a b{Enter}');
  expect(backend.sent('DOM.setAttributesAsText')).toMatchObject([{ params: { text: 'alt="a b"' } }]);
});

// Opened by its name, an attribute without a value shows the name alone, so typing replaces the
// whole field. With class="a" just the name is selected: Delete leaves ="a", which begins with an
// equals sign and is sent as an empty text to remove the attribute, while typing id gives id="a".
test.for([
  ['<button disabled>', '{Enter}', []],
  ['<button disabled>', '{Delete}{Enter}', ['']],
  ['<button disabled>', 'hidden{Enter}', ['hidden']],
  ['<button class="a">', '{Delete}{Enter}', ['']],
  ['<button class="a">', 'id{Enter}', ['id="a"']],
] as const)('a double click on the name selects it: %s, %s', async ([markup, keys, texts]) => {
  const { backend, select } = openTree(markup);
  await userEvent.dblClick(partOf(select('button'), '.gravik-html-attribute-name'));
  await userEvent.keyboard(keys);
  // The command carries the old name even when the text holds a new one. The model still has it,
  // since the page has reported no change.
  const name = select('button').node.attributes()[0].name;
  expect(backend.sent('DOM.setAttributesAsText').map(({ params }) => params)).toMatchObject(
    texts.map(text => ({ name, text })),
  );
});

test('a new attribute leads to the next slot; a refused one falls back, and the walk goes on', async () => {
  const { backend, page, select } = openTree('<p></p>');
  const row = select('p');
  await userEvent.keyboard('{Enter}id="a"{Tab}');
  // The slot's name is a single blank, which matches no attribute, so the text is added as a new
  // one.
  expect(backend.sent('DOM.setAttributesAsText')).toMatchObject([{ params: { name: ' ', text: 'id="a"' } }]);
  // The attribute has to be in the model before the answer, because the next move is worked out
  // from the model's list.
  page.setAttribute('p', 'id', 'a');
  backend.answer('DOM.setAttributesAsText');
  expect([field(), row.listItemElement!.draggable]).toEqual([' ', false]);
  // Shift+Tab goes from the blank slot to id with its value selected, so b makes it id="b". After
  // the refusal id is still at index 0, and the Tab goes on to index 1, which is past the end and
  // therefore a blank slot. The row shows the old value and the blank of that slot.
  await userEvent.keyboard(`${backwards}b{Tab}`);
  backend.refuse('DOM.setAttributesAsText', 'No');
  expect([field(), textOf(row)]).toEqual([' ', '<p id="a" ></p>']);
});

test('a value is edited as markup, whole, and comes back the same but for what was changed', async () => {
  // The value holds quotes and a literal &amp; that must be escaped again to survive, an invisible
  // character, and enough letters to show that nothing is cut off.
  const value = `{"n": 1, "a&amp;b": "\u200b${'x'.repeat(200)}"}`;
  const { backend, page, tree, select } = openTree('<img>');
  const row = select('img');
  page.setAttribute('img', 'src', value);
  // The search marks must not get into the field, which starts on a title drawn anew. The next
  // lines also rely on the value being a single text node.
  row.highlightSearchResults('src=');
  await userEvent.keyboard('{Enter}');
  const text = partOf(row, '.gravik-html-attribute-value').firstChild as Text;
  window.getSelection()!.collapse(text, text.data.indexOf('1'));
  // A change to another attribute during the edit must neither redraw the field nor add alt to
  // what is sent.
  page.setAttribute('img', 'alt', 'meanwhile');
  tree._updateModifiedNodes();
  await userEvent.keyboard('{ArrowUp}{Enter}');
  const [{ params }] = backend.sent('DOM.setAttributesAsText');
  // Parsed as markup, the text must yield exactly one attribute. ArrowUp has stepped the number at
  // the caret from 1 to 2, and the rest equals the original value.
  const parsed = new DOMParser().parseFromString(`<p ${params!.text}>`, 'text/html').querySelector('p')!;
  expect([...parsed.attributes].map(attribute => attribute.value)).toEqual([value.replace('1', '2')]);
});

test('the closing tag follows the name as it is typed, and the renamed element takes over', async () => {
  const { backend, page, tree, select } = openTree('<div id="a"><b></b></div>');
  const row = select('div');
  const rename = async (keys: string) => {
    await userEvent.dblClick(partOf(row, '.gravik-html-tag-name'));
    await userEvent.keyboard(keys);
  };
  await rename('nav');
  // Nothing is committed yet: the input listener of the field copies the name into the closing
  // row.
  expect(textOf(row.closingRow!)).toBe('</nav>');
  await userEvent.keyboard('{Enter}');
  backend.refuse('DOM.setNodeName', 'No');
  // A refusal restores both rows and still moves on. After Enter there is no direction, and
  // anything but forward leads from the name to the blank slot.
  expect([textOf(row.closingRow!), field()]).toEqual(['</div>', ' ']);
  await userEvent.keyboard('{Escape}');

  await rename('nav{Tab}');
  // The new element is put in place before the answer, so that its id can be looked up and the Tab
  // can go on in the new row, at its first attribute.
  page.remove('div');
  backend.answer('DOM.setNodeName', { nodeId: page.id(page.insert('body', '<nav id="a"><b></b></nav>')) });
  expect([tree.selectedDOMNode()?.nodeName(), tree.selectedTreeElement!.expanded]).toEqual(['NAV', true]);
  expect(field()).toBe('id="a"');
});

test('what is typed before the next field is there goes into it, and neither deletes nor hides the node', async () => {
  const { backend, select } = openTree('<p id="a"></p>');
  const row = select('p');
  // In the tree Backspace deletes the selected node and h hides it, so keys that slip through
  // between two fields would show up as these commands.
  const harm = () => [...backend.sent('DOM.removeNode'), ...backend.sent('DOM.resolveNode')];
  // The keys after Tab come while the command is open. They are kept and typed into the blank
  // slot, where h replaces the selected blank; that is why no space stands before it in the title
  // below.
  await userEvent.keyboard('{Enter}b{Tab}hd{Backspace}');
  backend.answer('DOM.setAttributesAsText');
  // The page has reported no change, so the row shows the value that it has.
  expect([harm(), textOf(row)]).toEqual([[], '<p id="a"h></p>']);

  // Backspace empties the slot, so Tab sends nothing and goes to the tag name. The keys after
  // Enter again wait for the reply.
  await userEvent.keyboard('{Backspace}{Tab}nav{Enter}h{Backspace}');
  backend.refuse('DOM.setNodeName', 'No');
  expect(harm()).toEqual([]);
  // With the field closed, the same Backspace is a command of the tree again.
  await userEvent.keyboard('{Escape}{Backspace}');
  expect(backend.sent('DOM.removeNode')).toHaveLength(1);
});

test('a late reply takes neither the selection nor the keys from a user who has moved on', async () => {
  const { backend, page, tree, select } = openTree('<p></p><hr>');
  const rename = async (from: string, to: string, moveOn: () => void) => {
    await userEvent.dblClick(partOf(select(from), '.gravik-html-tag-name'));
    await userEvent.keyboard(`${to}{Enter}`);
    // The user moves on between the command and its reply.
    moveOn();
    page.remove(from);
    backend.answer('DOM.setNodeName', { nodeId: page.id(page.insert('body', `<${to}></${to}>`)) });
    return [tree.selectedDOMNode()?.nodeName(), field(), document.activeElement];
  };
  expect(await rename('p', 'b', () => select('hr'))).toEqual(['HR', undefined, tree.element]);

  const input = createChild(document.body, 'input');
  onTestFinished(() => input.remove());
  // The selection may follow the renamed element here, since the user has not selected another. No
  // field opens, though, because the focus is in an input.
  expect(await rename('b', 'i', () => input.focus())).toEqual(['I', undefined, input]);
});

test('neither the name of the body nor an ellipsis is edited', async () => {
  const { select } = openTree('<div><b></b></div>');
  await userEvent.dblClick(partOf(select('body'), '.gravik-html-tag-name'));
  expect(field()).toBeUndefined();
  const row = select('div');
  // The ellipsis is no part that can be edited, and the double click leaves the row expanded.
  await userEvent.dblClick(partOf(row, '.bogus'));
  expect([field(), row.expanded]).toEqual([undefined, true]);
});

test('a text is edited raw, and shows what the model has afterwards', async () => {
  const { backend, page, select } = openTree('<p>a\u00a0b\nc</p>');
  const row = select('p');
  await userEvent.dblClick(partOf(row, '.gravik-html-text-node'));
  // The field is filled with the node's value instead of the title's &nbsp;, so committing it
  // untouched compares equal and sends nothing.
  await userEvent.keyboard('{Enter}');
  expect([textOf(row), backend.sent('DOM.setNodeValue')]).toEqual(['<p>a&nbsp;b\nc</p>', []]);
  await userEvent.dblClick(partOf(row, '.gravik-html-text-node'));
  // ArrowRight drops the selection and puts the caret at the end; typing straight away would
  // replace the text.
  await userEvent.keyboard('{ArrowRight}!{Enter}');
  // The text is shown within the row of its parent, but the command has to name the text node.
  const nodeId = page.node('p').firstChild!.id;
  expect(backend.sent('DOM.setNodeValue')).toMatchObject([{ params: { nodeId, value: 'a\u00a0b\nc!' } }]);
  backend.refuse('DOM.setNodeValue', 'No');
  expect(textOf(row)).toBe('<p>a&nbsp;b\nc</p>');
});

test('a refused change says why, but not the second deletion of a node', async () => {
  const { backend, page, tree, select } = openTree('<p id="a">b</p><hr>');
  const row = select('p');
  const edit = async (part: string) => {
    await userEvent.dblClick(partOf(row, part));
    await userEvent.keyboard('x{Enter}');
  };
  const changes: [method: string, make: () => unknown][] = [
    ['DOM.setAttributesAsText', () => edit('.gravik-html-attribute-value')],
    ['DOM.setNodeValue', () => edit('.gravik-html-text-node')],
    ['DOM.setNodeName', () => edit('.gravik-html-tag-name')],
    [
      'DOM.moveTo',
      () => tree.handleShortcut(new KeyboardEvent('keydown', { key: 'ArrowDown', ctrlKey: true })),
    ],
    ['DOM.removeNode', () => row.remove()],
  ];
  for (const [method, make] of changes) {
    await make();
    backend.refuse(method, `No ${method}`);
    // A refused rename opens the blank slot, which has to be closed before the next change.
    await userEvent.keyboard('{Escape}');
  }
  // Both deletions are sent before either is answered. The first succeeds, so the failure of the
  // second adds no message to the five expected.
  row.remove();
  row.remove();
  page.remove('p');
  backend.answer('DOM.removeNode');
  backend.refuse('DOM.removeNode', 'No node');
  expect(vi.mocked(Velsor.showErrorMessage).mock.calls.flat()).toEqual(
    changes.map(([method]) => `No ${method}`),
  );
});

test('a change that is never answered does not stay on show', async () => {
  const { select } = openTree('<p id="a">b</p>');
  const row = select('p');
  // Set before the edits, because the timer that takes an unanswered change off the row starts
  // when the field is committed.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => {
    vi.useRealTimers();
  });
  for (const [part, shown] of [
    ['.gravik-html-attribute-value', '<p id="x">b</p>'],
    ['.gravik-html-text-node', '<p id="a">x</p>'],
    ['.gravik-html-tag-name', '<x id="a">b</x>'],
  ]) {
    await userEvent.dblClick(partOf(row, part));
    await userEvent.keyboard('x{Enter}');
    expect(textOf(row)).toBe(shown);
    vi.runAllTimers();
    expect(textOf(row)).toBe('<p id="a">b</p>');
  }
});

test('markup with the line ends of Windows is sent only when it was changed', async () => {
  const { backend, tree, select } = openTree('<p></p>');
  select('p').editor.editAsHTML();
  // A textarea gives back plain line feeds. The markup is converted before it is compared, or else
  // an untouched text would count as changed.
  backend.answer('DOM.getOuterHTML', { outerHTML: '<p>a\r\nb</p>' });
  tree.element.querySelector('textarea')!.focus();
  await userEvent.keyboard('{Control>}{Enter}{/Control}');
  expect([tree.editing(), backend.sent('DOM.setOuterHTML')]).toEqual([false, []]);
});

test('an edit ends without a command when the page removes its node', async () => {
  const { backend, page, tree, select } = openTree('<p id="a"></p><hr>');
  select('p');
  await userEvent.keyboard('{Enter}b');
  page.remove('p');
  tree._updateModifiedNodes();
  expect([field(), tree.editing(), backend.sent('DOM.setAttributesAsText')]).toEqual([undefined, false, []]);
});

test('Edit as HTML sends only a change, keeps refused markup, and selects what has come instead', async () => {
  const { backend, page, tree, select } = openTree('<p>a\u00a0b</p><hr>');
  // Listens in the capture phase, so that the tree gets F2 before the textarea does.
  tree.element.parentElement!.addEventListener('keydown', event => tree.handleShortcut(event), true);
  const row = select('p');
  const open = async () => {
    // Backspace comes before the markup has arrived. It is held back and then dropped, as it would
    // otherwise delete the node.
    await userEvent.keyboard('{F2}{Backspace}');
    backend.answer('DOM.getOuterHTML', { outerHTML: '<p>a\u00a0b</p>' });
    return tree.element.querySelector('textarea')!;
  };
  expect((await open()).value).toBe('<p>a&nbsp;b</p>');
  await userEvent.keyboard('{F2}');
  expect([backend.sent('DOM.setOuterHTML'), textOf(row)]).toEqual([[], '<p>a&nbsp;b</p>']);
  expect(backend.sent('DOM.removeNode')).toEqual([]);

  (await open()).value = '<p class="open';
  await userEvent.keyboard('{Control>}{Enter}{/Control}');
  // The answer may be lost.
  expect((await open()).value).toBe('<p class="open');
  await userEvent.keyboard('{F2}');
  // The text was sent twice, by Ctrl+Enter and by F2. A refusal leaves it stored under the markup
  // that the edit began from.
  for (let edit = 0; edit < 2; edit++) backend.refuse('DOM.setOuterHTML', 'Not whole');
  expect(Velsor.showErrorMessage).toHaveBeenCalledWith('Not whole');

  await userEvent.keyboard('{F2}');
  // This reply brings no markup, so the editor opens with the original markup of the last edit,
  // under which the typed text is found.
  backend.answer('DOM.getOuterHTML', 'Gone');
  expect(tree.element.querySelector('textarea')!.value).toBe('<p class="open');
  await userEvent.keyboard('{F2}');
  backend.refuse('DOM.setOuterHTML', 'Gone');

  const editor = await open();
  expect(editor.value).toBe('<p class="open');
  editor.value = '<h1></h1>';
  await userEvent.keyboard('{F2}');
  // The page swaps the elements before the answer, and the selection passes to the new one.
  page.remove('p');
  page.insert('body', '<h1></h1>');
  backend.answer('DOM.setOuterHTML');
  expect([tree.selectedDOMNode()?.nodeName(), document.activeElement]).toEqual(['H1', tree.element]);
});

test.for([
  ['DOM.moveTo', { nodeId: 900 }, '{Control>}{ArrowDown}{/Control}'],
  ['DOM.setOuterHTML', {}, '{F2}'],
] as const)(
  'what comes from %s is selected, also when it is told of after the reply',
  async ([method, reply, keys]) => {
    const { backend, page, tree, select } = openTree('<p></p><hr>');
    tree.element.parentElement!.addEventListener('keydown', event => tree.handleShortcut(event), true);
    select('p');
    await userEvent.keyboard(keys);
    // The first F2 just asks for the markup; a second one is needed to send the change.
    if (keys === '{F2}') {
      backend.answer('DOM.getOuterHTML', { outerHTML: '<p></p>' });
      tree.element.querySelector('textarea')!.value = '<h1></h1>';
      await userEvent.keyboard(keys);
    }
    const parentNodeId = page.id('body');
    // The reply comes while the new node is still unknown to the tree, so the selection has to
    // wait for the report of it.
    backend.answer(method, reply);
    page.remove('p');
    tree._updateModifiedNodes();
    const node = { nodeId: 900, nodeType: 1, nodeName: 'H1', localName: 'h1' };
    backend.report('DOM.childNodeInserted', { parentNodeId, previousNodeId: 0, node });
    expect(tree.selectedDOMNode()?.nodeName()).toBe('H1');
  },
);

test.for(['a', 'b'])('item %s of a live list stays selected through new markup', async id => {
  const [item, outerHTML] = [`#${id}`, `<li id="${id}">new</li>`];
  const { backend, page, tree, select } = openTree('<ul><li id="a"></li><li id="b"></li></ul>');
  tree.element.parentElement!.addEventListener('keydown', event => tree.handleShortcut(event), true);
  select(item);
  await userEvent.keyboard('{F2}');
  backend.answer('DOM.getOuterHTML', { outerHTML: '<li></li>' });
  tree.element.querySelector('textarea')!.value = outerHTML;
  await userEvent.keyboard('{F2}');
  // The page adds an item of its own in the same list, which must not be taken for the new form of
  // the edited one.
  page.insert('ul', '<li></li>');
  const previous = page.source.querySelector(item)!.previousSibling!;
  page.remove(item);
  page.insert('ul', outerHTML, previous);
  backend.answer('DOM.setOuterHTML');
  // Delete acts on the selected row, so the id in its command shows which item is selected.
  await userEvent.keyboard('{Delete}');
  expect(backend.sent('DOM.removeNode')).toMatchObject([{ params: { nodeId: page.id(item) } }]);
});

test('of a node that has stayed through its new markup, nothing takes the place a minute later', async () => {
  const { backend, page, tree, select } = openTree('<div><p></p></div>');
  select('p').editor.editAsHTML();
  backend.answer('DOM.getOuterHTML', { outerHTML: '<p></p>' });
  const editor = tree.element.querySelector('textarea')!;
  editor.value = '<p id="a"></p>';
  // From here on timers are fake, so those started by the commit can be run forward by a minute.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => {
    vi.useRealTimers();
  });
  tree.handleShortcut(new KeyboardEvent('keydown', { key: 'F2' }));
  backend.answer('DOM.setOuterHTML');
  vi.advanceTimersByTime(60_000);
  page.remove('p');
  tree._updateModifiedNodes();
  expect(tree.selectedDOMNode()).toBe(page.node('div'));
  // By now the wait for a successor is over, so an unrelated element in the same place leaves the
  // selection on the div.
  page.insert('div', '<h1></h1>');
  expect(tree.selectedDOMNode()).toBe(page.node('div'));
});

test('markup whose element has gone is offered where an edit begins from the same, until Esc', async () => {
  const { backend, page, tree, select } = openTree('<p></p><hr>');
  const open = (tag: string, outerHTML: string) => {
    select(tag).editor.editAsHTML();
    backend.answer('DOM.getOuterHTML', { outerHTML });
    return tree.element.querySelector('textarea')!;
  };
  const editor = open('p', '<p></p>');
  await userEvent.type(editor, 'typed');
  // Read back, so that the test does not depend on where in the text the typing began.
  const { value } = editor;
  page.remove('p');
  tree._updateModifiedNodes();
  // The user may not have noticed yet, and in the tree the next key would be a command.
  expect([tree.editing(), document.activeElement]).toEqual([false, document.body]);
  page.insert('body', '<p></p>');
  tree._updateModifiedNodes();

  // The stored text belongs to edits that begin from <p></p>, so one that begins from <hr> is not
  // offered it.
  expect(open('hr', '<hr>').value).toBe('<hr>');
  await userEvent.keyboard('{Escape}');
  expect(open('p', '<p></p>').value).toBe(value);
  // Offering the text takes it out of the store, and Esc does not put it back, so the next edit
  // starts from the plain markup.
  await userEvent.keyboard('{Escape}');
  expect(open('p', '<p></p>').value).toBe('<p></p>');
  expect([backend.sent('DOM.setOuterHTML'), backend.sent('DOM.removeNode')]).toEqual([[], []]);
});

test('Edit as HTML waits while the user searches or looks elsewhere, and ends where work in the panel goes on', async () => {
  const { backend, tree, select } = openTree('<p></p><hr>');
  const panel = tree.element.parentElement!;
  // Needed before the editor opens, because the panel is looked up once at that point. Without it
  // the tree itself would count as the panel, and a click on the style input would not end the
  // edit.
  panel.classList.add('panel');
  const [search, style] = [
    createChild(createChild(panel, 'div', 'toolbar-search'), 'input'),
    createChild(panel, 'input'),
  ];
  const drawer = createChild(document.body, 'input');
  onTestFinished(() => drawer.remove());
  select('p').editor.editAsHTML();
  backend.answer('DOM.getOuterHTML', { outerHTML: '<p></p>' });
  const editor = tree.element.querySelector('textarea')!;
  await userEvent.type(editor, 'typed');
  for (const field of [search, drawer]) {
    await userEvent.click(field);
    expect([document.activeElement, tree.editing()]).toEqual([field, true]);
  }
  // Selecting the same node again must not close the editor; the focus of the tree belongs to it
  // meanwhile.
  tree.selectDOMNode(tree.selectedDOMNode(), true);
  expect(tree.focusElement).toBe(editor);
  expect(backend.sent('DOM.setOuterHTML')).toEqual([]);
  await userEvent.click(style);
  expect([document.activeElement, tree.editing()]).toEqual([style, false]);
  // Ending the edit this way commits it, and the focus stays with the input that was clicked.
  expect(backend.sent('DOM.setOuterHTML')).toHaveLength(1);
});

test('after a long editor the selected row is in view again', async () => {
  // The rows below leave something to scroll once the editor has gone.
  const { backend, tree, select } = openTree(`<p></p>${'<hr>'.repeat(50)}`);
  const row = select('p');
  row.editor.editAsHTML();
  backend.answer('DOM.getOuterHTML', { outerHTML: `<p>${'\n'.repeat(100)}</p>` });
  tree.element.querySelector('textarea')!.focus();
  const scroller = tree.element.parentElement!;
  scroller.scrollTop = 1500;
  await userEvent.keyboard('{Escape}');
  const { top } = row.listItemElement!.getBoundingClientRect();
  // Closing focuses the tree without scrolling, so it takes a separate reveal of the row to bring
  // it back.
  expect(top).toBeGreaterThanOrEqual(scroller.getBoundingClientRect().top);
});

test('markup that comes after the user has moved on opens no editor', () => {
  const { backend, select } = openTree('<p></p><hr>');
  const row = select('p');
  row.editor.editAsHTML();
  // The selection is compared with the one at the time of the request, and a different one drops
  // the reply.
  select('hr');
  backend.answer('DOM.getOuterHTML', { outerHTML: '<p></p>' });
  expect(row.isBeingEdited).toBe(false);
});
