import { CSSStyleSheet } from '../../../css/records/css-style-sheet.ts';
import { CSSStyleSheetHeader } from '../../../css/records/css-style-sheet-header.ts';
import type { HeaderPayload } from '../../../css/records/payloads.ts';
import type { DOMDocument, DOMNode } from '../../../dom/dom-node.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import { CSSAgent } from '../../../protocol/agents.ts';
import { recordsOf } from '../../../protocol/foreign.ts';
import type { AuditRuleResult } from '../../results/audit-results.ts';
import { answerOf, answersOf, type Steps } from '../../steps.ts';

export interface LoadedSheet {
  header: CSSStyleSheetHeader;
  sheet: CSSStyleSheet;
}

/** None when the backend refuses, which is noted in the result. */
export function* requestDocument(result: AuditRuleResult): Steps<DOMDocument | undefined> {
  const document = yield* answerOf<DOMDocument | undefined>(answered =>
    Velsor.domAgent.requestDocument(answered),
  );
  if (!document) result.lacksAnswers = true;
  return document;
}

/** None when the backend refuses, which is noted in the result. A node that has gone by the time of the reply is left out. */
export function* queryAll(
  document: DOMDocument,
  selector: string,
  result: AuditRuleResult,
): Steps<DOMNode[] | undefined> {
  const nodeIds = yield* answerOf<number[] | undefined>(answered =>
    Velsor.domAgent.querySelectorAll(document.id, selector, answered),
  );
  if (!nodeIds) result.lacksAnswers = true;
  return nodeIds?.flatMap(id => Velsor.domAgent.nodeForId(id) ?? []);
}

/** In the backend's order, without those that it refuses, which is noted in the result. */
export function* loadStyleSheets(
  isWanted: (header: CSSStyleSheetHeader) => boolean,
  result: AuditRuleResult,
): Steps<LoadedSheet[]> {
  const payloads = yield* answerOf<unknown>(answered =>
    CSSAgent.getAllStyleSheets((error, headers: unknown) => answered(error ? undefined : headers)),
  );
  const records = recordsOf<HeaderPayload>(payloads);
  const headers = (records ?? []).map(payload => new CSSStyleSheetHeader(payload)).filter(isWanted);
  const sheets = yield* answersOf(
    headers.map(({ id }) => id),
    CSSStyleSheet.createForId,
  );
  if (!records || sheets.includes(null)) result.lacksAnswers = true;
  return sheets.flatMap((sheet, index) => (sheet ? { header: headers[index], sheet } : []));
}
