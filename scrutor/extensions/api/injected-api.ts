/**
 * What the pages of extensions get as `velsor`. This folder never runs in the front-end: it is bundled into one
 * text, which the host runs in their frames.
 *
 * Its objects are records of closures: ids and listeners stay private, and an operation still works when it has
 * been taken off its object.
 */
import { keyIdentifierOf } from '../../foundation/page/keys.ts';
import { Commands, ConsoleSeverity, Events, isForwardedKey } from '../messages.ts';
import { type Callback, defineDeprecatedProperty } from './arguments.ts';
import { createAudits } from './audits.ts';
import { createEventSink } from './event-sink.ts';
import { ExtensionServerClient } from './extension-server-client.ts';
import { createInspectedWindow } from './inspected-window.ts';
import { createNetwork } from './network.ts';
import { createPanels } from './panels.ts';

export type ScrutorExtensionAPI = ReturnType<typeof injectedExtensionAPI>;

export function injectedExtensionAPI(injectedScriptId: unknown) {
  const client = new ExtensionServerClient(injectedScriptId);
  for (const type of ['keydown', 'keypress'] as const)
    document.addEventListener(type, event => forwardKeyboardEvent(client, event));
  keepFocusedElement();
  const root = {
    audits: createAudits(client),
    inspectedWindow: createInspectedWindow(client),
    panels: createPanels(client),
    network: createNetwork(client),
  };
  return Object.assign(defineDeprecatedProperty(root, 'velsor', 'resources', 'network'), {
    timeline: { onEventRecorded: createEventSink(client, Events.TimelineEventRecorded) },
    console: createConsole(client),
  });
}

/**
 * When the front-end takes the focus, for its find bar say, the browser forgets which element of this page had it.
 * That one gets it again with the page.
 */
function keepFocusedElement(): void {
  let left: HTMLElement | undefined;
  let toReturnTo: HTMLElement | undefined;
  document.addEventListener('focusout', ({ target }) => {
    left = target instanceof HTMLElement ? target : undefined;
    // What the user leaves within the page is not followed by the window's own event.
    setTimeout(() => {
      left = undefined;
    });
  });
  window.addEventListener('blur', () => {
    toReturnTo = left;
  });
  window.addEventListener('focus', () => {
    if (document.activeElement === document.body) toReturnTo?.focus({ preventScroll: true });
  });
}

/** So that the front-end's shortcuts work while the page has the focus. The page still gets the key. */
function forwardKeyboardEvent(client: ExtensionServerClient, event: KeyboardEvent): void {
  // What a browser fires as it fills in a form has no key.
  if (!event.key) return;
  const keyIdentifier = keyIdentifierOf(event);
  if (!isForwardedKey(keyIdentifier, event)) return;
  const { type: eventType, ctrlKey, altKey, shiftKey, metaKey, location } = event;
  const command = Commands.ForwardKeyboardEvent;
  client.sendRequest({ command, eventType, ctrlKey, altKey, shiftKey, metaKey, keyIdentifier, location });
}

function createConsole(client: ExtensionServerClient) {
  return {
    onMessageAdded: createEventSink(client, Events.ConsoleMessageAdded),

    getMessages(callback?: Callback): void {
      client.sendRequest({ command: Commands.GetConsoleMessages }, callback);
    },

    addMessage(severity: string, text: string, url?: string, line?: number): void {
      client.sendRequest({ command: Commands.AddConsoleMessage, severity, text, url, line });
    },

    get Severity() {
      return ConsoleSeverity;
    },
  };
}
