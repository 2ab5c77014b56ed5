/*
 * Fills the cells of a request's row. A column's writer is looked up by the column id and gets the
 * cell with the request; a column without a writer shows the response header of that name. Plain
 * cells go through writeText, which replaces content and tooltip, so a subtitle or a longer
 * tooltip has to be added after it. Cells are written over, so a writer that sets a style class
 * also takes it off when the state no longer holds.
 */
import { createChild, createElementWithClass, enableStyleClass } from '../../foundation/page/elements.ts';
import { bytesToString, secondsToString } from '../../foundation/text/numbers.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import { linkifyRequestAsNode, linkifyResourceAsNode } from '../../ui/link/links.ts';

type CellWriter = (cell: HTMLElement, request: NetworkRequest) => void;

/** Writes what a column shows of a request, over what the cell showed before. */
export function writeCell(columnId: string, cell: HTMLElement, request: NetworkRequest): void {
  const write = writers.get(columnId);
  if (write) write(cell, request);
  else writeText(cell, request.responseHeaderValue(columnId) ?? '');
}

/**
 * A cookie list that is undefined leaves its cell blank, while a list without entries reads 0. The
 * writers are function declarations, so they can be named here ahead of their code.
 */
const writers: ReadonlyMap<string, CellWriter> = new Map<string, CellWriter>([
  ['name', writeName],
  ['method', (cell, request) => writeText(cell, request.requestMethod ?? '')],
  ['status', writeStatus],
  ['scheme', (cell, request) => writeText(cell, request.scheme)],
  ['domain', (cell, request) => writeText(cell, request.domain)],
  ['type', writeType],
  ['initiator', writeInitiator],
  ['cookies', (cell, request) => writeText(cell, String(request.requestCookies?.length ?? ''))],
  ['setCookies', (cell, request) => writeText(cell, String(request.responseCookies?.length ?? ''))],
  ['size', writeSize],
  ['time', writeTime],
]);

/**
 * Setting textContent drops whatever the cell held, an earlier subtitle included. An empty
 * subtitle adds no second line.
 */
function writeText(cell: HTMLElement, text: string, subtitle?: string): void {
  cell.textContent = text;
  cell.title = text;
  if (subtitle) addSubtitle(cell, subtitle);
}

/** The second line of a cell in a large row. */
function addSubtitle(cell: HTMLElement, text: string): void {
  createChild(cell, 'div', 'network-cell-subtitle').textContent = text;
}

/** A dimmed cell shows a state in place of a value. */
function dim(cell: HTMLElement, isDim: boolean): void {
  enableStyleClass(cell, 'network-dim-cell', isDim);
}

/** Icons that show their image's body, or will when it has come. */
const previews = new WeakSet<Element>();

/**
 * The icon already in the cell is used again, and with it a preview that has come. The image
 * replaces the icon's content only once it has loaded.
 */
function writeName(cell: HTMLElement, request: NetworkRequest): void {
  const icon = cell.querySelector('.icon') ?? createElementWithClass('div', 'icon');
  // Tested at each write, since the type may become known after the first one. The icon is entered
  // in previews before the body is asked for, so that a write during the load doesn't ask again.
  if (request.type === resourceTypes.Image && !previews.has(icon)) {
    previews.add(icon);
    const image = createElementWithClass('img', 'image-network-icon-preview');
    image.addEventListener('load', () => icon.replaceChildren(image));
    request.populateImageSource(image);
  }
  cell.replaceChildren(icon, request.name());
  addSubtitle(cell, request.path());
  cell.title = request.url;
}

function writeStatus(cell: HTMLElement, request: NetworkRequest): void {
  if (request.failed) {
    const description = request.localizedFailDescription;
    writeText(cell, request.canceled ? UIString('(canceled)') : UIString('(failed)'), description);
    // After writeText, which has set the tooltip to the state alone: "(failed)" becomes "(failed)
    // no route".
    if (description) cell.title += ` ${description}`;
    dim(cell, true);
  } else if (request.statusCode) {
    writeText(cell, String(request.statusCode), request.statusText);
    cell.title = `${request.statusCode} ${request.statusText ?? ''}`;
    dim(cell, request.cached);
  } else {
    writeText(cell, stateWithoutStatus(request));
    dim(cell, true);
  }
}

/**
 * The kind of request goes before its progress: a data URL reads "(data)" whether it has finished
 * or not.
 */
function stateWithoutStatus(request: NetworkRequest): string {
  if (request.parsedURL.isDataURL()) return UIString('(data)');
  if (request.isPingRequest()) return UIString('(ping)');
  return request.finished ? UIString('Finished') : UIString('(pending)');
}

/**
 * Before an answer has named a type, the type of the body that was sent stands in, dimmed: a
 * pending POST of JSON reads application/json.
 */
function writeType(cell: HTMLElement, request: NetworkRequest): void {
  writeText(cell, request.mimeType || request.requestContentType() || '');
  dim(cell, !request.mimeType && !request.isPingRequest());
}

function writeInitiator(cell: HTMLElement, request: NetworkRequest): void {
  const { type, url, source, lineNumber, columnNumber } = request.initiatorInfo;
  dim(cell, type === 'other');
  enableStyleClass(cell, 'network-script-initiated', type === 'script');
  if (type === 'other') {
    writeText(cell, UIString('Other'));
    return;
  }
  const line = lineNumber >= 0 ? lineNumber : undefined;
  if (type === 'redirect') {
    const link = linkifyRequestAsNode(request.redirectSource!);
    link.textContent = source;
    cell.replaceChildren(link);
    cell.title = url;
    addSubtitle(cell, UIString('Redirect'));
    return;
  }
  const link = linkifyResourceAsNode(url, line === undefined ? undefined : line - 1, undefined, '');
  cell.replaceChildren(link);
  if (type === 'parser') {
    cell.title = line === undefined ? url : `${url}:${line}`;
    addSubtitle(cell, UIString('Parser'));
  } else {
    if (columnNumber > 0) link.columnNumber = columnNumber - 1;
    // replaceChildren leaves the tooltip alone, so one from an earlier write is removed here.
    cell.title = '';
    addSubtitle(cell, UIString('Script'));
  }
}

function writeSize(cell: HTMLElement, request: NetworkRequest): void {
  if (request.cached) writeText(cell, UIString('(from cache)'));
  else writeText(cell, bytesToString(request.transferSize), bytesToString(request.resourceSize));
  dim(cell, request.cached);
}

function writeTime(cell: HTMLElement, { duration, latency }: NetworkRequest): void {
  const hasDuration = duration > 0;
  if (!hasDuration) writeText(cell, UIString('Pending'));
  else writeText(cell, secondsToString(duration), latency === -1 ? '' : secondsToString(latency));
  dim(cell, !hasDuration);
}
