import { type Formatters, format } from '../../foundation/text/format.ts';
import { MessageType } from '../../runtime/console/console-message.ts';
import { RemoteObject } from '../../runtime/objects/remote-object.ts';
import { linkifyStringAsFragment } from '../../ui/link/links.ts';
import type { ConsoleMessageImpl } from './console-message-impl.ts';
import { createTable } from './console-table.ts';
import { formatValue } from './values.ts';

type Substitution = RemoteObject | Node;

/**
 * Draws a list of values. When the first one is a text it is the format of the others, except in a result:
 * there it is the value itself. Payloads in the list give way to the objects that are made of them.
 */
export function formatParameters(message: ConsoleMessageImpl, parameters: unknown[]): HTMLElement {
  const body = document.createElement('span');
  if (!parameters.length) return body;
  for (const [index, parameter] of parameters.entries()) parameters[index] = toRemoteObject(parameter);
  let rest = parameters as RemoteObject[];

  const hasFormat = rest[0].type === 'string' && message.type !== MessageType.Result;
  if (hasFormat) {
    const [template, ...values] = rest;
    rest = substitute(message, template.description, values, body);
    if (rest.length) body.append(' ');
  }
  if (message.type === MessageType.Table) {
    body.append(createTable(message, rest[0]));
    return body;
  }
  for (const [index, value] of rest.entries()) {
    if (index) body.append(' ');
    const isText = hasFormat && value.type === 'string';
    body.append(
      isText ? linkifyStringAsFragment(value.description) : formatValue(message, value, false, true),
    );
  }
  return body;
}

function toRemoteObject(value: unknown): RemoteObject {
  if (value instanceof RemoteObject) return value;
  if (value === null) return RemoteObject.fromPayload({ type: 'object', subtype: 'null', value });
  if (typeof value === 'object') return RemoteObject.fromPayload(value);
  return RemoteObject.fromPrimitiveValue(value as string);
}

/** Appends the template with its specifiers replaced, and returns the values that none of them took. */
export function substitute<Value extends Substitution>(
  message: ConsoleMessageImpl,
  template: string,
  values: Value[],
  body: HTMLElement,
): Value[] {
  let styled: HTMLElement | undefined;
  const asValue = (value: Substitution, forceObjectFormat: boolean) =>
    value instanceof RemoteObject ? formatValue(message, value, forceObjectFormat, false) : value;
  const formatters: Formatters<Substitution, unknown> = {
    s: descriptionOf,
    d: value => Math.floor(numberOf(value)),
    i: value => Math.floor(numberOf(value)),
    f: numberOf,
    o: value => asValue(value, false),
    O: value => asValue(value, true),
    c: value => {
      styled = createStyledSpan(descriptionOf(value));
    },
    _: value => (value instanceof Node ? value : undefined),
  };
  const append = (parent: HTMLElement, piece: unknown) => {
    if (piece instanceof Node) parent.append(piece);
    else if (piece !== undefined) parent.append(textIn(styled, String(piece)));
    return parent;
  };
  return format<Substitution, unknown, HTMLElement>(template, values, formatters, body, append)
    .unusedSubstitutions as Value[];
}

function descriptionOf(value: Substitution): string {
  return value instanceof RemoteObject ? value.description : value.textContent!;
}

function numberOf(value: Substitution): number {
  return value instanceof RemoteObject && typeof value.value === 'number' ? value.value : Number.NaN;
}

/** The text in a copy of the element, if there is one. */
function textIn(element: HTMLElement | undefined, text: string): Node {
  const fragment = linkifyStringAsFragment(text);
  if (!element) return fragment;
  const copy = element.cloneNode();
  copy.appendChild(fragment);
  return copy;
}

/** A page may colour its messages, but not move them over other parts of the window. */
const allowedProperties = [
  'background',
  'border',
  'color',
  'font',
  'line',
  'margin',
  'padding',
  'text',
  '-gravik-background',
  '-gravik-border',
  '-gravik-font',
  '-gravik-margin',
  '-gravik-padding',
  '-gravik-text',
];

function createStyledSpan(declarations: string): HTMLElement {
  const span = document.createElement('span');
  span.style.cssText = declarations;
  for (const name of [...span.style]) {
    if (!allowedProperties.some(prefix => name.startsWith(prefix))) span.style.removeProperty(name);
  }
  return span;
}
