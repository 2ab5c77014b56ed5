import type { CSSStyleDeclaration } from '../../../css/records/css-style-declaration.ts';
import type { DOMNode } from '../../../dom/dom-node.ts';
import { CallbackBarrier } from '../../../foundation/callback-barrier.ts';
import { asParsedURL } from '../../../foundation/text/parsed-url.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import type { NetworkRequest } from '../../../network/request/network-request.ts';
import { AuditRule, type RuleSteps } from '../../audit-rule.ts';
import type { AuditRuleResult } from '../../results/audit-results.ts';
import { answersOf, maxCommandsUnderWay } from '../../steps.ts';
import { queryAll, requestDocument } from './page-queries.ts';

/** What the backend has refused is null. */
interface ImageStyles {
  ofRules: CSSStyleDeclaration[] | null;
  inline: CSSStyleDeclaration | null;
  /** Also null for an image without such attributes. */
  ofAttributes: CSSStyleDeclaration | null;
  computed: CSSStyleDeclaration | null;
}

/** Each image takes three commands. */
const imagesAtOnce = Math.floor(maxCommandsUnderWay / 3);

export class ImageDimensionsRule extends AuditRule {
  protected override readonly needsPage = true;

  constructor() {
    super('page-imagedims', 'Specify image dimensions');
  }

  protected *doRun(_requests: readonly NetworkRequest[], result: AuditRuleResult): RuleSteps {
    const document = yield* requestDocument(result);
    const images = (document && (yield* queryAll(document, 'img[src]', result))) ?? [];
    const areLacking = yield* answersOf<DOMNode, boolean>(
      images,
      (image, answered) => requestStyles(image.id, styles => answered(lacksDimensions(styles))),
      imagesAtOnce,
    );
    const uses = new Map<string, number>();
    for (const url of images.filter((_, index) => areLacking[index]).map(sourceOf))
      uses.set(url, (uses.get(url) ?? 0) + 1);
    if (!uses.size) return undefined;

    const group = result.addChild(
      'A width and height should be specified for all images in order to speed up page display. The following image(s) are missing a width and/or height:',
      true,
    );
    for (const [url, count] of uses) group.addFormatted(count > 1 ? '%r (%d uses)' : '%r', url, count);
    result.violationCount = uses.size;
    return result;
  }
}

function requestStyles(nodeId: number, callback: (styles: ImageStyles) => void): void {
  const { cssModel } = Velsor;
  const styles: ImageStyles = { ofRules: null, inline: null, ofAttributes: null, computed: null };
  const barrier = new CallbackBarrier();
  const [matchedDone, inlineDone, computedDone] = [0, 1, 2].map(() => barrier.createCallback());
  cssModel.getMatchedStylesAsync(nodeId, false, false, matched => {
    styles.ofRules = matched?.matchedCSSRules.map(rule => rule.style) ?? null;
    matchedDone();
  });
  cssModel.getInlineStylesAsync(nodeId, (inline, ofAttributes) => {
    Object.assign(styles, { inline, ofAttributes });
    inlineDone();
  });
  const requestComputed = () =>
    cssModel.getComputedStyleAsync(nodeId, (computed, wasReset) => {
      styles.computed = computed;
      if (wasReset) requestComputed();
      else computedDone();
    });
  requestComputed();
  barrier.callWhenDone(() => callback(styles));
}

/** An image that is taken out of the flow moves nothing when it arrives. */
function lacksDimensions({ ofRules, inline, ofAttributes, computed }: ImageStyles): boolean {
  if (!ofRules || !inline || !computed || computed.getPropertyValue('position') === 'absolute') return false;
  const isGiven = (name: string) =>
    ofAttributes?.getLiveProperty(name) || [inline, ...ofRules].some(style => style.getPropertyValue(name));
  return !isGiven('width') || !isGiven('height');
}

function sourceOf(image: DOMNode): string {
  const source = image.getAttribute('src') ?? '';
  return asParsedURL(source) ? source : image.resolveURL(source) || source;
}
