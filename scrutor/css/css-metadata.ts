import { lowerBound } from '../foundation/lists.ts';
import { CSSAgent } from '../protocol/agents.ts';
import { isRecord } from '../protocol/foreign.ts';

/** A word, or the name of a shorthand property with the names that it stands for. */
export type MetadataEntry = string | { name: string; longhands?: string[] };

/** Marks the names and keywords that only the inspected page's engine knows. */
export const vendorPrefix = '-gravik-';

const inheritedProperties = wordSet(`
  azimuth border-collapse border-spacing caption-side color cursor direction elevation empty-cells font-family
  font-size font-style font-variant font-weight font letter-spacing line-height list-style-image
  list-style-position list-style-type list-style orphans pitch-range pitch quotes resize richness speak-header
  speak-numeral speak-punctuation speak speech-rate stress text-align text-indent text-transform text-shadow
  visibility voice-family volume white-space widows word-spacing zoom`);

const nonStandardInheritedProperties = wordSet('-gravik-font-smoothing');

const colorAwareProperties = wordSet(`
  background background-color background-image border border-color border-top border-right border-bottom
  border-left border-top-color border-right-color border-bottom-color border-left-color box-shadow color fill
  outline outline-color stroke text-line-through-color text-overline-color text-shadow text-underline-color
  -gravik-box-shadow -gravik-column-rule-color -gravik-text-decoration-color -gravik-text-emphasis
  -gravik-text-emphasis-color`);

/** A sorted list of words that never changes: the names of the properties, or the keywords of one of them. */
export class CSSMetadata {
  /** The properties that the backend supports; empty until it has named them. Read it anew for each use. */
  static cssPropertiesMetainfo = new CSSMetadata([]);
  static _isRefused = false;

  private readonly _keySet = new Set<string>();
  /** Capitals sort before small letters. */
  private readonly _values: string[];
  private readonly _longhands = new Map<string, string[]>();
  private readonly _shorthands = new Map<string, string[]>();

  constructor(entries: Iterable<MetadataEntry>) {
    for (const entry of entries) {
      const { name, longhands } = typeof entry === 'string' ? { name: entry, longhands: [] } : entry;
      if (this._keySet.has(name)) continue;
      this._keySet.add(name);
      if (!longhands?.length) continue;
      this._longhands.set(name, longhands);
      for (const longhand of longhands)
        this._shorthands.set(longhand, [...(this.shorthands(longhand) ?? []), name]);
    }
    this._values = [...this._keySet].sort();
  }

  static requestCSSShorthandData(): void {
    CSSAgent.getSupportedCSSProperties((error, properties: unknown) => {
      CSSMetadata._isRefused = Boolean(error);
      if (error || !Array.isArray(properties)) return;
      CSSMetadata.cssPropertiesMetainfo = new CSSMetadata(properties.flatMap(entryOf));
    });
  }

  static cssPropertiesMetainfoKeySet(): ReadonlySet<string> {
    return CSSMetadata.cssPropertiesMetainfo.keySet();
  }

  static isColorAwareProperty(name: string): boolean {
    return colorAwareProperties.has(name);
  }

  /** In small letters and without the vendor prefix. */
  static canonicalPropertyName(name: string): string {
    const prefixAt = name.startsWith('-') ? name.indexOf(vendorPrefix) : -1;
    const rest = prefixAt < 0 ? '' : name.slice(prefixAt + vendorPrefix.length);
    return (rest || name).toLowerCase();
  }

  static isPropertyInherited(name: string): boolean {
    return (
      inheritedProperties.has(CSSMetadata.canonicalPropertyName(name)) ||
      nonStandardInheritedProperties.has(name.toLowerCase())
    );
  }

  /** Case counts. */
  startsWith(prefix: string): string[] {
    const first = lowerBound(this._values, prefix);
    let end = first;
    while (this._values[end]?.startsWith(prefix)) end++;
    return this._values.slice(first, end);
  }

  keySet(): ReadonlySet<string> {
    return this._keySet;
  }

  /** Goes round among the words with that prefix. Empty when the word is not one of them. */
  next(word: string, prefix: string): string {
    return this._closest(word, prefix, 1);
  }

  previous(word: string, prefix: string): string {
    return this._closest(word, prefix, -1);
  }

  longhands(shorthand: string): readonly string[] | undefined {
    return this._longhands.get(shorthand);
  }

  /** In the backend's order. */
  shorthands(longhand: string): readonly string[] | undefined {
    return this._shorthands.get(longhand);
  }

  private _closest(word: string, prefix: string, step: number): string {
    const words = this.startsWith(prefix);
    const index = word ? words.indexOf(word) : -1;
    return index < 0 ? '' : words[(index + step + words.length) % words.length];
  }
}

function entryOf(payload: unknown): MetadataEntry[] {
  if (typeof payload === 'string') return [payload];
  if (!isRecord(payload) || typeof payload.name !== 'string') return [];
  const longhands = Array.isArray(payload.longhands) ? payload.longhands : [];
  return [{ name: payload.name, longhands: longhands.filter(name => typeof name === 'string') }];
}

function wordSet(words: string): ReadonlySet<string> {
  return new Set(words.trim().split(/\s+/));
}
