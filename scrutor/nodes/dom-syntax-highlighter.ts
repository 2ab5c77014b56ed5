import '../source-view/editor/language/token-colors.css';
import { createChild, createElementWithClass } from '../foundation/page/elements.ts';
import { Piece } from '../foundation/piece.ts';
import { tokenClassPrefix } from '../source-view/editor/language/token-class.ts';
import type { Tokenize } from '../source-view/editor/language/tokenizer.ts';
import { isBeingEdited } from '../ui/input/editing.ts';

/** The grammars are large, and many documents are read without a look into a script. */
const tokenizerPiece = new Piece(() => import('../source-view/editor/language/tokenizer.ts'));

/** Nobody reads further in a tree, and a span for each token of a megabyte takes seconds to lay out. */
const maxColouredLength = 10_000;

/** Colours the text of script and style elements. */
export class DOMSyntaxHighlighter {
  constructor(
    private readonly _mimeType: string,
    private readonly _stripExtraWhitespace: boolean,
  ) {}

  createSpan(content: string, className: string): HTMLElement {
    const span = createElementWithClass('span', tokenClassPrefix + className);
    const strip = this._stripExtraWhitespace && className !== 'whitespace';
    span.textContent = strip ? content.replace(/^[\r\n]+/, '').trimEnd() : content;
    return span;
  }

  /**
   * The text stays plain until the grammars have come, and also afterwards if it is being edited by then. The part
   * that is not coloured keeps its line feeds, so the element's style should preserve white space.
   */
  syntaxHighlightNode(node: Element, coloured?: () => void): void {
    const text = node.textContent ?? '';
    tokenizerPiece.use(({ createTokenizer }) => {
      if (node.textContent !== text || isBeingEdited(node)) return;
      const start = text.startsWith('\n') ? 1 : 0;
      const end = endOfColouring(text);
      node.replaceChildren(this._colour(text.slice(start, end), createTokenizer(this._mimeType)));
      // A block of its own: in one paragraph with the tokens, the rest takes longer to lay out.
      if (end < text.length) createChild(node, 'div').textContent = text.slice(end);
      coloured?.();
    });
  }

  private _colour(text: string, tokenize: Tokenize): DocumentFragment {
    const fragment = document.createDocumentFragment();
    let end = 0;
    tokenize(text, token => {
      if (!token.type) return;
      appendLines(fragment, text.slice(end, token.offset));
      fragment.append(this.createSpan(token.text, token.type));
      end = token.offset + token.text.length;
    });
    appendLines(fragment, text.slice(end));
    return fragment;
  }
}

/** Never between the two halves of a character. */
function endOfColouring(text: string): number {
  return (text.codePointAt(maxColouredLength - 1) ?? 0) > 0xffff ? maxColouredLength + 1 : maxColouredLength;
}

function appendLines(parent: ParentNode, text: string): void {
  text.split('\n').forEach((line, index) => {
    if (index) parent.append(document.createElement('br'));
    if (line) parent.append(line);
  });
}
