import { Velsor } from '../../foundation/velsor.ts';
import type { Panel } from '../../shell/panel.ts';
import type { SidebarPane } from '../../ui/view/sidebar/sidebar-pane.ts';
import type { ClientObjects } from '../server/client-objects.ts';
import { evaluateOptionsOf } from '../server/evaluate.ts';
import type { ExtensionRequest, Handlers } from '../server/extension-request.ts';
import { ExtensionStatus, statusOf } from '../server/extension-status.ts';
import type { Subscriptions } from '../server/subscriptions.ts';
import { ExtensionSidebarPane } from '../views/extension-sidebar-pane.ts';

interface PanelWithSidebar extends Panel {
  /** Returns what takes the pane away again. */
  addExtensionSidebarPane?(id: string, pane: SidebarPane): () => void;
}

/** Panes beside the Elements and Sources panels. */
export function sidebarHandlers(objects: ClientObjects, subscriptions: Subscriptions) {
  const paneOf = (request: ExtensionRequest) =>
    objects.find(request.required('id', 'string'), request.origin, ExtensionSidebarPane);

  return {
    _onCreateSidebarPane(request) {
      const { scrutorView } = Velsor;
      const panelName = request.required('panel', 'string');
      const id = request.required('id', 'string');
      const title = request.required('title', 'string');
      if (!scrutorView.panelDescriptor(panelName)) return ExtensionStatus.E_NOTFOUND(panelName);
      return request.runAfter<PanelWithSidebar>(
        (arrived, failed) => scrutorView.withPanel(panelName, arrived, failed),
        panel => {
          if (!panel.addExtensionSidebarPane) return ExtensionStatus.E_NOTSUPPORTED();
          const make = () => new ExtensionSidebarPane(title, id, subscriptions);
          const remove = panel.addExtensionSidebarPane(id, objects.createFor(request, id, make));
          request.port.whenGone(remove);
          return ExtensionStatus.OK();
        },
      );
    },

    _onSetSidebarHeight(request) {
      paneOf(request).setHeight(request.required('height', 'string'));
      return ExtensionStatus.OK();
    },

    _onSetSidebarContent(request) {
      const pane = paneOf(request);
      const title = request.optional('rootTitle', 'string') ?? '';
      const done = (error?: string) => request.answer(statusOf(error));
      if (!request.flag('evaluateOnPage')) return pane.setObject(request.value('expression'), title, done);
      const expression = request.required('expression', 'string');
      return pane.setExpression(expression, title, evaluateOptionsOf(request), request.origin, done);
    },

    _onSetSidebarPage(request) {
      paneOf(request).setPage({ origin: request.origin, url: request.address('page') });
    },
  } satisfies Partial<Handlers>;
}
