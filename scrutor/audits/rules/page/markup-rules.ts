import type { DOMNode } from '../../../dom/dom-node.ts';
import { sprintf } from '../../../foundation/text/format.ts';
import { ParsedURL } from '../../../foundation/text/parsed-url.ts';
import type { NetworkRequest } from '../../../network/request/network-request.ts';
import { AuditRule, type RuleSteps } from '../../audit-rule.ts';
import type { AuditRuleResult } from '../../results/audit-results.ts';
import { queryAll, requestDocument } from './page-queries.ts';

const sheetLink = "link[rel~='stylesheet'][href]";

export class CssInHeadRule extends AuditRule {
  protected override readonly needsPage = true;

  constructor() {
    super('page-cssinhead', 'Put CSS in the document head');
  }

  protected *doRun(_requests: readonly NetworkRequest[], result: AuditRuleResult): RuleSteps {
    const document = yield* requestDocument(result);
    const blocks = document && (yield* queryAll(document, 'body style', result));
    const links = blocks && (yield* queryAll(document, `body ${sheetLink}`, result));
    if (!links || !(blocks.length || links.length)) return undefined;

    const { documentURL } = document;
    result.addChild('CSS in the document body adversely impacts rendering performance.');
    if (blocks.length) {
      result.addFormatted(
        '%s style block(s) in the %r body should be moved to the document head.',
        blocks.length,
        documentURL,
      );
    }
    for (const link of links)
      result.addFormatted(
        'Link node %r should be moved to the document head in %r',
        targetOf(link),
        documentURL,
      );
    result.violationCount = blocks.length + links.length;
    return result;
  }
}

export class StylesScriptsOrderRule extends AuditRule {
  protected override readonly needsPage = true;

  constructor() {
    super('page-stylescriptorder', 'Optimize the order of styles and scripts');
  }

  protected *doRun(_requests: readonly NetworkRequest[], result: AuditRuleResult): RuleSteps {
    const document = yield* requestDocument(result);
    const lateSheets = document && (yield* queryAll(document, `head script[src] ~ ${sheetLink}`, result));
    const scripts =
      lateSheets && (yield* queryAll(document, `head ${sheetLink} ~ script:not([src])`, result));
    if (!scripts || !(lateSheets.length || scripts.length)) return undefined;

    if (lateSheets.length) {
      const group = result.addChild(
        'The following external CSS files were included after an external JavaScript file in the document head. To ensure CSS files are downloaded in parallel, always include external CSS before external JavaScript.',
        true,
      );
      group.addURLs(lateSheets.map(targetOf));
    }
    if (scripts.length) {
      result.addChild(
        sprintf(
          ' %d inline script block%s found in the head between an external CSS file and another resource. To allow parallel downloading, move the inline script before the external CSS file, or after the next resource.',
          scripts.length,
          scripts.length > 1 ? 's were' : ' was',
        ),
      );
    }
    result.violationCount = lateSheets.length + scripts.length;
    return result;
  }
}

function targetOf(link: DOMNode): string {
  return ParsedURL.completeURL(link.ownerDocument?.baseURL ?? '', link.getAttribute('href')) || '<empty>';
}
