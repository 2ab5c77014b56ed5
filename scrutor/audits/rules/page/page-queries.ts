import { CSSStyleSheet } from '../../../css/records/css-style-sheet.ts';
import { CSSStyleSheetHeader } from '../../../css/records/css-style-sheet-header.ts';
import type { HeaderPayload } from '../../../css/records/payloads.ts';
import type { DOMDocument, DOMNode } from '../../../dom/dom-node.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import { CSSAgent } from '../../../protocol/agents.ts';
import { recordsOf } from '../../../protocol/foreign.ts';
import { answerOf, answersOf, type Steps } from '../../steps.ts';

export interface LoadedSheet {
  header: CSSStyleSheetHeader;
  sheet: CSSStyleSheet;
}

export function requestDocument(): Steps<DOMDocument | undefined> {
  return answerOf(answered => Velsor.domAgent.requestDocument(answered));
}

/** None when the backend refuses. A node that has gone by the time of the reply is left out. */
export function* queryAll(document: DOMDocument, selector: string): Steps<DOMNode[] | undefined> {
  const nodeIds = yield* answerOf<number[] | undefined>(answered =>
    Velsor.domAgent.querySelectorAll(document.id, selector, answered),
  );
  return nodeIds?.flatMap(id => Velsor.domAgent.nodeForId(id) ?? []);
}

/** In the backend's order, without those that it refuses. */
export function* loadStyleSheets(isWanted: (header: CSSStyleSheetHeader) => boolean): Steps<LoadedSheet[]> {
  const payloads = yield* answerOf<unknown>(answered =>
    CSSAgent.getAllStyleSheets((error, headers: unknown) => answered(error ? undefined : headers)),
  );
  const headers = (recordsOf<HeaderPayload>(payloads) ?? [])
    .map(payload => new CSSStyleSheetHeader(payload))
    .filter(isWanted);
  const sheets = yield* answersOf(
    headers.map(({ id }) => id),
    CSSStyleSheet.createForId,
  );
  return sheets.flatMap((sheet, index) => (sheet ? { header: headers[index], sheet } : []));
}
