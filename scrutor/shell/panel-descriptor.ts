import { AskedOnce } from '../foundation/asked-once.ts';
import { Piece } from '../foundation/piece.ts';
import type { ResourceLink } from '../ui/link/links.ts';
import type { Panel } from './panel.ts';

/** The code of a panel: what makes it. */
export type PanelPiece<Kind extends Panel = Panel> = Piece<() => Kind>;

/** For a panel's class that is fetched with `import()`. */
export function panelPiece<Kind extends Panel>(fetchClass: () => Promise<new () => Kind>): PanelPiece<Kind> {
  return new Piece(async () => {
    const PanelClass = await fetchClass();
    return () => new PanelClass();
  });
}

/**
 * One tab of the main window. The panel behind it is made when somebody first asks for it, and from then
 * on kept for the life of the page. Questions that need their answer at once are answered here, from the models.
 */
export class PanelDescriptor<Kind extends Panel = Panel> {
  /** Some ask for the panel while it is being made: its constructor may select its own tab. */
  private _panel?: AskedOnce<Kind>;

  /**
   * `name` is also the name of the panel that the piece makes, and unique among the tabs. By `lastingName` a reload
   * finds the tab again.
   */
  constructor(
    private readonly _name: string,
    private readonly _title: string,
    readonly piece: PanelPiece<Kind>,
    readonly lastingName = _name,
  ) {}

  name(): string {
    return this._name;
  }

  title(): string {
    return this._title;
  }

  /**
   * Calls back as `Piece.use` does. Callers that may go on to show the panel use the main window's `withPanel`
   * instead.
   */
  withPanel(callback: (panel: Kind) => void, failed?: () => void): void {
    this.piece.use(create => {
      this._panel ??= new AskedOnce(reply => reply(null, create()));
      this._panel.ask((_refusal, panel) => panel && callback(panel));
    }, failed);
  }

  /** Adds the panel's lines to the keyboard help; called once, before any tab exists. */
  registerShortcuts(): void {}

  /** Whether the panel takes the link, which it then shows as soon as it is there. A "no" builds no panel. */
  showAnchorLocation(_anchor: ResourceLink): boolean {
    return false;
  }
}
