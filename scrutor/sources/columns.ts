import './columns.css';
import { Preferences } from '../foundation/settings/preferences.ts';
import type { Panel } from '../shell/panel.ts';
import { SidebarPosition, SidebarView } from '../ui/view/sidebar/sidebar-view.ts';

/** Of the navigator and of the debugger, in px. */
const defaultSidebarWidth = 225;

/** Gives the panel its sidebar, for the debugger. Answers what lies beside that: the split of navigator and editors. */
export function createColumns(panel: Panel): SidebarView {
  panel.createSidebarView(panel.element, SidebarPosition.End, defaultSidebarWidth);
  const splitView = panel.splitView!;
  splitView.element.id = 'scripts-split-view';
  const editorView = new SidebarView(
    SidebarPosition.Start,
    'scriptsPanelNavigatorSidebarWidth',
    defaultSidebarWidth,
  );
  editorView.element.classList.add('editor-split-view');
  editorView.element.tabIndex = 0;
  for (const split of [splitView, editorView]) {
    split.setSidebarElementConstraints(Preferences.minScriptsSidebarWidth);
    split.setMainElementConstraints(0.5);
  }
  editorView.show(splitView.mainElement);
  return editorView;
}
