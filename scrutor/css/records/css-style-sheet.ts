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

  /** The rule that was this one when the sheet was another: the page may have added or removed some before it. */
  successorOf(former: CSSRule): CSSRule | undefined {
    const headOf = ({ selectorText, media }: CSSRule) =>
      [selectorText, ...(media ?? []).map(({ text }) => text)].join('\n');
    const likeness = ({ id, style }: CSSRule) =>
      (style.cssText === former.style.cssText ? 2 : 0) +
      (JSON.stringify(id) === JSON.stringify(former.id) ? 1 : 0);
    return this.rules
      .filter(rule => headOf(rule) === headOf(former))
      .sort((a, b) => likeness(b) - likeness(a))[0];
  }

  static createForId(styleSheetId: string, callback: (styleSheet: CSSStyleSheet | null) => void): void {
    CSSAgent.getStyleSheet(styleSheetId, (error, styleSheet) => {
      const rules = recordsOf<RulePayload>(recordOf<{ rules: RulePayload[] }>(styleSheet).rules);
      callback(!error && rules ? new CSSStyleSheet(styleSheetId, rules) : null);
    });
  }
}
