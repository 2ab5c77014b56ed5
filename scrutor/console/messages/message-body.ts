/*
 * Turns a console message into page elements: a body, a link to its origin if one can be made, and
 * a list around both when the stack trace is to be seen. `formatMessage` joins the parts; source
 * and type decide whether the body is plain text, formatted parameters or a link to a request.
 * Drawing can change the message, as payloads in its parameters are replaced in place.
 * `isPlainText` builds no elements, so it can be asked before the message is drawn.
 */
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { MessageLevel, MessageSource, MessageType } from '../../runtime/console/console-message.ts';
import {
  isExternalURL,
  linkifyRequestAsNode,
  linkifyStringAsFragmentWithCustomLinkifier,
  linkifyURLAsNode,
} from '../../ui/link/links.ts';
import type { ConsoleMessageImpl } from './console-message-impl.ts';
import { linkClass, linkToFrame, linkToLine, linkToStyleLine } from './message-links.ts';
import { formatParameters, substitute } from './parameters.ts';
import { makeExpandable } from './trees-piece.ts';

/** The elements of a message. */
export interface FormattedMessage {
  /** Holds all the others. */
  element: HTMLElement;
  body: HTMLElement;
  /** Where the message comes from. */
  link?: HTMLElement;
}

export function formatMessage(message: ConsoleMessageImpl): FormattedMessage {
  const text = createElementWithClass('span', 'console-message-text source-code');
  const { source, type } = message;
  if (source === MessageSource.ConsoleAPI && type === MessageType.Clear) text.classList.add('console-info');
  const body = createBody(message);
  const link = createLocationLink(message);
  text.append(body);
  if (link) text.append(' ', link);
  // With a visible trace the outer element is the list and `text` sits inside it; `body` and
  // `link` stay the same elements either way.
  const element = hasVisibleStackTrace(message) ? createStackTrace(message, text) : text;
  return { element, body, link };
}

/** Whether the message is one text and nothing else. It can be searched and copied without its elements. */
export function isPlainText(message: ConsoleMessageImpl): boolean {
  if (message.type !== MessageType.Log || message.url || message.stackTrace?.length) return false;
  // Decided before the parameters are looked at, because `createBody` ignores those of a network
  // message.
  if (message.source === MessageSource.Network) return !message.request();
  return !message.parameters;
}

function createBody(message: ConsoleMessageImpl): HTMLElement {
  const { source, type, parameters, text } = message;
  if (source === MessageSource.ConsoleAPI) return createCallBody(message);
  // A command without a value: its text would be drawn as one.
  if (type === MessageType.Result && !parameters) return spanOf(text);
  // `formatParameters` writes the objects it makes back into the array it gets, so
  // `message.parameters` holds them afterwards; the fallback array is thrown away.
  if (source !== MessageSource.Network) return formatParameters(message, parameters ?? [text]);
  const request = message.request();
  return request ? createRequestBody(message, request) : formatParameters(message, [text]);
}

/** For what the inspected page has asked the console to do. */
function createCallBody(message: ConsoleMessageImpl): HTMLElement {
  const { type, parameters, text } = message;
  switch (type) {
    case MessageType.Trace:
      return formatParameters(message, parameters ?? ['console.trace()']);
    case MessageType.Clear:
      return spanOf(UIString('Console was cleared'));
    case MessageType.Assert:
      // The label takes the place of the format, so a page's own specifiers stay as they are: '%d'
      // and 5 give "Assertion failed: %d 5".
      return formatParameters(message, [UIString('Assertion failed:'), ...(parameters ?? [])]);
    case MessageType.Dir:
      // `%O` forces the object format on the first value; further ones are dropped, or they would
      // be drawn after it.
      return formatParameters(message, ['%O', ...(parameters ?? []).slice(0, 1)]);
    case MessageType.Profile:
      return spanOf(UIString("Profile '%s' started.", text));
    case MessageType.ProfileEnd:
      return createProfileEndBody(message);
    default:
      return formatParameters(message, parameters ?? [text]);
  }
}

function createProfileEndBody(message: ConsoleMessageImpl): HTMLElement {
  const { text } = message;
  const hash = text.lastIndexOf('#');
  // The last '#' parts title and id: 'a#b#3' gives 'a#b' and 3. Without a '#' the index is -1;
  // `Math.max` then keeps the title empty, where `slice(0, -1)` would yield the text less its last
  // character.
  const title = text.slice(0, Math.max(hash, 0));
  const link = linkifyURLAsNode(`gravik-profile://CPU/${text.slice(hash + 1)}`, title);
  const body = document.createElement('span');
  // The text is filled in twice: `%s` first becomes `%_`, which `substitute` then replaces with
  // the link element itself.
  substitute(message, UIString("Profile '%s' finished.", '%_'), [link], body);
  return body;
}

function createRequestBody(message: ConsoleMessageImpl, request: NetworkRequest): HTMLElement {
  message.takePlaceOfInitiator();
  const body = document.createElement('span');
  if (message.level !== MessageLevel.Error) {
    body.append(
      linkifyStringAsFragmentWithCustomLinkifier(message.text, () => linkifyRequestAsNode(request)),
    );
    return body;
  }
  // Errors are put together from the request, not from the message's text: GET, the link, then
  // "404 (Not Found)". A status code of 0 or none is left out.
  const { requestMethod = '', statusCode, statusText = '', failed, localizedFailDescription = '' } = request;
  body.append(`${requestMethod} `, linkifyRequestAsNode(request));
  // An exchange may also break off after its answer has begun.
  if (statusCode) body.append(` ${statusCode} (${statusText})`);
  if (failed) body.append(` ${localizedFailDescription}`);
  return body;
}

function createLocationLink(message: ConsoleMessageImpl): HTMLElement | undefined {
  const { source, stackTrace, url, line, column } = message;
  if (source === MessageSource.Network && !message.request()) {
    return url ? linkifyURLAsNode(url, url, linkClass, isExternalURL(url)) : undefined;
  }
  const frame = stackTrace?.[0];
  // The result is final even when it is undefined: the message's own address is not tried in its
  // place.
  if (frame?.scriptId) return linkToFrame(frame);
  if (!url || url === 'undefined') return undefined;
  return source === MessageSource.CSS ? linkToStyleLine(url, line, column) : linkToLine(url, line, column);
}

function hasVisibleStackTrace({ source, level, type, stackTrace }: ConsoleMessageImpl): boolean {
  // Other messages with a trace, such as warnings, still get the link to their first frame, but no
  // list.
  if (!stackTrace?.length) return false;
  return source === MessageSource.Network || level === MessageLevel.Error || type === MessageType.Trace;
}

function createStackTrace(message: ConsoleMessageImpl, title: HTMLElement): HTMLElement {
  const list = createElementWithClass('ol', 'outline-disclosure');
  // The title is put in at once, so the message can be read before the code for trees has come.
  createChild(list, 'li').append(title);
  makeExpandable(title, trees => trees.growStackTrace(list, title, message));
  return list;
}

function spanOf(text: string): HTMLElement {
  const span = document.createElement('span');
  span.textContent = text;
  return span;
}
