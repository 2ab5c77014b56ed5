import { createChild, createElementWithClass } from '../foundation/page/elements.ts';
import { consume } from '../foundation/page/events.ts';
import { trimEnd } from '../foundation/text/text.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import type { ObjectHandle } from '../runtime/objects/object-handle.ts';
import { RemoteObject } from '../runtime/objects/remote-object.ts';
import type { RemoteObjectProperty } from '../runtime/objects/remote-object-property.ts';
import { setWholeText } from '../ui/text/whole-text.ts';
import { createSpansForNodeTitle } from './node-title.ts';
import './formatted-values.css';

/** A row of a million characters, as bodies may hold, takes the browser seconds to minutes to lay out. */
const shownCharacters = 10_000;

type ReadCallback = (value: RemoteObject | null, wasThrown: boolean) => void;

export function createNameElement(property: RemoteObjectProperty<ObjectHandle>): HTMLElement {
  const element = createElementWithClass('span', 'name');
  writeName(element, property.name);
  element.classList.toggle('dimmed', !property.enumerable);
  element.classList.toggle('properties-accessor-property-name', property.isAccessorProperty());
  return element;
}

/** Quotes a name whose ends could not be seen otherwise, and keeps it on one line. */
export function writeName(element: HTMLElement, name: string): void {
  writeInOneLine(element, /^\s|\s$|^$|\n/.test(name) ? `"${name}"` : name);
}

/** Copied, the text has its lines again, and the rest of what is `shown`. */
export function writeInOneLine(element: HTMLElement, text: string, shown = text): void {
  element.textContent = shown.replaceAll('\n', '↵');
  setWholeText(element, text);
}

export function createSeparator(): HTMLElement {
  const element = createElementWithClass('span', 'separator');
  element.textContent = ': ';
  return element;
}

export function createValueElement(value: ObjectHandle, wasThrown: boolean): HTMLElement {
  const { type, subtype, description } = value;
  const element = createElementWithClass('span', `value console-formatted-${subtype ?? type}`);
  if (subtype === 'node' && description && !wasThrown && value instanceof RemoteObject) {
    createSpansForNodeTitle(element, description);
    element.addEventListener('mouseenter', () => value.highlightAsDOMNode());
    element.addEventListener('mouseleave', () => value.hideDOMNodeHighlight());
    return element;
  }
  element.title = description;
  if (wasThrown) {
    element.classList.add('error');
    element.textContent = `[Exception: ${description}]`;
    return element;
  }
  if (type === 'string') {
    writeInOneLine(element, `"${description}"`, `"${trimEnd(description, shownCharacters)}"`);
    return element;
  }
  if (type === 'function') {
    element.textContent = trimEnd(/.*/.exec(description)![0].trimEnd(), shownCharacters);
    return element;
  }
  element.textContent = description;
  return element;
}

/** What a value is edited as: an expression that has it, where what is shown is none. */
export function expressionFor({ type, description }: ObjectHandle): string | undefined {
  if (type === 'string') return JSON.stringify(description);
  return type === 'function' ? description : undefined;
}

export function createUnreadableValueElement(): HTMLElement {
  const element = createElementWithClass('span', 'console-formatted-undefined');
  element.textContent = UIString('<unreadable>');
  element.title = UIString('No property getter');
  return element;
}

/** Reading a property may change the page, so that it waits for a click on this. */
export function createRemoteObjectAccessorPropertySpan(
  object: RemoteObject,
  propertyPath: string[],
  callback: ReadCallback,
): HTMLElement {
  const root = document.createElement('span');
  const button = createChild(root, 'span', 'properties-calculate-value-button');
  button.textContent = UIString('(...)');
  button.title = UIString('Invoke property getter');
  button.addEventListener('click', event => {
    consume(event);
    object.getProperty(propertyPath, callback);
  });
  return root;
}
