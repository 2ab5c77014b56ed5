import type { CSSProperty } from '../../../css/records/css-property.ts';
import type { CSSRule } from '../../../css/records/css-rule.ts';
import type { CSSStyleSheet } from '../../../css/records/css-style-sheet.ts';
import type { NetworkRequest } from '../../../network/request/network-request.ts';
import { AuditRule, type RuleSteps } from '../../audit-rule.ts';
import type { AuditRuleResult } from '../../results/audit-results.ts';
import { loadStyleSheets } from './page-queries.ts';

/** Walks the page's enabled sheets. One sheet is walked in one go, so the hooks may keep state for that long. */
export abstract class CSSRuleBase extends AuditRule {
  protected override readonly needsPage = true;

  protected *doRun(_requests: readonly NetworkRequest[], result: AuditRuleResult): RuleSteps {
    for (const { sheet } of yield* loadStyleSheets(header => !header.disabled, result)) {
      this.visitStyleSheet(sheet, result);
      for (const rule of sheet.rules) this._visitRule(sheet, rule, result);
      this.didVisitStyleSheet(sheet, result);
      yield;
    }
    return result;
  }

  private _visitRule(sheet: CSSStyleSheet, rule: CSSRule, result: AuditRuleResult): void {
    this.visitRule(sheet, rule, result);
    for (const property of rule.style.allProperties) this.visitProperty(sheet, property, result);
    this.didVisitRule(sheet, rule, result);
  }

  protected visitStyleSheet(_sheet: CSSStyleSheet, _result: AuditRuleResult): void {}
  protected didVisitStyleSheet(_sheet: CSSStyleSheet, _result: AuditRuleResult): void {}
  protected visitRule(_sheet: CSSStyleSheet, _rule: CSSRule, _result: AuditRuleResult): void {}
  protected didVisitRule(_sheet: CSSStyleSheet, _rule: CSSRule, _result: AuditRuleResult): void {}
  protected visitProperty(_sheet: CSSStyleSheet, _property: CSSProperty, _result: AuditRuleResult): void {}
}
