import { CSSAgent } from '../../protocol/agents.ts';
import { recordOf, recordsOf } from '../../protocol/foreign.ts';
import { CSSRule } from './css-rule.ts';
import type { RulePayload } from './payloads.ts';

/** All rules of one sheet, as they were when it was asked for. */
export class CSSStyleSheet {
  readonly rules: readonly CSSRule[];

  constructor(
    readonly id: string,
    rules: Partial<RulePayload>[],
  ) {
    this.rules = rules.map(rule => CSSRule.parsePayload(rule));
  }

  static createForId(styleSheetId: string, callback: (styleSheet: CSSStyleSheet | null) => void): void {
    CSSAgent.getStyleSheet(styleSheetId, (error, styleSheet?: { rules: unknown }) => {
      const rules = recordsOf<RulePayload>(recordOf(styleSheet).rules);
      callback(!error && rules ? new CSSStyleSheet(styleSheetId, rules) : null);
    });
  }
}
