import type { Searchable } from '../../grids/find/searchable-view.ts';
import type { Panel } from '../../shell/panel.ts';
import type { ScrutorView } from '../../shell/scrutor-view.ts';

/** What the window's find bar searches. It reports to the `SearchController`, naming itself. */
export interface SearchProvider extends Searchable {
  canSearchAndReplace(): boolean;
  /** Shorter queries wait for Enter, as long as no search is active. */
  minimalSearchQuerySize(): number;
  /** Completions for the last word of the field's text. */
  buildSuggestions?(input: HTMLInputElement): string[] | undefined;
}

/** A part of the window that has something to search, and room for the bar. */
export interface SearchHost {
  getSearchProvider(): SearchProvider | undefined;
  /** Places the element at the bottom, anew whenever its height has changed; takes it away when given none. */
  setFooterElement(element?: HTMLElement): void;
}

/** A panel in which the window's find bar can open. */
export interface FooterPanel extends SearchProvider, Pick<SearchHost, 'setFooterElement'> {
  canSetFooterElement(): boolean;
}

/** Stands for the main window: what is searched is its current panel. */
export class WindowSearchHost implements SearchHost {
  /** Has the footer until it is taken away, whichever panel is the current one by then. */
  private _holder: FooterPanel | undefined;

  constructor(private readonly _scrutorView: Pick<ScrutorView, 'currentPanel'>) {}

  getSearchProvider(): FooterPanel | undefined {
    const panel = this._scrutorView.currentPanel();
    return panel && takesFooter(panel) ? panel : undefined;
  }

  setFooterElement(element?: HTMLElement): void {
    const holder = this._holder ?? this.getSearchProvider();
    this._holder = element && holder;
    holder?.setFooterElement(element);
  }
}

function takesFooter(panel: Panel & Partial<FooterPanel>): panel is Panel & FooterPanel {
  return panel.canSetFooterElement?.() ?? false;
}
