/*
 * Tests the tabbed navigator in a real page against a test debugger. Workspace events feed files
 * into it, the visible rows and the selected tab show where each file landed, and the events it
 * dispatches show what it leaves to others.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { startDebugger } from '../../debugger/testing.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { openMenu } from '../../ui/menu/testing.ts';
import { addFile } from '../../workspace/testing.ts';
import { SourcesNavigator } from './sources-navigator.ts';
import { rowTitled, showInBox, visibleRows } from './testing.ts';

/**
 * Call this before adding files: it only listens for additions and does not go through files that
 * are already there. Files of service projects are left out.
 */
function createNavigator(): SourcesNavigator {
  const navigator = new SourcesNavigator();
  Velsor.workspace.addEventListener('UISourceCodeAdded', ({ data }) => {
    if (!data.project().isServiceProject()) navigator.addUISourceCode(data);
  });
  Velsor.workspace.addEventListener('UISourceCodeRemoved', ({ data }) => navigator.removeUISourceCode(data));
  showInBox(navigator.view);
  return navigator;
}

function createSnippet() {
  const model = Velsor.scriptSnippetModel;
  return model.project().uiSourceCode(model.createScriptSnippet('1 + 1'))!;
}

test("each file is listed in one tab, which revealing selects unless it is a snippet's", () => {
  startDebugger();
  const navigator = createNavigator();
  const script = addFile('http://h/page.js');
  const contentScript = addFile('http://h/extension.js', '', true);
  const shown = () => [navigator.view.selectedTabId, ...visibleRows()];

  navigator.revealUISourceCode(contentScript);
  expect(shown()).toEqual(['contentScripts', 'h', ' extension.js']);
  // A snippet is revealed in its own tree without a change of tab, so the content scripts stay in
  // front.
  navigator.revealUISourceCode(createSnippet());
  expect(navigator.view.selectedTabId).toBe('contentScripts');
  navigator.revealUISourceCode(script);
  expect(shown()).toEqual(['sources', 'h', ' page.js']);

  // The flag changes after the script was listed under Sources. Removal must still find it there;
  // going by the flag alone would search the content scripts and leave the row behind.
  script.isContentScript = true;
  navigator.removeUISourceCode(script);
  expect(shown()).toEqual(['sources']);
});

test('the titles of the three tabs fit into 225 px', () => {
  startDebugger();
  createNavigator();
  const titles = [...document.querySelectorAll('.tabbed-pane-header-tab-title')];
  // Text that is cut off has a scrollWidth above its clientWidth. The 225 px are the default width
  // of showInBox.
  expect(titles.map(title => title.scrollWidth <= title.clientWidth)).toEqual([true, true, true]);
});

test('snippets are run, removed and asked for from their menus, and Delete removes one', async () => {
  const backend = startDebugger();
  const navigator = createNavigator();
  // Only the first snippet is kept in a variable; the second stays listed for the Delete key at
  // the end.
  const [first] = [createSnippet(), createSnippet()];
  const heard = vi.fn();
  for (const type of Object.values(SourcesNavigator.Events))
    navigator.addEventListener(type, ({ data }) => heard(type, data));
  navigator.view.selectTab(SourcesNavigator.SnippetsTab);
  expect(visibleRows()).toEqual(['Snippet 1', 'Snippet 2']);

  const menu = openMenu(rowTitled('Snippet 1'));
  expect(menu.labels).toEqual(['Run', 'Rename', 'Remove', '-', 'New']);
  menu.choose('Run');
  expect(backend.sent('Debugger.compileScript')[0].params).toMatchObject({ expression: '1 + 1' });
  menu.choose('Rename');
  menu.choose('Remove');
  const emptyAreaMenu = openMenu(navigator.view.visibleView!.element);
  expect(emptyAreaMenu.labels).toEqual(['New']);
  emptyAreaMenu.choose('New');
  // Run and Remove are missing here because they dispatch nothing; only Rename and New reach the
  // listeners.
  expect(heard.mock.calls).toEqual([
    ['ItemRenamingRequested', first],
    ['ItemCreationRequested', { project: Velsor.scriptSnippetModel.project(), path: '' }],
  ]);

  // The click also puts the focus in the tree, which the Delete key below relies on.
  await userEvent.click(rowTitled('Snippet 2'));
  expect(heard).toHaveBeenLastCalledWith('SourceSelected', expect.objectContaining({ focusSource: false }));
  await userEvent.keyboard('{Delete}');
  expect(visibleRows()).toEqual([]);
});
