import Specificity from '@bramus/specificity';
import { compile, selectAll as select } from 'css-select';
import { type CssNode, parse } from 'css-tree';
import type { ElementNode, PageNode } from '../document/markup.ts';
import { refuse } from '../domain.ts';

/** Whether the element is in this state of "hover", "active", "focus" or "visited". */
export type StateTest = (element: ElementNode, state: string) => boolean;

/** One selector of a list. */
export interface Selector {
  text: string;
  /** In the text of the list. */
  start: number;
  end: number;
  /** Greater for the one that wins. */
  specificity: number;
  /** Such as "before": then the selector is for that part of the elements that it matches. */
  pseudoElement?: string;
  matches(element: ElementNode): boolean;
}

const states = ['hover', 'active', 'focus', 'visited'];

/** These may still be written with one colon. */
const oldPseudoElements = /^(before|after|first-line|first-letter)$/i;

/** None if one of the list does not parse or asks for something unknown: a browser drops the whole rule then. */
export function parseSelectors(text: string, isInState: StateTest = () => false): Selector[] {
  const pseudos = Object.fromEntries(
    states.map(state => [state, (element: ElementNode) => isInState(element, state)]),
  );
  try {
    const list = parse(text, { context: 'selectorList', positions: true });
    if (list.type !== 'SelectorList' || /,\s*$/.test(text)) return [];
    return list.children.toArray().map(node => {
      const parts = node.type === 'Selector' ? node.children.toArray() : [];
      if (parts[0].type === 'Combinator' || parts.at(-1)!.type === 'Combinator') throw new SyntaxError(text);
      const [start, end] = [parts[0].loc!.start.offset, parts.at(-1)!.loc!.end.offset];
      const pseudo = pseudoElementOf(parts.at(-1)!);
      // The matcher knows no pseudo elements; without one, "a > ::before" needs something to end in.
      const ofElement = text
        .slice(start, pseudo?.start ?? end)
        .replace(/(^|[\s>+~])$/, pseudo ? '$1*' : '$1');
      const { a, b, c } = Specificity.calculateForAST(node);
      return {
        text: text.slice(start, end),
        start,
        end,
        specificity: (a * 1000 + b) * 1000 + c,
        pseudoElement: pseudo?.name,
        // The document changes between two questions.
        matches: compile<PageNode, ElementNode>(ofElement, { pseudos, cacheResults: false }),
      };
    });
  } catch {
    return [];
  }
}

export function isSelector(text: string): boolean {
  return parseSelectors(text).length > 0;
}

/** The elements below the node that a list of selectors matches. Refuses one that does not parse. */
export function selectAll(text: string, node: PageNode): ElementNode[] {
  const selectors = parseSelectors(text);
  if (!selectors.length) refuse('The selector does not parse');
  const ofElements = selectors.filter(({ pseudoElement }) => !pseudoElement);
  return select<PageNode, ElementNode>(element => ofElements.some(({ matches }) => matches(element)), node);
}

function pseudoElementOf(part: CssNode): { name: string; start: number } | undefined {
  const isPseudoElement =
    part.type === 'PseudoElementSelector' ||
    (part.type === 'PseudoClassSelector' && oldPseudoElements.test(part.name));
  return isPseudoElement ? { name: part.name.toLowerCase(), start: part.loc!.start.offset } : undefined;
}
