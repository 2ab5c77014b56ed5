import { CSSMetadata } from '../../css/css-metadata.ts';
import type { StyleRuleEntry } from './style-rule-entry.ts';

/**
 * Runs the cascade over blocks that are given from the strongest on. Each gets the canonical names for which it
 * wins; all of them together are returned. A shorthand and its longhands count as different names.
 */
export function markUsedProperties(entries: readonly StyleRuleEntry[]): Set<string> {
  const winners = new Map<string, { entry: StyleRuleEntry; isImportant: boolean }>();
  for (const entry of entries) {
    for (const property of entry.style.allProperties) {
      if (!property.isLive || !property.parsedOk) continue;
      if (entry.parentNode && !CSSMetadata.isPropertyInherited(property.name)) continue;
      const name = CSSMetadata.canonicalPropertyName(property.name);
      const isImportant = Boolean(property.priority);
      const winner = winners.get(name);
      // Importance counts only among the blocks of one element: what a nearer one says is not inherited.
      const wins =
        !winner || (isImportant && !winner.isImportant && winner.entry.parentNode === entry.parentNode);
      if (wins) winners.set(name, { entry, isImportant });
    }
  }
  for (const entry of entries) entry.usedProperties = new Set();
  for (const [name, { entry }] of winners) entry.usedProperties?.add(name);
  return new Set(winners.keys());
}
