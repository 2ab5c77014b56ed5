/*
 * Arranges the debugger's tool bar and panes in the sidebar of a split view, and shows or hides
 * that sidebar. The dock controller reports whether the layout is stacked; each report detaches
 * the old layout and builds a new one, into which the same tool bar and panes are moved. Extension
 * panes are kept in a set of their own so that they can follow into the new layout. Whether the
 * sidebar is hidden is stored in a setting and carried by the button's state.
 */
import './debugger-sidebar.css';
import { createElementWithClass } from '../../foundation/page/elements.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { StatusBarButton } from '../../ui/bar/status-bar-button.ts';
import { rearrangePanes } from '../../ui/view/sidebar/rearrange-panes.ts';
import { type SidebarPane, SidebarPaneStack, SidebarTabbedPane } from '../../ui/view/sidebar/sidebar-pane.ts';
import type { SidebarView } from '../../ui/view/sidebar/sidebar-view.ts';
import { SplitView } from '../../ui/view/split-view.ts';
import type { View } from '../../ui/view/view.ts';
import type { DebuggerPanes } from './debugger-panes.ts';

export interface DebuggerSidebarOptions {
  /** The debugger lies in its sidebar. */
  splitView: SidebarView;
  toolbar: HTMLElement;
  panes: DebuggerPanes;
  /** What the names of the stored sizes begin with. */
  settingsStem: string;
  /** Called for each new layout, to give the button that hides the sidebar and the grip their places. */
  placeControls(button: HTMLElement, grip: HTMLElement, isStacked: boolean): void;
}

interface Layout {
  view: View;
  /** Where the panes of extensions go. */
  extensionHolder: Pick<SidebarPaneStack, 'addPane'>;
}

/** The debugger's tool bar and panes: beside the editor, or below it in a window that is docked to the right. */
export class DebuggerSidebar {
  private readonly _hiddenSetting = settings.createSetting('debuggerSidebarHidden', false);
  private readonly _button = new StatusBarButton(
    '',
    'right-sidebar-show-hide-button scripts-debugger-show-hide-button',
    3,
  );
  private readonly _grip = createElementWithClass('div', 'resizer-widget');
  /**
   * Outlives the layouts. A set keeps the order of insertion, so the panes come back in the order
   * in which they were added.
   */
  private readonly _extensionPanes = new Set<SidebarPane>();
  /**
   * Undefined until the first layout is built.
   */
  private _layout: Layout | undefined;

  constructor(private readonly _options: DebuggerSidebarOptions) {
    const { splitView } = _options;
    splitView.sidebarElement.classList.add('scripts-debug-sidebar', 'vbox');
    this._grip.id = 'scripts-debug-sidebar-resizer-widget';
    splitView.installResizer(this._grip);
    // The state 'left' stands for a hidden sidebar and 'right' for a shown one, so a click turns
    // the present state round.
    this._button.addEventListener('click', () => this._setShown(this._button.state === 'left'));
    this._setShown(!this._hiddenSetting.get());

    // The list of panes is put together afresh at each change, so it includes extension panes
    // added since the last one.
    Velsor.dockController.followStacking(isStacked =>
      rearrangePanes(
        splitView.sidebarElement,
        [...Object.values(_options.panes), ...this._extensionPanes],
        () => this._updateLayout(isStacked),
      ),
    );
  }

  /**
   * Does nothing if the sidebar is already shown, which spares a needless write to the setting.
   */
  show(): void {
    if (this._button.state === 'left') this._setShown(true);
  }

  /** Shows the sidebar, which cannot be hidden until `unlock`. */
  showAndLock(): void {
    // Showing also stores the sidebar as not hidden, so it stays open after `unlock`, which only
    // enables the button again.
    this.show();
    this._button.setEnabled(false);
  }

  unlock(): void {
    this._button.setEnabled(true);
  }

  /** Returns what takes the pane away again. */
  addExtensionPane(pane: SidebarPane): () => void {
    this._extensionPanes.add(pane);
    // Relies on a layout being there already; before the first one this would throw.
    this._layout!.extensionHolder.addPane(pane);
    return () => {
      // Without this the next change of layout would bring the removed pane back.
      this._extensionPanes.delete(pane);
      pane.remove();
    };
  }

  private _setShown(isShown: boolean): void {
    const { splitView } = this._options;
    this._button.state = isShown ? 'right' : 'left';
    this._button.title = isShown ? UIString('Hide debugger') : UIString('Show debugger');
    if (isShown) splitView.showSidebarElement();
    else splitView.hideSidebarElement();
    this._grip.classList.toggle('hidden', !isShown);
    this._hiddenSetting.set(!isShown);
  }

  /**
   * The old view goes first, because both layouts give their contents the same id and use the same
   * place. The extension panes can be added only once the new layout is stored, since they go to
   * its holder.
   */
  private _updateLayout(isStacked: boolean): void {
    const { splitView, panes, placeControls } = this._options;
    this._layout?.view.detach();
    splitView.setVertical(!isStacked);
    placeControls(this._button.element, this._grip, isStacked);

    this._layout = isStacked ? this._showStackedLayout() : this._showSideBySideLayout();
    for (const pane of this._extensionPanes) this._layout.extensionHolder.addPane(pane);

    for (const pane of [panes.scopechain, panes.jsBreakpoints, panes.callstack]) pane.expand();
    // Opened only if there are expressions to watch, unlike the three panes above.
    if (settings.watchExpressions.get().length) panes.watchExpressions.expand();
  }

  private _showSideBySideLayout(): Layout {
    const { splitView, toolbar, panes } = this._options;
    // Takes the one tool bar out of wherever the last layout had put it, as a DOM node has a
    // single parent, and sets it ahead of the contents.
    splitView.sidebarElement.prepend(toolbar);
    const stack = new SidebarPaneStack();
    this._showContents(stack);
    addPanes(stack, Object.values(panes));
    return { view: stack, extensionHolder: stack };
  }

  private _showStackedLayout(): Layout {
    const { toolbar, panes, settingsStem } = this._options;
    // The scope chain and the watch expressions get tabs in the second half; the rest keeps its
    // order and is stacked under the tool bar in the first.
    const { scopechain, watchExpressions, ...others } = panes;
    // The stem is joined to a fixed ending: 'scripts' would give 'scriptsPanelSplitSidebarRatio'.
    const halves = new SplitView(true, `${settingsStem}PanelSplitSidebarRatio`, 0.5);
    this._showContents(halves);

    const stack = new SidebarPaneStack();
    stack.element.id = 'scripts-sidebar-stack-pane';
    halves.firstElement().classList.add('vbox');
    halves.firstElement().append(toolbar);
    stack.show(halves.firstElement());
    addPanes(stack, Object.values(others));

    const tabs = new SidebarTabbedPane();
    tabs.element.classList.add('fill');
    tabs.show(halves.secondElement());
    tabs.addPane(scopechain);
    tabs.addPane(watchExpressions);
    // Extension panes become further tabs here, whereas side by side they join the end of the
    // stack.
    return { view: halves, extensionHolder: tabs };
  }

  private _showContents(view: View): void {
    view.element.id = 'scripts-debug-sidebar-contents';
    view.show(this._options.splitView.sidebarElement);
  }
}

/**
 * Skips missing panes, which is how an absent workers pane leaves no gap.
 */
function addPanes(stack: SidebarPaneStack, panes: (SidebarPane | undefined)[]): void {
  for (const pane of panes) if (pane) stack.addPane(pane);
}
