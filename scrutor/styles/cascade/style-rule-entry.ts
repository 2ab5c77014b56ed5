import { CSSMetadata } from '../../css/css-metadata.ts';
import type { CSSMedia } from '../../css/records/css-media.ts';
import type { CSSRule } from '../../css/records/css-rule.ts';
import type { CSSStyleDeclaration } from '../../css/records/css-style-declaration.ts';
import type { MatchedStyles } from '../../css/records/matched-styles.ts';
import type { DOMNode } from '../../dom/dom-node.ts';
import { UIString } from '../../foundation/text/ui-string.ts';

/** One block of declarations that bears on the shown element. */
export interface StyleRuleEntry {
  /** An edit puts the new style here. */
  style: CSSStyleDeclaration;
  selectorText: string;
  editable: boolean;
  /** None for what an element's own attributes say. */
  rule?: CSSRule;
  media?: readonly CSSMedia[];
  sourceURL?: string;
  /** The ancestor from which the block is inherited. */
  parentNode?: DOMNode;
  /** The pseudo element that it is for. Each has a cascade of its own. */
  pseudoId?: number;
  /** The canonical names for which this block wins; see `markUsedProperties`. */
  usedProperties?: Set<string>;
}

/** All that the backend has said about the styles of one element. */
export interface NodeStyles extends MatchedStyles {
  node: DOMNode;
  inlineStyle: CSSStyleDeclaration | null;
  attributesStyle: CSSStyleDeclaration | null;
}

/** The element's own blocks, those of its pseudo elements, then those of its ancestors; each time the strongest first. */
export function entriesOf(styles: NodeStyles): StyleRuleEntry[] {
  const ofPseudoElements = styles.pseudoElements.flatMap(({ pseudoId, rules }) =>
    ruleEntries(rules).map(entry => ({ ...entry, pseudoId })),
  );
  return [...ownEntries(styles), ...ofPseudoElements, ...inheritedEntries(styles)];
}

function ownEntries(styles: NodeStyles): StyleRuleEntry[] {
  const { node, inlineStyle, attributesStyle } = styles;
  const entries = ruleEntries(styles.matchedCSSRules);
  if (attributesStyle) {
    // Attributes such as `width` lose against every rule of the page, and win against the browser's.
    const index = entries.findIndex(({ rule }) => rule && isBrowserRule(rule));
    const selectorText = `${node.nodeNameInCorrectCase()}[${UIString('Attributes Style')}]`;
    const entry = { style: attributesStyle, selectorText, editable: false };
    entries.splice(index < 0 ? entries.length : index, 0, entry);
  }
  return inlineStyle ? [inlineEntry(inlineStyle, 'element.style'), ...entries] : entries;
}

/** Only of ancestors that hand something down, the nearest first. */
function inheritedEntries({ node, inherited }: NodeStyles): StyleRuleEntry[] {
  const entries: StyleRuleEntry[] = [];
  let parentNode = node.parentNode;
  for (const { inlineStyle, matchedCSSRules = [] } of inherited) {
    if (!parentNode) break;
    const blocks = ruleEntries(matchedCSSRules);
    if (inlineStyle) blocks.unshift(inlineEntry(inlineStyle, UIString('Style Attribute')));
    for (const block of blocks) if (containsInherited(block.style)) entries.push({ ...block, parentNode });
    parentNode = parentNode.parentNode;
  }
  return entries;
}

/** The backend lists rules from the weakest on; these entries begin with the strongest. */
function ruleEntries(rules: readonly CSSRule[]): StyleRuleEntry[] {
  return rules.map(ruleEntry).reverse();
}

export function ruleEntry(rule: CSSRule): StyleRuleEntry {
  const { style, selectorText, media } = rule;
  const editable = Boolean(style.id) && !isBrowserRule(rule);
  return { style, selectorText, editable, rule, media, sourceURL: rule.resourceURL() };
}

/** It comes with the browser or its settings, not with the page. */
export function isBrowserRule(rule: CSSRule): boolean {
  return rule.isUser || rule.isUserAgent;
}

function inlineEntry(style: CSSStyleDeclaration, selectorText: string): StyleRuleEntry {
  return { style, selectorText, editable: Boolean(style.id) };
}

function containsInherited(style: CSSStyleDeclaration): boolean {
  return style.allProperties.some(({ isLive, name }) => isLive && CSSMetadata.isPropertyInherited(name));
}
