import { FilePathScoreFunction } from '../../foundation/text/file-path-score.ts';
import { trimEnd } from '../../foundation/text/text.ts';
import { SourceRange } from '../../foundation/text/text-range.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { VelsorEvent } from '../../foundation/velsor-object.ts';
import { FilteredItemSelectionDialog } from '../../grids/find/filtered-item-selection-dialog.ts';
import { SelectionDialogContentProvider } from '../../grids/find/selection-dialog-content-provider.ts';
import { runInSlices } from '../../host/slices.ts';
import { Dialog } from '../../ui/dialogs/dialog.ts';
import { highlightRangesWithStyleClass } from '../../ui/text/highlighting.ts';
import type { Project } from '../../workspace/project.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';

/** The caller's preference: the higher, the earlier a file is listed. Files without an entry score 0. */
export type DefaultScores = ReadonlyMap<UISourceCode, number>;

/** The weight of how well a path matches, against the caller's preference, which counts once. */
const pathScoreWeight = 10;
const maxSubtitleLength = 100;
const namesPerStep = 500;

/**
 * The base of the file pickers: the workspace's files, ranked by how well their paths match. The prompt may end
 * with a line, as in "cart.ts:12", or with line and column, as stack traces write it: "cart.ts:12:5". Files that
 * come while the dialog is open are listed; those that go, stay, until they come again.
 */
export abstract class SelectUISourceCodeDialog extends SelectionDialogContentProvider {
  private readonly _uiSourceCodes: UISourceCode[];
  /** Every letter that is typed goes through all of them. */
  private readonly _fullDisplayNames: string[] = [];
  /** Where each file is listed, by its address. Made when the first one comes. */
  private _places: Map<string, number> | undefined;
  private readonly _cancelNaming: () => void;
  private _query = '';
  private _scorer = new FilePathScoreFunction('');

  constructor(
    private readonly _filterProject: (project: Project) => boolean,
    private readonly _defaultScores?: DefaultScores,
    awaitedFiles: UISourceCode[] = [],
  ) {
    super();
    const projects = Velsor.workspace.projects().filter(_filterProject);
    this._uiSourceCodes = [...projects.flatMap(project => project.uiSourceCodes()), ...awaitedFiles];
    Velsor.workspace.addEventListener('UISourceCodeAdded', this._uiSourceCodeAdded, this);
    this._cancelNaming = runInSlices(this._nameFiles());
  }

  /** There is no file when none matches, or the prompt is a place alone. Lines and columns count from zero. */
  protected abstract uiSourceCodeSelected(
    uiSourceCode: UISourceCode | undefined,
    lineNumber?: number,
    columnNumber?: number,
  ): void;

  override itemCount(): number {
    return this._uiSourceCodes.length;
  }

  override itemKeyAt(itemIndex: number): string {
    this._fullDisplayNames[itemIndex] ??= this._uiSourceCodes[itemIndex].fullDisplayName();
    return this._fullDisplayNames[itemIndex];
  }

  /** One letter says too little about a path: then the preference alone decides. */
  override itemScoreAt(itemIndex: number, query: string): number {
    const score = this._defaultScores?.get(this._uiSourceCodes[itemIndex]) ?? 0;
    if (query.length < 2) return score;
    return score + pathScoreWeight * this._scorerFor(query).score(this.itemKeyAt(itemIndex));
  }

  override rewriteQuery(query: string): string {
    return splitPrompt(query).name;
  }

  /** What matched is marked in the title when it all lies in the file's name, else in the path below. */
  override renderItem(
    itemIndex: number,
    query: string,
    titleElement: Element,
    subtitleElement: Element,
  ): void {
    const { name, place } = splitPrompt(query);
    const path = trimEnd(this.itemKeyAt(itemIndex), maxSubtitleLength);
    titleElement.textContent = this._uiSourceCodes[itemIndex].displayName() + place;
    subtitleElement.textContent = path;

    const matched: number[] = [];
    this._scorerFor(name).score(path, matched);
    if (!matched.length) return;
    const fileNameStart = path.lastIndexOf('/') + 1;
    const [element, offset] =
      matched[0] >= fileNameStart ? [titleElement, fileNameStart] : [subtitleElement, 0];
    const ranges = matched.map(index => new SourceRange(index - offset, 1));
    highlightRangesWithStyleClass(element, ranges, 'highlight');
  }

  override selectItem(itemIndex: number | undefined, promptValue: string): void {
    const [placeInCurrentFile] = /^:\d+(:\d*)?$/.exec(promptValue) ?? [];
    const [line, column] = positionOf(placeInCurrentFile ?? splitPrompt(promptValue).place);
    if (placeInCurrentFile === undefined) {
      const file = itemIndex === undefined ? undefined : this._uiSourceCodes[itemIndex];
      this.uiSourceCodeSelected(file, line, column);
    } else if (!/^:0+\b/.test(placeInCurrentFile)) {
      this.uiSourceCodeSelected(undefined, line, column);
    }
  }

  override dispose(): void {
    this._cancelNaming();
    Velsor.workspace.removeEventListener('UISourceCodeAdded', this._uiSourceCodeAdded, this);
  }

  protected _showOver(relativeToElement: HTMLElement, query = ''): void {
    const dialog = new FilteredItemSelectionDialog(this);
    dialog.renderAsTwoRows();
    dialog.setQuery(query);
    Dialog.show(relativeToElement, dialog);
  }

  /** While the user reaches for the first letter, which would else have to wait for it. */
  private *_nameFiles(): Generator<void> {
    for (let index = 0; index < this.itemCount(); index++) {
      if (index % namesPerStep === 0) yield;
      this.itemKeyAt(index);
    }
  }

  private _scorerFor(query: string): FilePathScoreFunction {
    if (query !== this._query) {
      this._query = query;
      this._scorer = new FilePathScoreFunction(query);
    }
    return this._scorer;
  }

  private _uiSourceCodeAdded({ data: uiSourceCode }: VelsorEvent<UISourceCode>): void {
    if (!this._filterProject(uiSourceCode.project())) return;
    this._places ??= new Map(this._uiSourceCodes.map((file, place) => [file.uri(), place]));
    // After a reload of the page it takes the row of the one that has gone.
    const place = this._places.get(uiSourceCode.uri()) ?? this.itemCount();
    this._places.set(uiSourceCode.uri(), place);
    this._uiSourceCodes[place] = uiSourceCode;
    this.refresh();
  }
}

/**
 * "main:12" is the name "main" and the place ":12"; so is "lib:main:12". The digits may be missing. Two numbers at the
 * end are line and column, also while the column is still to be typed.
 */
function splitPrompt(prompt: string): { name: string; place: string } {
  const text = prompt.trim();
  const match = /(?:^|:)([^:]+)(:\d+:\d*)$/.exec(text) ?? /(?:^|:)([^:]+)(:\d*)$/.exec(text);
  const [, name = text, place = ''] = match ?? [];
  return { name, place };
}

/** Of ":12:5", counted from zero. */
function positionOf(place: string): (number | undefined)[] {
  const numbers = place.split(':').slice(1);
  return numbers.map(digits => (digits ? Math.max(Number(digits) - 1, 0) : undefined));
}
