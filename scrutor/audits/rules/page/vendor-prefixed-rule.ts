/*
 * Reports prefixed CSS properties whose plain name is listed as supported, unless the same style
 * already has the plain property active. Findings form a tree of sheet, rule and snippet. The
 * nodes for sheet and rule are made at the first finding below them, so one without findings adds
 * nothing to the result. The two hooks that follow a visit drop these nodes, and the next finding
 * then starts new ones.
 */
import { vendorPrefix } from '../../../css/css-metadata.ts';
import type { CSSProperty } from '../../../css/records/css-property.ts';
import type { CSSRule } from '../../../css/records/css-rule.ts';
import type { CSSStyleSheet } from '../../../css/records/css-style-sheet.ts';
import { sprintf } from '../../../foundation/text/format.ts';
import { linkifyResourceAsNode, linkifyURLAsNode } from '../../../ui/link/links.ts';
import type { AuditValue } from '../../results/audit-formatters.ts';
import type { AuditRuleResult } from '../../results/audit-results.ts';
import { CSSRuleBase } from './css-rule-base.ts';

export class VendorPrefixedCSSProperties extends CSSRuleBase {
  /** The page's engine knows these without the prefix. */
  static readonly supportedProperties: ReadonlySet<string> = new Set([
    'background-clip',
    'background-origin',
    'background-size',
    'border-radius',
    'border-bottom-left-radius',
    'border-bottom-right-radius',
    'border-top-left-radius',
    'border-top-right-radius',
    'box-shadow',
    'box-sizing',
    'opacity',
    'text-shadow',
  ]);

  private _sheetGroup: AuditRuleResult | undefined;
  private _ruleGroup: AuditRuleResult | undefined;
  /**
   * Plain names, without prefix and in lower case. A property declared twice in one rule gives one
   * snippet and one violation.
   */
  private readonly _reportedInRule = new Set<string>();

  constructor() {
    super('page-vendorprefixedcss', 'Use normal CSS property names instead of vendor-prefixed ones');
  }

  protected override didVisitStyleSheet(): void {
    this._sheetGroup = undefined;
  }

  /**
   * Without this, the next rule's snippets would land under this rule, and names reported here
   * would be passed over there.
   */
  protected override didVisitRule(): void {
    this._ruleGroup = undefined;
    this._reportedInRule.clear();
  }

  protected override visitProperty(
    _sheet: CSSStyleSheet,
    property: CSSProperty,
    result: AuditRuleResult,
  ): void {
    if (!property.name.startsWith(vendorPrefix)) return;
    // The list above is in lower case, so the rest of the name has to be too: "Box-Shadow" after
    // the prefix is looked up as "box-shadow".
    const name = property.name.slice(vendorPrefix.length).toLowerCase();
    if (!VendorPrefixedCSSProperties.supportedProperties.has(name) || this._reportedInRule.has(name)) return;
    const style = property.ownerStyle!;
    // A plain property that is present but not active does not count, and the prefixed one is
    // still reported.
    if (style.getLiveProperty(name)?.active) return;

    this._reportedInRule.add(name);
    const rule = style.parentRule!;
    this._sheetGroup ??= result.addChild(linkToSheet(rule.sourceURL));
    this._ruleGroup ??= this._sheetGroup.addChild(linkToRule(rule));
    this._ruleGroup.addSnippet(sprintf('"%s%s" is used, but "%s" is supported.', vendorPrefix, name, name));
    // Counts properties, not rules: two different ones in one rule give one rule node, two
    // snippets and a count of 2.
    result.violationCount++;
  }
}

/**
 * With an address the value is a function, so the link is built only when that is called. An empty
 * address counts as unknown.
 */
function linkToSheet(url: string | undefined): AuditValue {
  return url ? () => linkifyResourceAsNode(url) : '<unknown>';
}

function linkToRule(rule: CSSRule): AuditValue {
  const { sourceURL, selectorText } = rule;
  if (!sourceURL) return selectorText;
  const place = { preferredPanel: 'resources', lineNumber: rule.lineNumberInSource(0) };
  return () => Object.assign(linkifyURLAsNode(sourceURL, selectorText), place);
}
