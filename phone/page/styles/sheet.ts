import { type CssNode, parse } from 'css-tree';
import { refuse } from '../domain.ts';
import type { Position } from '../text-position.ts';
import { type Declaration, parseDeclarations } from './declarations.ts';
import { isSelector, parseSelectors, type Selector, type StateTest } from './selectors.ts';

/** Offsets in the sheet's text. */
export interface Span {
  start: number;
  end: number;
}

export interface Rule {
  sheet: Sheet;
  /** Its place among the sheet's style rules, also those inside `@media`. */
  ordinal: number;
  /** Empty for a rule that a browser would drop. */
  selectors: Selector[];
  selectorSpan: Span;
  blockSpan: Span;
  declarations: Declaration[];
  /** The `@media` rules around it, the innermost first. */
  media: (Span & { text: string })[];
}

/** Where a sheet comes from, and where its text is kept. */
export interface SheetSource {
  origin: 'regular' | 'scrutor' | 'user-agent';
  url: string;
  /** Of a `style` element, in the markup at that address. */
  start?: Position;
  /** The `media` attribute of its element. */
  media?(): string | undefined;
  read(): string;
  write(text: string): void;
}

/** A style sheet is its text: the rules are read from it, and every edit is a change of it. */
export class Sheet {
  #text: string;
  #rules: Rule[] | undefined;

  constructor(
    readonly id: string,
    readonly source: SheetSource,
    private readonly isInState: StateTest,
  ) {
    this.#text = source.read();
  }

  get text(): string {
    return this.#text;
  }

  get rules(): Rule[] {
    if (!this.#rules) {
      this.#rules = [];
      this.#collect(
        parse(this.#text, {
          positions: true,
          parseRulePrelude: false,
          parseAtrulePrelude: false,
          parseValue: false,
        }),
        [],
      );
    }
    return this.#rules;
  }

  /** Takes up the source's text, and tells whether it was another. */
  refresh(): boolean {
    const text = this.source.read();
    if (text === this.#text) return false;
    this.#text = text;
    this.#rules = undefined;
    return true;
  }

  rule(ordinal: number): Rule {
    return this.rules[ordinal] ?? refuse('No rule with this id');
  }

  slice({ start, end }: Span): string {
    return this.#text.slice(start, end);
  }

  /** The sheet's text with another piece in it. */
  textWith({ start, end }: Span, piece: string): string {
    return this.#text.slice(0, start) + piece + this.#text.slice(end);
  }

  #collect(node: CssNode, media: Rule['media']): void {
    if (node.type === 'StyleSheet' || node.type === 'Block') {
      for (const child of node.children) this.#collect(child, media);
    } else if (node.type === 'Atrule' && node.name.toLowerCase() === 'media' && node.prelude && node.block) {
      const span = this.#trimmed(node.prelude);
      this.#collect(node.block, [{ ...span, text: this.slice(span) }, ...media]);
    } else if (node.type === 'Rule') {
      const selectorSpan = this.#trimmed(node.prelude);
      const { start, end } = node.block.loc!;
      // A sheet that is being typed may end inside a rule.
      const blockSpan = {
        start: start.offset + 1,
        end: end.offset - (this.#text[end.offset - 1] === '}' ? 1 : 0),
      };
      this.#rules!.push({
        sheet: this,
        ordinal: this.#rules!.length,
        selectors: parseSelectors(this.slice(selectorSpan), this.isInState),
        selectorSpan,
        blockSpan,
        declarations: parseDeclarations(this.slice(blockSpan)),
        media,
      });
    }
  }

  #trimmed({ loc }: CssNode): Span {
    const start = loc!.start.offset;
    return { start, end: start + this.#text.slice(start, loc!.end.offset).trimEnd().length };
  }
}

/** Refuses what cannot stand ahead of a rule's brace. */
export function checkSelector(text: string): string {
  const sheet = parse(`${text}{}b{}`, { parseRulePrelude: false });
  const isClosed = sheet.type === 'StyleSheet' && sheet.children.size === 2;
  return isClosed && isSelector(text) ? text.trim() : refuse('The selector does not parse');
}
