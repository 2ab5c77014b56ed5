import { missingCodeText, Piece } from '../../foundation/piece.ts';
import { UIString } from '../../foundation/text/ui-string.ts';

/** Objects and stack traces, which only a page has. */
export const treesPiece = new Piece(() => import('./trees.ts'));

/** Until the code is there the title stands alone. If it does not come, a click on the title asks for it again. */
export function makeExpandable(title: HTMLElement, grow: (trees: typeof import('./trees.ts')) => void): void {
  treesPiece.use(
    trees => {
      title.title = '';
      grow(trees);
    },
    () => {
      title.title = missingCodeText(UIString('What this holds could not be loaded.'));
      title.addEventListener('click', () => makeExpandable(title, grow), { once: true });
    },
  );
}
