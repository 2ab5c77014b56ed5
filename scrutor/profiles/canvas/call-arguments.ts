/*
 * Builds the span that shows one argument of a canvas call, and notes on it what its popover
 * needs. Enum names, strings and other values are each written in their own way. The popover is
 * either given its value here, suppressed, or left to ask the backend.
 */
import './call-arguments.css';
import { createElementWithClass } from '../../foundation/page/elements.ts';
import { trimMiddle } from '../../foundation/text/text.ts';
import { RemoteObject } from '../../runtime/objects/remote-object.ts';
import { setWholeText } from '../../ui/text/whole-text.ts';
import type { CallArgument } from './trace-log.ts';

/** A value in one of the two grids, with what a click or a resting pointer needs to know of it. */
export interface ArgumentElement extends HTMLSpanElement {
  resourceId?: string;
  /** What the popover shows; without it the backend is asked. */
  popoverValue?: RemoteObject;
  /** The text says it all. */
  suppressPopover?: boolean;
  /** The place among the arguments of its call. */
  argumentIndex?: number;
}

/**
 * Serves both as the length to trim to and as the limit for going without a popover, so that
 * trimmed text can be read in full.
 */
const maxStringLength = 150;
const kindsWithoutPopover = ['null', 'undefined', 'boolean', 'number'];

export const CanvasProfileDataGridHelper = { createCallArgumentElement, createEnumValueElement };

function createCallArgumentElement(argument: CallArgument): ArgumentElement {
  const { enumName, description, type, resourceId } = argument;
  // For an enum the description holds the number: the name TRIANGLES with the description "4"
  // shows TRIANGLES, and 4 in the popover.
  if (enumName) return createEnumValueElement(enumName, Number(description));
  const element: ArgumentElement = createElementWithClass('span', 'canvas-call-argument');
  if (type === 'string') writeString(element, description);
  else writeValue(element, argument);
  if (resourceId) {
    element.classList.add('canvas-formatted-resource');
    element.resourceId = resourceId;
  }
  return element;
}

function createEnumValueElement(enumName: string, enumValue: number): ArgumentElement {
  const element: ArgumentElement = createElementWithClass(
    'span',
    'canvas-call-argument canvas-formatted-number',
  );
  element.textContent = enumName;
  element.popoverValue = RemoteObject.fromPrimitiveValue(enumValue);
  return element;
}

function writeString(element: ArgumentElement, text: string): void {
  const content = createElementWithClass('span', 'canvas-formatted-string');
  content.textContent = trimMiddle(text, maxStringLength);
  setWholeText(content, text);
  // The quotes stay outside the content span, whose whole text is the bare string.
  element.append('"', content, '"');
  // A string of 150 characters on one line needs no popover; one of 151, or a short one with a
  // line break, gets the full text there.
  element.suppressPopover = text.length <= maxStringLength && !/[\r\n]/.test(text);
  if (!element.suppressPopover) element.popoverValue = RemoteObject.fromPrimitiveValue(text);
}

function writeValue(
  element: ArgumentElement,
  { type, subtype, description, remoteObject }: CallArgument,
): void {
  // The subtype goes first because null has the type "object" and is told apart only by its
  // subtype. With neither, the element gets no class and its popover is not suppressed.
  const kind = subtype ?? type;
  if (kind) {
    element.classList.add(`canvas-formatted-${kind}`);
    element.suppressPopover = kindsWithoutPopover.includes(kind);
  }
  element.textContent = description;
  if (remoteObject) element.popoverValue = RemoteObject.fromPayload(remoteObject);
}
