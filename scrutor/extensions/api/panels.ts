import { Commands, Events, type OpenResourceMessage, SearchAction } from '../messages.ts';
import { type Callback, evaluateOptionsField, extractCallbackArgument } from './arguments.ts';
import { createEventSink } from './event-sink.ts';
import type { ExtensionServerClient } from './extension-server-client.ts';
import { createResource } from './inspected-window.ts';

export function createPanels(client: ExtensionServerClient) {
  const elements = createPanelWithSidebar(client, 'elements');
  const sources = createPanelWithSidebar(client, 'sources');
  /** Set while the page answers a click on a link. */
  let userAction = false;

  return {
    get elements() {
      return elements;
    },

    get sources() {
      return sources;
    },

    get SearchAction() {
      return SearchAction;
    },

    applyStyleSheet(styleSheet: string): void {
      client.sendRequest({ command: Commands.ApplyStyleSheet, styleSheet });
    },

    /** The callback gets the panel, and whether the front-end has made it. */
    create(title: string, icon: string, page: string, callback?: Callback): void {
      const id = `extension-panel-${client.nextObjectId()}`;
      const reply = (status: unknown) =>
        callback!(
          createPanel(client, id, () => userAction),
          status,
        );
      client.sendRequest({ command: Commands.CreatePanel, id, title, icon, page }, callback && reply);
    },

    /** The callback gets a resource and a line, which counts from 1. Without one, links are no longer opened. */
    setOpenResourceHandler(callback?: Callback | null): void {
      const hadHandler = client.hasHandler(Events.OpenResource);
      if (!callback) client.unregisterHandler(Events.OpenResource);
      else {
        client.registerHandler<OpenResourceMessage>(Events.OpenResource, ({ resource, lineNumber }) => {
          userAction = true;
          try {
            callback(createResource(client, resource), lineNumber);
          } finally {
            userAction = false;
          }
        });
      }
      const handlerPresent = Boolean(callback);
      if (handlerPresent !== hadHandler)
        client.sendRequest({ command: Commands.SetOpenResourceHandler, handlerPresent });
    },

    openResource(url: string, lineNumber?: number, callback?: Callback): void {
      client.sendRequest({ command: Commands.OpenResource, url, lineNumber }, callback);
    },
  };
}

function createPanelWithSidebar(client: ExtensionServerClient, hostPanelName: string) {
  return {
    onSelectionChanged: createEventSink(client, Events.PanelObjectSelected + hostPanelName),

    /** The callback gets a pane, whatever the front-end has answered. */
    createSidebarPane(title: string, callback?: Callback): void {
      const id = `extension-sidebar-${client.nextObjectId()}`;
      client.sendRequest(
        { command: Commands.CreateSidebarPane, panel: hostPanelName, id, title },
        callback && (() => callback(createSidebarPane(client, id))),
      );
    },
  };
}

function createView(client: ExtensionServerClient, id: string) {
  return {
    /** Listeners get the window of the view's page, if it shows one. */
    onShown: createEventSink(client, Events.ViewShown + id, (fire, frameIndex: unknown) =>
      typeof frameIndex === 'number' ? fire(window.parent.frames[frameIndex]) : fire(),
    ),
    onHidden: createEventSink(client, Events.ViewHidden + id),
  };
}

function createPanel(client: ExtensionServerClient, id: string, isUserAction: () => boolean) {
  return {
    ...createView(client, id),
    onSearch: createEventSink(client, Events.PanelSearch + id),

    createStatusBarButton(icon: string, tooltip: string, disabled?: boolean) {
      const buttonId = `button-${client.nextObjectId()}`;
      const look = { icon, tooltip, disabled: Boolean(disabled) };
      client.sendRequest({ command: Commands.CreateStatusBarButton, panel: id, id: buttonId, ...look });
      return createButton(client, buttonId);
    },

    /** Does nothing outside the page's handler of links. */
    show(): void {
      if (isUserAction()) client.sendRequest({ command: Commands.ShowPanel, id });
    },
  };
}

function createButton(client: ExtensionServerClient, id: string) {
  return {
    onClicked: createEventSink(client, Events.ButtonClicked + id),

    /** Icon and tooltip stay when they are left out; the button is then enabled. */
    update(icon?: string, tooltip?: string, disabled?: boolean): void {
      client.sendRequest({ command: Commands.UpdateButton, id, icon, tooltip, disabled: Boolean(disabled) });
    },
  };
}

function createSidebarPane(client: ExtensionServerClient, id: string) {
  return {
    ...createView(client, id),

    setHeight(height: string): void {
      client.sendRequest({ command: Commands.SetSidebarHeight, id, height });
    },

    /** Takes a title, options and a callback; the callback may come early. */
    setExpression(expression: string, ...rest: unknown[]): void {
      const callback = extractCallbackArgument(rest);
      const [rootTitle, evaluateOptions] = callback ? rest.slice(0, -1) : rest;
      const fields = {
        expression,
        rootTitle,
        evaluateOnPage: true,
        ...evaluateOptionsField(evaluateOptions),
      };
      client.sendRequest({ command: Commands.SetSidebarContent, id, ...fields }, callback);
    },

    setObject(jsonObject: unknown, rootTitle?: string, callback?: Callback): void {
      client.sendRequest(
        { command: Commands.SetSidebarContent, id, expression: jsonObject, rootTitle },
        callback,
      );
    },

    setPage(page: string): void {
      client.sendRequest({ command: Commands.SetSidebarPage, id, page });
    },
  };
}
