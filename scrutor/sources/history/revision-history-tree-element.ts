/*
 * Builds the tree row of one revision and, below it, the rows of its diff. The first opening asks
 * for the base text, then for the revision's own, compares the two and appends one child for each
 * diff row; later openings reuse those children. The revert link exists from the start, but it is
 * in the row only while that is open, and stays hidden until allowRevert.
 */
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { consume } from '../../foundation/page/events.ts';
import { numberToStringWithSpacesPadding, trimEnd } from '../../foundation/text/text.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { setWholeText } from '../../ui/text/whole-text.ts';
import { TreeElement } from '../../ui/tree/tree-element.ts';
import type { Revision } from '../../workspace/revisions/revision.ts';
import { type DiffRow, lineDiff } from './line-diff.ts';

/** A minified script is one line. */
const longestLine = 1000;

/**
 * Both number columns are this wide, so that a row with only one number still lines up with the
 * rest.
 */
const lineNumberWidth = 4;

/** A revision by its time of day. Opened, it shows what it has changed. */
export class RevisionHistoryTreeElement extends TreeElement {
  private readonly _revertElement: HTMLElement;
  private _wasExpandedOnce = false;

  /** The oldest revision has no base: it is held against the unedited text. */
  constructor(
    readonly revision: Revision,
    private readonly _baseRevision: Revision | undefined,
  ) {
    super(revision.timestamp.toLocaleTimeString(), undefined, true);
    this.selectable = false;
    this.toggleOnClick = true;
    this._revertElement = createActionLink(UIString('apply revision content'), () => revision.revertToThis());
    this._revertElement.classList.add('hidden');
  }

  /** For a revision that is not the newest. */
  allowRevert(): void {
    this._revertElement.classList.remove('hidden');
  }

  override onattach(): void {
    this.listItemElement!.classList.add('revision-history-revision');
  }

  override onexpand(): void {
    // This comes before the early return because oncollapse takes the link out, so each opening
    // has to put it back.
    this.listItemElement!.append(this._revertElement);
    if (this._wasExpandedOnce) return;
    // Set before the texts arrive: closing and reopening the row in the meantime would otherwise
    // request them again and append every diff row twice.
    this._wasExpandedOnce = true;
    this.childrenListElement!.classList.add('source-code');
    const showDiff = (baseText: string | null) =>
      this.revision.requestContent(text => {
        for (const row of lineDiff(baseText ?? '', text ?? '')) this.appendChild(new DiffTreeElement(row));
      });
    if (this._baseRevision) this._baseRevision.requestContent(showDiff);
    else this.revision.uiSourceCode.requestUneditedContent(showDiff);
  }

  override oncollapse(): void {
    this._revertElement.remove();
  }
}

class DiffTreeElement extends TreeElement {
  constructor(private readonly _row: DiffRow) {
    super();
    this.selectable = false;
  }

  override onattach(): void {
    const [row, element] = [this._row, this.listItemElement!];
    element.classList.add('revision-history-line', `revision-history-line-${row.kind}`);
    // A removed row fills the first column, an added row the second, and a separator neither. Rows
    // count from 0 and readers from 1, so baseLine 1 is shown as 2.
    for (const line of [
      'baseLine' in row ? row.baseLine : undefined,
      'newLine' in row ? row.newLine : undefined,
    ]) {
      createChild(element, 'span', 'gravik-line-number').textContent =
        line === undefined
          ? ' '.repeat(lineNumberWidth)
          : numberToStringWithSpacesPadding(line + 1, lineNumberWidth);
    }
    const text = createChild(element, 'span');
    text.textContent = 'text' in row ? trimEnd(row.text, longestLine) : '    …';
    if ('text' in row) setWholeText(text, row.text);
  }
}

/** Looks like a link but is no anchor: the document takes clicks on anchors, and follows their addresses. */
export function createActionLink(text: string, action: () => void): HTMLElement {
  const link = createElementWithClass('span', 'revision-history-link');
  link.textContent = text;
  link.addEventListener('click', event => {
    // The link sits in a row that toggles on click, so the event is consumed before the action
    // runs.
    consume(event);
    action();
  });
  return link;
}
