import type { ConsoleMessage } from '../../runtime/console/console-message.ts';

/** What the console view asks of whatever it lists: messages, and the commands that the user has typed. */
export interface ConsoleEntry extends ConsoleMessage {
  originatingCommand?: ConsoleEntry;
  /** All that the row shows, when that is one text and nothing else. */
  readonly plainText: string | undefined;
  /** The entry's row. The same one each time while it is in the page. */
  toMessageElement(): HTMLElement;
  /** The row has come into the page. */
  wasShown(): void;
  /** The row is about to leave the page. */
  willHide(): void;
  /** What searches and filters look at. */
  searchedTexts(): string[];
  /** For expressions that are quick with any text. */
  matchesRegex(regex: RegExp): boolean;
  /** Marks what the expression finds, until `clearHighlight`. It is global and never matches nothing. */
  highlightSearchResults(regex: RegExp): void;
  clearHighlight(): void;
}

const entries = new WeakMap<Element, ConsoleEntry>();

export function registerRow(row: HTMLElement, entry: ConsoleEntry): void {
  entries.set(row, entry);
}

/** The entry whose row encloses the node. */
export function entryOfNode(node: Node | null): ConsoleEntry | undefined {
  for (let element = node; element; element = element.parentNode) {
    const entry = entries.get(element as Element);
    if (entry) return entry;
  }
  return undefined;
}
