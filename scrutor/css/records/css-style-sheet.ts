/*
 * Asks the backend for a sheet by its id and turns the rules in the reply into parsed records, or
 * hands the caller null.
 */
import { CSSAgent } from '../../protocol/agents.ts';
import { recordOf, recordsOf, type Unread } from '../../protocol/foreign.ts';
import { CSSRule } from './css-rule.ts';
import type { RulePayload } from './payloads.ts';

/** All rules of one sheet, as they were when it was asked for. */
export class CSSStyleSheet {
  readonly rules: readonly CSSRule[];

  constructor(
    readonly id: string,
    rules: Unread<RulePayload>[],
  ) {
    this.rules = rules.map(rule => CSSRule.parsePayload(rule));
  }

  static createForId(styleSheetId: string, callback: (styleSheet: CSSStyleSheet | null) => void): void {
    CSSAgent.getStyleSheet(styleSheetId, (error, styleSheet) => {
      // This runs before the error is looked at, so it has to bear a reply without a sheet. An
      // empty list of rules still makes a sheet.
      const rules = recordsOf<RulePayload>(recordOf<{ rules: RulePayload[] }>(styleSheet).rules);
      callback(!error && rules ? new CSSStyleSheet(styleSheetId, rules) : null);
    });
  }
}
