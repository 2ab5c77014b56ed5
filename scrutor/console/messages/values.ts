import { inTime } from '../../foundation/in-time.ts';
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { trimEnd, trimMiddle } from '../../foundation/text/text.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { appendNodeTree } from '../../nodes/node-tree.ts';
import { createSpansForNodeTitle } from '../../objects/node-title.ts';
import {
  createRemoteObjectAccessorPropertySpan,
  writeInOneLine,
  writeName,
} from '../../objects/property-row.ts';
import type { PropertiesCallback } from '../../runtime/objects/object-handle.ts';
import type { RemoteObject } from '../../runtime/objects/remote-object.ts';
import type { ObjectPreview, PropertyPreview } from '../../runtime/objects/remote-payload.ts';
import { linkifyStringAsFragment } from '../../ui/link/links.ts';
import { setWholeText } from '../../ui/text/whole-text.ts';
import type { ConsoleMessageImpl } from './console-message-impl.ts';
import { makeExpandable } from './trees-piece.ts';

/** Longer arrays are shown as objects: their elements are only read when they are opened. */
const maxFlatArrayLength = 100;

/** Characters of a getter's value beside its name. */
const maxGetterValueLength = 100;

/**
 * Draws one value in its colour. Forced, any value takes the form of an object that can be opened; with a
 * preview the first members stand beside it.
 */
export function formatValue(
  message: ConsoleMessageImpl,
  value: RemoteObject,
  forceObjectFormat: boolean,
  includePreview: boolean,
): HTMLElement {
  const kind = forceObjectFormat ? 'object' : (value.subtype ?? value.type);
  const element = createElementWithClass('span', `console-formatted-${kind} source-code`);
  switch (kind) {
    case 'object':
      appendObject(message, element, value, value.description, includePreview);
      break;
    case 'array':
      appendArray(message, element, value);
      break;
    case 'node':
      appendNodeTree(element, value, () => appendObject(message, element, value, value.description, false));
      break;
    case 'string':
      appendString(element, value.description);
      break;
    default:
      element.append(value.description);
  }
  return element;
}

/** Only the text has the colour of texts. */
function appendString(element: HTMLElement, text: string): void {
  element.classList.remove('console-formatted-string');
  const content = createElementWithClass('span', 'console-formatted-string source-code');
  content.append(linkifyStringAsFragment(text));
  element.append('"', content, '"');
}

function appendObject(
  message: ConsoleMessageImpl,
  element: HTMLElement,
  object: RemoteObject,
  description: string,
  includePreview: boolean,
): void {
  const title = document.createElement('span');
  title.append(description);
  const { preview } = object;
  if (includePreview && preview) {
    title.classList.add('console-object-preview');
    if (description) title.append(' ');
    appendPreview(message, title, object, preview);
    if (preview.lossless) {
      element.append(title);
      return;
    }
  }
  element.append(title);
  makeExpandable(title, trees => element.append(trees.createObjectTree(title, object)));
}

function appendPreview(
  message: ConsoleMessageImpl,
  title: HTMLElement,
  object: RemoteObject,
  { properties, overflow }: ObjectPreview,
): void {
  const isArray = object.subtype === 'array';
  title.append(isArray ? '[' : '{');
  for (const [index, property] of properties.entries()) {
    if (index) title.append(', ');
    if (!isArray || property.name !== String(index)) {
      writeName(createChild(title, 'span', 'name'), property.name);
      title.append(': ');
    }
    title.append(formatPreviewedProperty(message, object, [property]));
  }
  if (overflow) createChild(title, 'span').textContent = '…';
  title.append(isArray ? ']' : '}');
}

/** The path leads from the object to the property. */
export function formatPreviewedProperty(
  message: ConsoleMessageImpl,
  object: RemoteObject,
  path: PropertyPreview[],
): HTMLElement {
  const { type, subtype, value } = path.at(-1)!;
  if (type !== 'accessor') return formatPreview(type, subtype, value);
  const names = path.map(({ name }) => name);
  return createGetterButton(message, object, names, false);
}

function formatPreview(type: string, subtype?: string, text = '', shown = text): HTMLElement {
  const element = createElementWithClass('span', `console-formatted-${type}`);
  if (type === 'function') {
    element.textContent = 'function';
  } else if (subtype === 'node' && text) {
    element.classList.add('console-formatted-preview-node');
    createSpansForNodeTitle(element, text);
  } else if (type === 'string') {
    writeInOneLine(element, `"${text}"`, `"${shown}"`);
  } else {
    if (subtype === 'regexp') element.classList.add('console-formatted-string');
    element.textContent = shown;
    setWholeText(element, text);
  }
  return element;
}

function appendArray(message: ConsoleMessageImpl, element: HTMLElement, array: RemoteObject): void {
  const appendClosed = () => appendObject(message, element, array, array.description, false);
  if (message.useArrayPreviewInFormatter(array)) {
    appendObject(message, element, array, '', true);
  } else if (message.isOutdated || array.arrayLength() > maxFlatArrayLength) {
    appendClosed();
  } else {
    const appendFlat: PropertiesCallback<RemoteObject> = properties => {
      if (!properties) {
        appendClosed();
        return;
      }
      const items: HTMLElement[] = [];
      for (const { name, value, getter } of properties) {
        if (!/^\d+$/.test(name)) continue;
        if (getter) items[Number(name)] = createGetterButton(message, array, [name], true);
        else if (value) items[Number(name)] = formatArrayItem(message, value);
      }
      const length = array.arrayLength(items.length);
      if (length > maxFlatArrayLength) appendClosed();
      else appendItems(element, items, length);
    };
    array.getOwnProperties(inTime(appendFlat, appendClosed));
  }
}

/** Arrays inside an array wait to be opened, since they may hold one another. */
function formatArrayItem(message: ConsoleMessageImpl, value: RemoteObject): HTMLElement {
  return formatValue(message, value, value.subtype === 'array', false);
}

/** Holes are counted instead of listed. */
function appendItems(element: HTMLElement, items: HTMLElement[], length: number): void {
  const parts: HTMLElement[] = [];
  let next = 0;
  const closeHole = (end: number) => {
    if (end === next) return;
    const hole = createElementWithClass('span', 'console-formatted-undefined');
    hole.textContent = UIString('undefined × %d', end - next);
    parts.push(hole);
  };
  for (let index = 0; index < length; index++) {
    const item = items[index];
    if (!item) continue;
    closeHole(index);
    parts.push(item);
    next = index + 1;
  }
  closeHole(length);

  element.append('[');
  for (const [index, part] of parts.entries()) element.append(index ? ', ' : '', part);
  element.append(']');
}

/** Reading the value may run code of the page, so that it waits for a click. */
function createGetterButton(
  message: ConsoleMessageImpl,
  object: RemoteObject,
  path: string[],
  isArrayItem: boolean,
): HTMLElement {
  const button = createRemoteObjectAccessorPropertySpan(object, path, (value, wasThrown) => {
    if (!value) return;
    if (wasThrown) {
      const exception = createElementWithClass('span', 'error-message');
      exception.textContent = UIString('<exception>');
      exception.title = value.description;
      button.replaceChildren(exception);
    } else {
      button.replaceChildren(isArrayItem ? formatArrayItem(message, value) : formatGetterValue(value));
    }
  });
  return button;
}

function formatGetterValue({ type, subtype, description }: RemoteObject): HTMLElement {
  const trim = type === 'string' || subtype === 'regexp' ? trimMiddle : trimEnd;
  return formatPreview(type, subtype, description, trim(description, maxGetterValueLength));
}
