import { Piece } from '../../foundation/piece.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { PanelDescriptor } from '../../shell/panel-descriptor.ts';
import type { ClientObjects } from '../server/client-objects.ts';
import type { ExtensionRequest, Handlers } from '../server/extension-request.ts';
import { ExtensionStatus } from '../server/extension-status.ts';
import type { Subscriptions } from '../server/subscriptions.ts';
import { type ButtonLook, ExtensionButton } from '../views/extension-button.ts';
import { ExtensionPanel } from '../views/extension-panel.ts';

/** Tabs of the main window, and the buttons in their status bars. */
export function panelHandlers(objects: ClientObjects, subscriptions: Subscriptions) {
  /** Another load of a page chooses other ids. Panels with one title are told apart by their order. */
  const lastingNames = new Set<string>();
  const freeLastingName = (name: string, number = 1): string => {
    const numbered = `${name} ${number}`;
    return lastingNames.has(numbered) ? freeLastingName(name, number + 1) : numbered;
  };

  return {
    _onCreatePanel(request) {
      const { scrutorView } = Velsor;
      const id = request.required('id', 'string');
      const title = request.required('title', 'string');
      const page = { origin: request.origin, url: request.address('page') };
      if (objects.has(id) || scrutorView.panelDescriptor(id)) return ExtensionStatus.E_EXISTS(id);
      const panel = objects.createFor(request, id, () => new ExtensionPanel(id, page, subscriptions));
      const lastingName = freeLastingName(`${request.origin} ${title}`);
      lastingNames.add(lastingName);
      const piece = Piece.of(() => panel);
      scrutorView.addPanel(new PanelDescriptor(id, title, piece, lastingName));
      request.port.whenGone(() => {
        lastingNames.delete(lastingName);
        scrutorView.removePanel(id);
      });
      return ExtensionStatus.OK();
    },

    _onShowPanel(request) {
      Velsor.scrutorView.showPanel(request.required('id', 'string'));
    },

    _onCreateStatusBarButton(request) {
      const panel = objects.find(request.required('panel', 'string'), request.origin, ExtensionPanel);
      const id = request.required('id', 'string');
      const look = buttonLookOf(request);
      const button = objects.createFor(request, id, () => new ExtensionButton(id, look, subscriptions));
      panel.addStatusBarItem(button.element);
      return ExtensionStatus.OK();
    },

    _onUpdateButton(request) {
      const button = objects.find(request.required('id', 'string'), request.origin, ExtensionButton);
      button.update(buttonLookOf(request));
      return ExtensionStatus.OK();
    },
  } satisfies Partial<Handlers>;
}

function buttonLookOf(request: ExtensionRequest): ButtonLook {
  return {
    iconURL: request.address('icon'),
    tooltip: request.optional('tooltip', 'string'),
    disabled: request.optional('disabled', 'boolean'),
  };
}
