import type { ElementNode } from '../document/markup.ts';
import type { Declaration } from './declarations.ts';
import { type Device, mediaHolds } from './media.ts';
import { longhandsOf } from './properties.ts';
import type { Rule, Sheet } from './sheet.ts';

export interface Match {
  rule: Rule;
  /** Positions in the rule's list of selectors. */
  matchingSelectors: number[];
}

/** The rules for an element, or for one of its pseudo elements, from the weakest to the strongest. */
export function matchRules(
  sheets: Sheet[],
  device: Device,
  element: ElementNode,
  pseudoElement?: string,
): Match[] {
  const shown = sheets.filter(({ source }) => mediaHolds(source.media?.() ?? '', device));
  const matches = shown
    .flatMap(sheet => sheet.rules)
    .flatMap(rule => {
      const matching = rule.selectors.filter(
        selector => selector.pseudoElement === pseudoElement && selector.matches(element),
      );
      if (!matching.length || !rule.media.every(({ text }) => mediaHolds(text, device))) return [];
      return {
        rule,
        matchingSelectors: matching.map(selector => rule.selectors.indexOf(selector)),
        rank: rule.sheet.source.origin === 'user-agent' ? 0 : 1,
        specificity: Math.max(...matching.map(({ specificity }) => specificity)),
      };
    });
  return matches.sort((a, b) => a.rank - b.rank || a.specificity - b.specificity);
}

/** Of declarations from the weakest to the strongest: for each property, the value that wins and whose it is. */
export function winnersOf(declarations: Declaration[]): Map<string, { value: string; from: Declaration }> {
  const counting = declarations.filter(({ isValid, isDisabled }) => isValid && !isDisabled);
  const winners = new Map<string, { value: string; from: Declaration }>();
  for (const from of counting.sort((a, b) => Number(a.isImportant) - Number(b.isImportant))) {
    for (const [name, value] of longhandsOf(from.name, from.value)) winners.set(name, { value, from });
  }
  return winners;
}
