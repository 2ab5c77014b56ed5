/*
 * Turns the backend's answer about one node into rule and style records. The three parts arrive as
 * unknown values and are checked here piece by piece, so a malformed piece costs only itself.
 * Every list of matches, whether for the node, a pseudo element or an ancestor, takes the same way
 * through the parser at the end.
 */
import { isRecord, numberOf, recordsOf } from '../../protocol/foreign.ts';
import { CSSRule } from './css-rule.ts';
import { CSSStyleDeclaration } from './css-style-declaration.ts';
import { entriesOf, type RuleMatchPayload, type StylePayload } from './payloads.ts';

/** The rules that bear on one node, each list from the weakest to the strongest. */
export interface MatchedStyles {
  matchedCSSRules: CSSRule[];
  pseudoElements: { pseudoId: number; rules: CSSRule[] }[];
  /** One entry for each ancestor, the parent first. */
  inherited: { inlineStyle?: CSSStyleDeclaration; matchedCSSRules?: CSSRule[] }[];
}

export interface PseudoMatchesPayload {
  pseudoId: number;
  matches: RuleMatchPayload[];
}

export interface InheritedPayload {
  inlineStyle?: StylePayload;
  matchedCSSRules?: RuleMatchPayload[];
}

export function parseMatchedStyles(
  matches?: unknown,
  pseudoElements?: unknown,
  inherited?: unknown,
): MatchedStyles {
  // The place in `inherited` tells which ancestor is meant, so a malformed entry must stay: if the
  // first of two is null, the second still stands for the grandparent.
  return {
    matchedCSSRules: parseRuleMatchArrayPayload(matches),
    pseudoElements: (recordsOf<PseudoMatchesPayload>(pseudoElements) ?? []).map(entry => ({
      pseudoId: numberOf(entry.pseudoId, 0),
      rules: parseRuleMatchArrayPayload(entry.matches),
    })),
    inherited: entriesOf<InheritedPayload>(inherited).map(({ inlineStyle, matchedCSSRules }) => ({
      inlineStyle: isRecord(inlineStyle) ? CSSStyleDeclaration.parsePayload(inlineStyle) : undefined,
      matchedCSSRules: matchedCSSRules ? parseRuleMatchArrayPayload(matchedCSSRules) : undefined,
    })),
  };
}

export function parseRuleMatchArrayPayload(matches: unknown): CSSRule[] {
  return entriesOf<RuleMatchPayload>(matches).flatMap(({ rule, matchingSelectors }) => {
    // Entries that are no integers are dropped: [0, 'x', 2] becomes [0, 2]. Without a list the
    // parser gets undefined, which is not the same as an empty list.
    const indices = Array.isArray(matchingSelectors) ? matchingSelectors.filter(Number.isInteger) : undefined;
    // A match without a rule adds nothing, since `flatMap` flattens the empty array, so the result
    // may be shorter than the payload.
    return isRecord(rule) ? CSSRule.parsePayload(rule, indices) : [];
  });
}
