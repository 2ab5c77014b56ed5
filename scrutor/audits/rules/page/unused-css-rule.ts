import type { DOMDocument } from '../../../dom/dom-node.ts';
import { sprintf } from '../../../foundation/text/format.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import { resourceForURL } from '../../../network/page/url-display.ts';
import type { NetworkRequest } from '../../../network/request/network-request.ts';
import { resourceTypes } from '../../../network/resource-type.ts';
import { AuditRule, type RuleSteps } from '../../audit-rule.ts';
import type { AuditRuleResult } from '../../results/audit-results.ts';
import { answersOf, type Steps } from '../../steps.ts';
import { type LoadedSheet, loadStyleSheets, requestDocument } from './page-queries.ts';
import { withoutPseudoParts } from './plain-selector.ts';

/** Counts rules, not bytes. */
export class UnusedCssRule extends AuditRule {
  protected override readonly needsPage = true;

  constructor() {
    super('page-unusedcss', 'Remove unused CSS rules');
  }

  protected *doRun(_requests: readonly NetworkRequest[], result: AuditRuleResult): RuleSteps {
    const sheets = yield* loadStyleSheets(() => true, result);
    const document = sheets.length ? yield* requestDocument(result) : undefined;
    if (!document) return undefined;
    const unusedSelectors = yield* findUnusedSelectors(sheets, document);
    if (!unusedSelectors.size) return undefined;

    const summary = result.addChild('', true);
    let ruleCount = 0;
    let inlineBlocks = 0;
    for (const { header, sheet } of sheets) {
      ruleCount += sheet.rules.length;
      const unused = sheet.rules.filter(rule => unusedSelectors.has(rule.selectorText));
      if (!unused.length) continue;
      const share = percentage(unused.length, sheet.rules.length);
      const isInline = resourceForURL(header.sourceURL)?.request?.type === resourceTypes.Document;
      const entry = isInline
        ? summary.addFormatted(
            'Inline block #%d: %d% is not used by the current page.',
            ++inlineBlocks,
            share,
          )
        : summary.addFormatted('%r: %d% is not used by the current page.', header.sourceURL, share);
      for (const rule of unused) entry.addSnippet(rule.selectorText);
      result.violationCount += unused.length;
    }
    const { violationCount } = result;
    summary.value = sprintf(
      '%s rules (%d%) of CSS not used by the current page.',
      violationCount,
      percentage(violationCount, ruleCount),
    );
    return result;
  }
}

/** Only the answer "no node" counts: a selector that the backend refuses may well be in use. */
function* findUnusedSelectors(sheets: LoadedSheet[], document: DOMDocument): Steps<Set<string>> {
  const selectors = [...new Set(sheets.flatMap(({ sheet }) => sheet.rules.map(rule => rule.selectorText)))];
  const nodeIds = yield* answersOf<string, number | undefined>(selectors, (selector, answered) =>
    Velsor.domAgent.querySelector(document.id, withoutPseudoParts(selector), answered),
  );
  return new Set(selectors.filter((_, index) => nodeIds[index] === 0));
}

function percentage(part: number, whole: number): number {
  return Math.round((100 * part) / whole);
}
