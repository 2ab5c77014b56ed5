import { createChild, createElementWithClass, enableStyleClass } from '../../../foundation/page/elements.ts';
import { bytesToString, secondsToString } from '../../../foundation/text/numbers.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import { textWidth } from '../../../grids/table/columns/text-width.ts';
import type { NetworkRequest } from '../../../network/request/network-request.ts';
import { Linkifier } from '../../../ui/link/linkifier.ts';
import { linkifyRequestAsNode, linkifyResourceAsNode, type ResourceLink } from '../../../ui/link/links.ts';
import { wholeTextOf } from '../../../ui/text/whole-text.ts';
import { showPreview } from './image-previews.ts';
import type { NetworkDataGridNode } from './network-data-grid-node.ts';

/** Writes what a column shows of a row's request, over what the cell showed before. */
export type CellWriter = (cell: HTMLElement, row: NetworkDataGridNode) => void;

/**
 * Marks a cell whose lines fit into that many pixels. All others are clipped, and each clip costs the browser work
 * in every frame of a scroll: a third of the whole, if every cell had one.
 */
export function markShort(cell: HTMLElement, width: number): void {
  let isShort = true;
  /** The width of the line so far. A mark splits a line into several nodes; a block begins a new line. */
  let used = 0;
  for (let piece = cell.firstChild; piece && isShort; piece = piece.nextSibling) {
    if (piece instanceof HTMLDivElement) used = 0;
    used += textWidth(piece.textContent!);
    // The text of a live link may grow at any time.
    isShort = used < width && !(piece as ResourceLink).uiSourceCode;
  }
  enableStyleClass(cell, 'short', isShort);
}

/** Writes a cell's two lines and its tooltip. Nodes that are there are used again, which makes scrolling fast. */
export function writeText(cell: HTMLElement, text: string, subtitle = '', title = text): void {
  if (!(cell.firstChild instanceof Text)) cell.replaceChildren(new Text());
  const line = cell.firstChild as Text;
  setText(line, text);
  const second = line.nextSibling;
  if (!subtitle) second?.remove();
  else if (second) setText(second.firstChild as Text, subtitle);
  else addSubtitle(cell, subtitle);
  setTitle(cell, title);
}

/** A cell's lines side by side, or the first one. */
export function textToCopy(cell: Element, hasSecondLine: boolean): string {
  const subtitle = cell.querySelector('.network-cell-subtitle')?.textContent ?? '';
  const text = wholeTextOf(cell);
  const line = text.slice(0, text.length - subtitle.length);
  return hasSecondLine && subtitle ? `${line} ${subtitle}` : line;
}

function setText(node: Text, text: string): void {
  if (node.data !== text) node.data = text;
}

function setTitle(cell: HTMLElement, title: string): void {
  if (cell.title !== title) cell.title = title;
}

/** The second line of a cell in a large row. */
function addSubtitle(cell: HTMLElement, text: string): void {
  createChild(cell, 'div', 'network-cell-subtitle').append(text);
}

/** A dimmed cell shows a state in place of a value. */
function dim(cell: HTMLElement, isDim: boolean): void {
  enableStyleClass(cell, 'network-dim-cell', isDim);
}

/** Icon, name and path. The first match of what the row has to mark is marked, in the name if it has one. */
export function writeName(cell: HTMLElement, { request, patternToMark: pattern }: NetworkDataGridNode): void {
  if (!cell.firstChild) {
    cell.append(createElementWithClass('div', 'icon'), '');
    addSubtitle(cell, '');
  }
  const icon = cell.firstElementChild as HTMLElement;
  showPreview(icon, request);
  const inName = pattern?.exec(request.name());
  const inPath = inName ? undefined : pattern?.exec(request.path());
  writeLine(icon.nextSibling as Text, request.name(), inName);
  writeLine(cell.lastElementChild!.firstChild as Text, request.path(), inPath);
  setTitle(cell, request.url);
}

/** A line is one text node, or two with a mark between them. A mark that is there is used again. */
function writeLine(line: Text, text: string, match: RegExpExecArray | null | undefined): void {
  let mark = line.nextSibling instanceof HTMLSpanElement ? line.nextSibling : undefined;
  if (!match) {
    mark?.nextSibling?.remove();
    mark?.remove();
    setText(line, text);
    return;
  }
  if (!mark) {
    mark = createElementWithClass('span', 'highlighted-search-result');
    mark.append('');
    line.after(mark, '');
  }
  setText(line, text.slice(0, match.index));
  setText(mark.firstChild as Text, match[0]);
  setText(mark.nextSibling as Text, text.slice(match.index + match[0].length));
}

export function writeStatus(cell: HTMLElement, { request }: NetworkDataGridNode): void {
  enableStyleClass(cell, 'network-cached-status', request.cached);
  const { failedState, statusCode, statusText = '' } = request;
  enableStyleClass(cell, 'network-long-reason', failedState !== undefined && !typeText(request));
  if (failedState) {
    const state = statusCode ? `${statusCode} ${failedState}` : failedState;
    const description = request.localizedFailDescription;
    writeText(cell, state, description, description ? `${state} ${description}` : state);
    dim(cell, true);
  } else if (statusCode) {
    writeText(cell, String(statusCode), statusText, `${statusCode} ${statusText}`);
    dim(cell, request.cached);
  } else {
    writeText(cell, stateWithoutStatus(request));
    dim(cell, true);
  }
}

/**
 * Orders as the cells read: first what has broken off, then the codes, then what has none. All are texts, and nearly
 * all are those of a code, which browsers keep.
 */
export function statusKey(request: NetworkRequest): string {
  const { failedState, statusCode, localizedFailDescription } = request;
  if (failedState) return ['!', failedState, statusCode, localizedFailDescription].join(' ');
  return statusCode ? String(statusCode) : `~${stateWithoutStatus(request)}`;
}

function stateWithoutStatus(request: NetworkRequest): string {
  if (request.parsedURL.isDataURL()) return UIString('(data)');
  if (request.isPingRequest()) return UIString('(ping)');
  return request.finished ? UIString('Finished') : UIString('(pending)');
}

export function typeText(request: NetworkRequest): string {
  return request.mimeType || request.requestContentType() || '';
}

/** In two parts, so that the style sheet can keep what follows the slash in view: that tells types apart. */
export function writeType(cell: HTMLElement, { request }: NetworkDataGridNode): void {
  const type = typeText(request);
  if (!cell.firstChild) {
    const line = createChild(cell, 'span');
    for (let part = 0; part < 2; part++) createChild(line, 'span').append('');
  }
  const [first, second] = cell.firstChild!.childNodes;
  const cut = type.indexOf('/') + 1;
  setText(first.firstChild as Text, type.slice(0, cut));
  setText(second.firstChild as Text, type.slice(cut));
  setTitle(cell, type);
  dim(cell, !request.mimeType && !request.isPingRequest());
}

/** For a request that a script made, returns what keeps the link up to date; to be reset when the link goes. */
export function writeInitiator(cell: HTMLElement, request: NetworkRequest): Linkifier | undefined {
  const { type, url, source, lineNumber, columnNumber } = request.initiatorInfo;
  dim(cell, type === 'other');
  enableStyleClass(cell, 'network-script-initiated', type === 'script');
  if (type === 'other') {
    writeText(cell, UIString('Other'));
    return undefined;
  }
  if (type === 'redirect') {
    const link = linkifyRequestAsNode(request.redirectSource!);
    link.textContent = source;
    writeLink(cell, link, UIString('Redirect'), url);
    return undefined;
  }
  const line = lineNumber >= 0 ? lineNumber - 1 : undefined;
  if (type === 'parser') {
    const title = line === undefined ? url : `${url}:${lineNumber}`;
    writeLink(cell, linkifyResourceAsNode(url, line), UIString('Parser'), title);
    return undefined;
  }
  const linkifier = new Linkifier();
  const link =
    line === undefined
      ? linkifyResourceAsNode(url)
      : linkifier.linkifyLocation(url, line, Math.max(columnNumber - 1, 0));
  writeLink(cell, link, UIString('Script'), '');
  return linkifier;
}

function writeLink(cell: HTMLElement, link: HTMLElement, subtitle: string, title: string): void {
  link.removeAttribute('title');
  cell.replaceChildren(link);
  cell.title = title;
  addSubtitle(cell, subtitle);
}

export function writeSize(cell: HTMLElement, { request }: NetworkDataGridNode): void {
  if (request.cached) writeText(cell, UIString('(from cache)'));
  else writeText(cell, bytesToString(request.transferSize), bytesToString(request.resourceSize));
  dim(cell, request.cached);
}

/** One that ended without a time shows none. */
export function writeTime(cell: HTMLElement, { request }: NetworkDataGridNode): void {
  const { finished, duration, latency } = request;
  writeText(cell, finished ? timeText(duration) : UIString('Pending'), timeText(latency));
  dim(cell, !finished);
}

function timeText(time: number): string {
  return time < 0 ? '' : secondsToString(time);
}
