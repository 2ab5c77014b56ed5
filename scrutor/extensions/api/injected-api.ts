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
import { ExtensionServerClient, frameThatRegisters } from './extension-server-client.ts';
import { createInspectedWindow } from './inspected-window.ts';
import { listenForGood } from './listen-for-good.ts';
import { createNetwork } from './network.ts';
import { createPanels } from './panels.ts';

export type ScrutorExtensionAPI = ReturnType<typeof injectedExtensionAPI>;

export function injectedExtensionAPI(injectedScriptId: unknown) {
  const client = new ExtensionServerClient(injectedScriptId);
  for (const type of ['keydown', 'keypress'] as const)
    listenForGood(document, type, event => forwardKeyboardEvent(client, event as KeyboardEvent));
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
  let isPressed = false;
  listenForGood(document, 'focusout', ({ target }) => {
    left = target instanceof HTMLElement ? target : undefined;
    // What the user leaves within the page is not followed by the window's own event.
    setTimeout(() => {
      left = undefined;
    });
  });
  listenForGood(window, 'blur', () => {
    toReturnTo = left;
  });
  // This page hears nothing when its user comes to a frame within it, and leaves from there.
  listenForGood(window, 'message', event => {
    const frame = frameThatRegisters(event as MessageEvent);
    frame?.addEventListener('blur', () => {
      toReturnTo = frame.frameElement as HTMLElement;
    });
  });
  // A press gives this window the focus, and leaves it where it is: somebody selects a text there, say.
  listenForGood(window, 'mousedown', () => {
    isPressed = true;
    setTimeout(() => {
      isPressed = false;
    });
  });
  const isNowhere = () => document.hasFocus() && document.activeElement === document.body;
  listenForGood(window, 'focus', () => {
    if (isPressed || document.activeElement !== document.body) return;
    const inner = toReturnTo instanceof HTMLIFrameElement ? toReturnTo.contentWindow : null;
    // The browser gives it to no other window while it tells this one.
    if (inner) setTimeout(() => isNowhere() && inner.focus());
    else toReturnTo?.focus({ preventScroll: true });
  });
}

/** So that the front-end's shortcuts work while the page has the focus. The page still gets the key. */
function forwardKeyboardEvent(client: ExtensionServerClient, event: KeyboardEvent): void {
  // What a browser fires as it fills in a form has no key.
  if (!event.key) return;
  const keyIdentifier = shortcutIdentifierOf(event);
  if (!isForwardedKey(keyIdentifier, event)) return;
  if (isAnsweredEverywhere(event)) event.preventDefault();
  const { type: eventType, ctrlKey, altKey, shiftKey, metaKey, location } = event;
  const command = Commands.ForwardKeyboardEvent;
  client.sendRequest({ command, eventType, ctrlKey, altKey, shiftKey, metaKey, keyIdentifier, location });
}

const brackets = new Map([
  ['BracketLeft', 'U+005B'],
  ['BracketRight', 'U+005D'],
]);

/**
 * The front-end knows some shortcuts by the key's place, which the identifier would lose: the brackets, unless the
 * browser zooms with the key that is there, and on a layout without Latin letters also those. With Alt, keys type
 * characters of their own.
 */
function shortcutIdentifierOf(event: KeyboardEvent): string {
  const { key, code, ctrlKey, metaKey, altKey } = event;
  if (altKey || !(ctrlKey || metaKey)) return keyIdentifierOf(event);
  const bracket = ['+', '='].includes(key) ? undefined : brackets.get(code);
  const keyCode = keyCodeOf(event);
  const isLetter = keyCode >= 65 && keyCode <= 90;
  return bracket ?? (isLetter ? `U+00${keyCode.toString(16).toUpperCase()}` : keyIdentifierOf(event));
}

/** By key number. With Ctrl, or Cmd on a Mac, and maybe Shift: find, find next, reload, zoom. */
const commandKeys = [...'FGR'].map(letter => letter.charCodeAt(0)).concat(107, 109, 187, 189);
/** Not with Shift: open a file, reset the zoom. */
const plainCommandKeys = [...'OP0'].map(character => character.charCodeAt(0)).concat(96);

/**
 * Whether the front-end answers to the key whichever panel is there. The browser must not do so as well: where it
 * reloads or goes back, the front-end is lost with all that it has captured.
 */
function isAnsweredEverywhere(event: KeyboardEvent): boolean {
  const { key, ctrlKey, metaKey, altKey, shiftKey } = event;
  const isMac = navigator.userAgent.includes('Mac OS X');
  if (key === 'F1' || key === 'F5') return key === 'F1' || !isMac;
  const hasCommandKey = isMac ? metaKey && !ctrlKey : ctrlKey && !metaKey;
  if (!hasCommandKey || altKey) return false;
  const keyCode = keyCodeOf(event);
  if (commandKeys.includes(keyCode)) return true;
  const isBracket = [...brackets.values()].includes(shortcutIdentifierOf(event));
  return !shiftKey && (isBracket || plainCommandKeys.includes(keyCode));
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
