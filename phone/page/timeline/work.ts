import { cartScript, home } from '../../recording/home-page/addresses.ts';
import { homeMarkup } from '../../recording/home-page/markup.ts';
import { cartSource } from '../../recording/home-page/scripts.ts';
import type { StackFrame } from '../../traffic/exchange-events.ts';
import { positionAt } from '../text-position.ts';

/** Something that the page does, before it has a place in time. */
export interface Work {
  type: string;
  data?: object;
  /** About how many milliseconds, without its children. An instant has none. */
  takes?: number;
  /** The script that led to it, the innermost call first. */
  stack?: StackFrame[];
  /** What stays in memory until garbage is collected. */
  leaves?: Partial<Usage>;
  children?: Work[];
}

export interface Usage {
  /** In bytes. */
  heap: number;
  documents: number;
  nodes: number;
  jsEventListeners: number;
}

/** An element as records tell of it. */
export interface Area {
  backendNodeId: number | undefined;
  /** The four corners, clockwise from the top left. */
  quad: number[];
}

export function call(callee: StackFrame, takes: number, children?: Work[], leaves?: Partial<Usage>): Work {
  const data = { scriptName: callee.url, scriptLine: callee.lineNumber };
  return { type: 'FunctionCall', data, takes, children, leaves: { heap: takes * 30_000, ...leaves } };
}

export function dispatch(eventType: string, ...children: Work[]): Work {
  return { type: 'EventDispatch', data: { type: eventType }, takes: 0.1, children };
}

/** With a stack, a script has asked for a size and forced it. The same goes for a layout. */
export function restyle(elementCount: number, stack?: StackFrame[]): Work {
  const children = [{ type: 'InvalidateLayout' }];
  return {
    type: 'RecalculateStyles',
    data: { elementCount },
    takes: 0.3 + elementCount / 150,
    stack,
    children,
  };
}

export function layout({ backendNodeId, quad }: Area, dirtyObjects: number, stack?: StackFrame[]): Work {
  const totalObjects = 2560;
  const partialLayout = dirtyObjects < totalObjects / 2;
  const data = { root: quad, rootNode: backendNodeId, dirtyObjects, totalObjects, partialLayout };
  return { type: 'Layout', data, takes: 0.5 + dirtyObjects / 60, stack };
}

export function paint({ backendNodeId, quad }: Area, takes: number, children?: Work[]): Work {
  return { type: 'Paint', data: { clip: quad, rootNode: backendNodeId }, takes, children };
}

export function decode(url: string, { backendNodeId }: Area, takes: number): Work {
  return { type: 'DecodeImage', data: { url, elementId: backendNodeId }, takes };
}

/** Where a text first stands in the cart's script, as a frame of a stack. */
export function inCart(functionName: string, text: string): StackFrame {
  const { line, column } = positionAt(cartSource, cartSource.indexOf(text));
  return { functionName, url: cartScript, lineNumber: line + 1, columnNumber: column + 1 };
}

/** The same in the home page's own script, whose functions have no names. */
export function inHome(text: string): StackFrame {
  const { line, column } = positionAt(homeMarkup, homeMarkup.indexOf(text));
  return { functionName: '', url: home, lineNumber: line + 1, columnNumber: column + 1 };
}
