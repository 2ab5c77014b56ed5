/**
 * What the pages of extensions get as `velsor`. This folder never runs in the front-end: it is bundled into one
 * text, which the host runs in their frames.
 *
 * Its objects are records of closures: ids and listeners stay private, and an operation still works when it has
 * been taken off its object.
 */
import { keyCodeOf, keyIdentifierOf } from '../../foundation/page/keys.ts';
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
  const keyIdentifier = identifierByNumber(event);
  if (!isForwardedKey(keyIdentifier, event)) return;
  if (isAnsweredEverywhere(event)) event.preventDefault();
  const { type: eventType, ctrlKey, altKey, shiftKey, metaKey, location } = event;
  const command = Commands.ForwardKeyboardEvent;
  client.sendRequest({ command, eventType, ctrlKey, altKey, shiftKey, metaKey, keyIdentifier, location });
}

/**
 * On a layout without Latin letters, shortcuts go by the key's place, which the identifier would lose. With Alt, keys
 * type characters of their own.
 */
function identifierByNumber(event: KeyboardEvent): string {
  const keyCode = keyCodeOf(event);
  const isCommand = (event.ctrlKey || event.metaKey) && !event.altKey;
  const isLetter = keyCode >= 65 && keyCode <= 90;
  return isCommand && isLetter ? `U+00${keyCode.toString(16).toUpperCase()}` : keyIdentifierOf(event);
}

/** With Ctrl, or Cmd on a Mac, and maybe Shift: find, find next, reload, zoom. */
const commandKeys = [...'FGR'].map(letter => letter.charCodeAt(0)).concat(107, 109, 187, 189);
/** Not with Shift: open a file, reset the zoom. */
const plainCommandKeys = [...'OP0'].map(character => character.charCodeAt(0)).concat(96);

/**
 * Whether the front-end answers to the key whichever panel is there. The browser must not do so as well: its reload
 * would throw away the front-end with all that it has captured.
 */
function isAnsweredEverywhere(event: KeyboardEvent): boolean {
  const { ctrlKey, metaKey, altKey, shiftKey } = event;
  const isMac = navigator.userAgent.includes('Mac OS X');
  if (event.key === 'F5') return !isMac;
  const hasCommandKey = isMac ? metaKey && !ctrlKey : ctrlKey && !metaKey;
  if (!hasCommandKey || altKey) return false;
  const keyCode = keyCodeOf(event);
  return commandKeys.includes(keyCode) || (!shiftKey && plainCommandKeys.includes(keyCode));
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
