import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { TestPage } from '../dom/testing.ts';
import { createChild } from '../foundation/page/elements.ts';
import { isHandled } from '../foundation/page/events.ts';
import { settings } from '../foundation/settings/settings.ts';
import { Velsor } from '../foundation/velsor.ts';
import { openMenu } from '../ui/menu/testing.ts';
import { SidebarPane } from '../ui/view/sidebar/sidebar-pane.ts';
import { openPanel, textsOf } from './testing.ts';

const markup = '<ul><li id="a">one</li><li id="b"><b>two</b></li><li id="c">three</li></ul>';

afterEach(() => settings.splitVerticallyWhenDockedToRight.set(true));

test.each([
  { what: 'the node at the same path', found: '#b', selected: 'li#b', isOpen: false },
  {
    what: 'the node at the same path, open as it was',
    wasOpen: true,
    found: '#b',
    selected: 'li#b',
    isOpen: true,
  },
  { what: 'the body when the path leads nowhere', selected: 'body', isOpen: true },
  { what: 'what the user has chosen meanwhile', found: '#b', byHand: '#c', selected: 'li#c', isOpen: false },
])(
  'a new document selects $what, also after two in a row',
  ({ wasOpen, found, byHand, selected, isOpen }) => {
    const { backend, panel, select, sent } = openPanel(markup);
    select('#b');
    if (wasOpen) panel.treeOutline.selectedTreeElement!.expand();
    const page = new TestPage(backend, markup);
    for (const _ of [1, 2]) {
      backend.report('DOM.documentUpdated');
      page.load();
    }
    const path = '0,HTML,1,BODY,0,UL,1,LI';
    expect(sent('DOM.pushNodeByPathToFrontend')).toEqual([{ path }, { path }]);
    backend.answer('DOM.pushNodeByPathToFrontend', { nodeId: page.id('#a') });
    expect(panel.selectedDOMNode()).toBeUndefined();
    if (byHand) panel.selectDOMNode(page.node(byHand));
    backend.answer('DOM.pushNodeByPathToFrontend', found ? { nodeId: page.id(found) } : 'No such node');
    expect(textsOf('.crumb.selected')).toEqual([selected]);
    expect(panel.treeOutline.selectedTreeElement!.expanded).toBe(isOpen);
  },
);

test.each([
  { what: 'the former node', found: '#b', selected: 'li#b', isOpen: false },
  { what: 'the former node, open as it was', wasOpen: true, found: '#b', selected: 'li#b', isOpen: true },
  { what: 'the body when it lacks the node', selected: 'body', isOpen: true },
  { what: 'what the user has chosen meanwhile', found: '#b', click: '#c', selected: 'li#c', isOpen: false },
  {
    what: 'the body when the user has chosen that',
    found: '#b',
    click: 'body',
    selected: 'body',
    isOpen: true,
  },
  { what: 'the body while its styles are edited', found: '#b', types: true, selected: 'body', isOpen: true },
])(
  'a document that was told of while it was parsed selects in the end $what',
  async ({ wasOpen, found, click, types, selected, isOpen }) => {
    const { backend, panel, select, sent, refuseAll } = openPanel(markup);
    const parsed = () => backend.report('Page.domContentEventFired', { timestamp: 1 });
    select('#b');
    if (wasOpen) panel.treeOutline.selectedTreeElement!.expand();
    backend.report('DOM.documentUpdated');
    const page = new TestPage(backend, markup);
    page.load();
    refuseAll();
    expect(textsOf('.crumb.selected')).toEqual(['body']);

    parsed();
    if (click) {
      panel.treeOutline.findTreeElement(page.node(click))!.reveal();
      await userEvent.click(panel.treeOutline.getCachedTreeElement(page.node(click))!.listItemElement!);
    }
    if (types) createChild(panel.splitView.sidebarElement, 'input').focus();
    backend.answer('DOM.pushNodeByPathToFrontend', found ? { nodeId: page.id(found) } : 'No such node');
    expect(textsOf('.crumb.selected')).toEqual([selected]);
    expect(panel.treeOutline.selectedTreeElement!.expanded).toBe(isOpen);

    // Whatever is selected by now is what the next load keeps.
    parsed();
    expect(sent('DOM.pushNodeByPathToFrontend')).toEqual([]);
    const path = panel.selectedDOMNode()!.path();
    backend.report('DOM.documentUpdated');
    page.load();
    expect(sent('DOM.pushNodeByPathToFrontend')).toEqual([{ path }]);
  },
);

test('a document that is refused while it is parsed is asked for again afterwards, if the panel is in view', () => {
  const { backend, panel, sent } = openPanel(markup);
  const refuseAndParse = () => {
    backend.refuse('DOM.getDocument', 'Busy');
    backend.report('Page.domContentEventFired', { timestamp: 1 });
    return sent('DOM.getDocument').length;
  };
  backend.report('DOM.documentUpdated');
  expect(refuseAndParse()).toBe(1);
  panel.detach();
  expect(refuseAndParse()).toBe(0);
});

test('Delete right after a load of the page spares what stands where the selected node stood', async () => {
  const { backend, panel, select } = openPanel(markup);
  const clock = vi.spyOn(performance, 'now').mockReturnValue(0);
  onTestFinished(() => clock.mockRestore());
  select('#a');
  backend.report('DOM.documentUpdated');
  const page = new TestPage(backend, markup);
  page.load();
  backend.answer('DOM.pushNodeByPathToFrontend', { nodeId: page.id('#b') });
  panel.treeOutline.element.focus();
  await userEvent.keyboard('{Delete}');
  expect([panel.selectedDOMNode(), backend.sent('DOM.removeNode')]).toEqual([page.node('#b'), []]);
});

test('undo and redo leave the keys of a field alone, wherever it is', () => {
  const { backend, panel, sent } = openPanel(markup);
  const press = (target: Element, key: string) => {
    const event = new KeyboardEvent('keydown', { key, ctrlKey: true });
    target.addEventListener('keydown', () => panel.handleShortcut(event), { once: true });
    target.dispatchEvent(event);
    return isHandled(event);
  };
  const field = createChild(document.body, 'input');
  expect([press(field, 'z'), press(field, 'y'), backend.commands]).toEqual([false, false, []]);
  field.remove();

  expect([press(panel.treeOutline.element, 'z'), press(panel.treeOutline.element, 'y')]).toEqual([
    true,
    true,
  ]);
  expect(backend.commands.map(({ method }) => method)).toEqual(['DOM.undo', 'DOM.redo']);
  backend.answer('DOM.undo');
  expect(sent('CSS.getMatchedStylesForNode')).toHaveLength(1);
});

test('copying takes the node, unless a text is selected', () => {
  const { page, panel, select, sent } = openPanel(markup);
  const copy = () => {
    const event = new ClipboardEvent('copy', { cancelable: true });
    panel.handleCopyEvent(event);
    return event.defaultPrevented;
  };
  select('#a');
  const note = createChild(panel.contentElement, 'p');
  note.append('text');
  getSelection()!.selectAllChildren(note);
  expect(copy()).toBe(false);
  getSelection()!.removeAllRanges();
  expect([copy(), sent('DOM.getOuterHTML')]).toEqual([true, [{ nodeId: page.id('#a') }]]);
});

test('the search walks its matches both ways, asks for each once, and forgets those of a former query', () => {
  const items = Array.from({ length: 600 }, (_, index) => `<li>item ${index}</li>`).join('');
  const { backend, page, panel, sent } = openPanel(`<ul>${items}</ul>`);
  const bar = panel.searchableView();
  const field = bar.element.querySelector('input')!;
  const type = (query: string) => {
    field.value = query;
    field.dispatchEvent(new Event('input'));
  };
  const give = (selector: string) => backend.answer('DOM.getSearchResults', { nodeIds: [page.id(selector)] });
  const markedRows = () => textsOf('#elements-content li:has(.highlighted-search-result)');
  bar.showSearchField();
  type('  ');
  expect(sent('DOM.performSearch')).toEqual([]);

  type('item');
  backend.answer('DOM.performSearch', { searchId: 's', resultCount: 3 });
  give('li');
  bar.handleFindPreviousShortcut();
  expect(sent('DOM.getSearchResults')).toEqual([{ searchId: 's', fromIndex: 2, toIndex: 3 }]);
  give('li:last-child');
  expect([markedRows(), textsOf('.search-results-matches')]).toEqual([['<li>item 599</li>'], ['3 of 3']]);
  bar.handleFindNextShortcut();
  expect([markedRows(), sent('DOM.getSearchResults')]).toEqual([['<li>item 0</li>'], []]);

  bar.handleFindNextShortcut();
  backend.answer('DOM.getSearchResults', 'Busy');
  bar.handleFindPreviousShortcut();
  bar.handleFindNextShortcut();
  type('other');
  give('li:nth-child(2)');
  expect([markedRows(), sent('DOM.discardSearchResults')]).toEqual([[], [{ searchId: 's' }]]);
  expect(textsOf('.crumb.selected')).toEqual(['body']);
});

test('when the page replaces its root element, the new one is selected', () => {
  const { page, panel, select } = openPanel(markup);
  select('#b');
  page.remove('html');
  panel.treeOutline._updateModifiedNodes();
  expect(textsOf('.crumb')).toEqual([]);
  page.insert(page.source, '<section><i></i></section>');
  panel.treeOutline._updateModifiedNodes();
  expect(textsOf('.crumb')).toEqual(['section']);
  expect(panel.sidebarPanes.styles.node).toBe(page.node('section'));
});

test('a node of a hidden shadow tree is revealed as its host', () => {
  const { backend, page, panel, sent } = openPanel(markup);
  const root = page.source
    .querySelector('#c')!
    .appendChild(page.source.createElement('div'))
    .attachShadow({ mode: 'open' });
  const inner = root.appendChild(page.source.createElement('i'));
  backend.report('DOM.shadowRootPushed', { hostId: page.id('#c'), root: page.payload(root) });
  Velsor.scrutorView.showPanel('other');
  panel.revealAndSelectNode(page.id(inner));
  expect([textsOf('.crumb.selected'), document.activeElement]).toEqual([['li#c'], panel.treeOutline.element]);
  expect(sent('DOM.highlightNode')).toMatchObject([{ nodeId: page.id(inner) }]);
});

test('a forced state that the backend refuses is not shown as forced, and the reason is told', () => {
  const { backend, page, select, sent } = openPanel(markup);
  Velsor.showErrorMessage = vi.fn();
  select('#a');
  const [, hover] = document.querySelectorAll<HTMLInputElement>('.styles-element-state-pane input');
  hover.click();
  expect([hover.checked, sent('CSS.forcePseudoState')]).toMatchObject([
    true,
    [{ forcedPseudoClasses: ['hover'] }],
  ]);
  backend.refuse('CSS.forcePseudoState', 'No states');
  expect([hover.checked, page.node('#a').getUserProperty('pseudoState')]).toEqual([false, undefined]);
  expect(Velsor.showErrorMessage).toHaveBeenCalledExactlyOnceWith('No states');

  const [active] = document.querySelectorAll<HTMLInputElement>('.styles-element-state-pane input');
  for (const box of [hover, active]) box.click();
  backend.refuse('CSS.forcePseudoState', 'Busy');
  backend.answer('CSS.forcePseudoState');
  expect([hover.checked, active.checked]).toEqual([true, true]);
});

test('the menu of the tree adds breakpoints and word wrap to that of the node', () => {
  const { panel } = openPanel(markup);
  const menu = openMenu(panel.treeOutline.selectedTreeElement!.listItemElement!);
  expect(menu.labels).toContain('Break on...');
  expect(menu.labels.join()).not.toMatch(/Reveal|Flows/);
  menu.choose('Word Wrap');
  expect(getComputedStyle(panel.treeOutline.element).whiteSpace).toBe('nowrap');
  settings.domWordWrap.set(true);
});

test('a hidden pane asks nothing, and catches up when it is shown', () => {
  const { backend, page, panel, select, sent, refuseAll } = openPanel(markup);
  const { properties, computedStyle } = panel.sidebarPanes;
  select('#a');
  expect(sent('DOM.resolveNode')).toEqual([]);
  properties.expand();
  expect(sent('DOM.resolveNode')).toMatchObject([{ nodeId: page.id('#a') }]);
  refuseAll();
  select('#b');
  expect(backend.commands.filter(({ method }) => method.startsWith('CSS.'))).toEqual([]);
  computedStyle.onContentReady();
  expect(sent('CSS.getMatchedStylesForNode')).toMatchObject([{ nodeId: page.id('#b') }]);

  Velsor.scrutorView.showPanel('other');
  refuseAll();
  page.setAttribute('#b', 'class', 'late');
  backend.report('CSS.mediaQueryResultChanged');
  expect(backend.commands).toEqual([]);
  Velsor.scrutorView.showPanel('elements');
  expect(sent('CSS.getPlatformFontsForNode')).toHaveLength(1);
  expect(sent('CSS.getComputedStyleForNode')).toHaveLength(1);
  expect(textsOf('.crumb.selected')).toEqual(['li#b.late']);
});

test('docked to the right the sidebar lies below the tree, and keeps the panes of extensions in order', async () => {
  const { panel } = openPanel(markup);
  const { styles, metrics, computedStyle } = panel.sidebarPanes;
  const layout = () => {
    const tabs = [...panel.element.querySelectorAll('.tabbed-pane-header-tab, .tabbed-pane-header option')];
    const shown = [styles, metrics, computedStyle].filter(pane => pane.isShowing());
    return [panel.splitView.isVertical(), tabs.map(tab => tab.textContent).join(), shown.length];
  };
  for (const title of ['Z', 'A']) panel.addExtensionSidebarPane(title, new SidebarPane(title));
  const others = 'Event Listeners,DOM Breakpoints,Properties,Z,A';
  Velsor.dockController.setDockSide('right');
  expect(layout()).toEqual([false, `Styles,${others}`, 3]);
  // The strip drags the split as well.
  await userEvent.click(document.getElementById('tab-Event Listeners')!);
  expect(panel.sidebarPanes.eventListeners.isShowing()).toBe(true);
  settings.splitVerticallyWhenDockedToRight.set(false);
  expect(layout()).toEqual([true, `Styles,Computed,${others}`, 2]);

  computedStyle.onContentReady();
  expect(metrics.element.nextSibling).toBe(computedStyle.element);
  styles.expand();
  expect(metrics.element.parentElement).toBe(styles.element.parentElement);
});

test('Esc selects the match, unless the user has been elsewhere since; a new document is searched anew', async () => {
  const { backend, page, panel, sent } = openPanel(markup);
  const bar = panel.searchableView();
  const find = (selector: string) => {
    backend.answer('DOM.performSearch', { searchId: 's', resultCount: 2 });
    return () => backend.answer('DOM.getSearchResults', { nodeIds: [page.id(selector)] });
  };
  bar.showSearchField();
  await userEvent.keyboard('li');
  backend.refuse('DOM.performSearch', 'Overtaken');
  find('#b')();
  panel.treeOutline.element.focus();
  bar.element.querySelector('input')!.focus();
  await userEvent.keyboard('{Escape}');
  expect(textsOf('.crumb.selected')).toEqual(['body']);

  bar.showSearchField();
  const showFirst = find('#b');
  await userEvent.keyboard('{Enter}');
  showFirst();
  await userEvent.keyboard('{Escape}');
  expect([textsOf('.crumb.selected'), document.activeElement]).toEqual([['li#b'], panel.treeOutline.element]);

  bar.showSearchField();
  find('#b');
  backend.report('DOM.documentUpdated');
  new TestPage(backend, markup).load();
  expect(sent('DOM.performSearch')).toEqual([{ query: 'li' }]);
  const showMatch = find('#c');
  expect([textsOf('.search-results-matches'), sent('DOM.getSearchResults')]).toEqual([['2 matches'], []]);
  await userEvent.keyboard('{Enter}');
  showMatch();
  expect(textsOf('.search-results-matches')).toEqual(['1 of 2']);
});

test('Delete after Esc waits for the match when that has not come yet', async () => {
  const { backend, page, panel, select } = openPanel(markup);
  select('#a');
  panel.treeOutline.element.focus();
  panel.searchableView().showSearchField();
  await userEvent.keyboard('b{Enter}{Escape}{Delete}');
  expect(backend.sent('DOM.removeNode')).toEqual([]);
  backend.answer('DOM.performSearch', { searchId: 's', resultCount: 1 });
  backend.answer('DOM.performSearch', { searchId: 's', resultCount: 1 });
  backend.answer('DOM.getSearchResults', { nodeIds: [page.id('#b')] });
  expect(backend.sent('DOM.removeNode')).toMatchObject([{ params: { nodeId: page.id('#b') } }]);
});

test('a search that is refused has found nothing yet: Enter sends it again, also when no answer comes', async () => {
  const { backend, panel, sent } = openPanel(markup);
  panel.searchableView().showSearchField();
  await userEvent.keyboard('x');
  expect(textsOf('.search-results-matches')).toEqual(['']);
  backend.refuse('DOM.performSearch', 'Busy');
  expect(textsOf('.search-results-matches')).toEqual(['']);
  await userEvent.keyboard('{Enter}{Enter}');
  expect(sent('DOM.performSearch')).toHaveLength(2);
  backend.answer('DOM.performSearch', { searchId: 'lost', resultCount: 1 });
  backend.answer('DOM.performSearch', { searchId: 's', resultCount: 3 });
  expect(sent('DOM.getSearchResults')).toMatchObject([{ searchId: 's', fromIndex: 0 }]);
});
