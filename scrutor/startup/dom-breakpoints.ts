import { Piece } from '../foundation/piece.ts';
import { settings } from '../foundation/settings/settings.ts';
import { removeURLFragment } from '../foundation/text/text.ts';
import { Velsor } from '../foundation/velsor.ts';

const panePiece = new Piece(
  async () => await import('../nodes/dom-breakpoints/dom-breakpoints-sidebar-pane.ts'),
);

/** Breakpoints on nodes hold whichever panel shows. For a page without stored ones their code is not fetched. */
export function restoreDOMBreakpoints(): void {
  Velsor.resourceTreeModel.addEventListener('InspectedURLChanged', ({ data }) => {
    const url = removeURLFragment(data);
    if (Velsor.domBreakpointsSidebarPane || !settings.domBreakpoints.get().some(item => item?.url === url))
      return;
    panePiece.use(({ domBreakpointsSidebarPane }) => domBreakpointsSidebarPane());
  });
}
