import './editor.css';
import { settings } from '../../foundation/settings/settings.ts';
import { SampleCompletionDictionary } from '../../foundation/text/completion-dictionary.ts';
import { TextRange } from '../../foundation/text/text-range.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { VelsorEvent } from '../../foundation/velsor-object.ts';
import { SourceFrame } from '../../source-view/frame/source-frame.ts';
import type { ContextMenu } from '../../ui/menu/context-menu.ts';
import type { UISourceCode, UISourceCodeEvents } from '../../workspace/ui-source-code.ts';

/**
 * A file in an editor whose text is the file's working copy: an edit makes the file dirty, undoing it clean, and
 * what others do to the file replaces the text.
 */
export class UISourceCodeFrame extends SourceFrame {
  /** Set while the frame itself changes the file, whose events then say nothing new about the text. */
  private _isChangingFile = false;
  /** Set when the text that the editor takes for the clean one could not be saved. */
  private _isCleanTextUnsaved = false;

  constructor(protected readonly _uiSourceCode: UISourceCode) {
    super(_uiSourceCode);
    _uiSourceCode.addEventListener('FormattedChanged', this._onFormattedChanged, this);
    _uiSourceCode.addEventListener('WorkingCopyChanged', this._onWorkingCopyChanged, this);
    _uiSourceCode.addEventListener('WorkingCopyCommitted', this._onWorkingCopyCommitted, this);
    _uiSourceCode.addEventListener('SavedStateUpdated', this._updateStyle, this);
    settings.textEditorAutocompletion.addChangeListener(this._enableAutocompletionIfNeeded, this);
    this._updateStyle();
    this._updateReadOnly();
  }

  /** The frame hears no more of its file. */
  dispose(): void {
    const file = this._uiSourceCode;
    file.removeEventListener('FormattedChanged', this._onFormattedChanged, this);
    file.removeEventListener('WorkingCopyChanged', this._onWorkingCopyChanged, this);
    file.removeEventListener('WorkingCopyCommitted', this._onWorkingCopyCommitted, this);
    file.removeEventListener('SavedStateUpdated', this._updateStyle, this);
    settings.textEditorAutocompletion.removeChangeListener(this._enableAutocompletionIfNeeded, this);
    this.detach();
  }

  override wasShown(): void {
    super.wasShown();
    window.addEventListener('focus', this._checkContentUpdated);
    this._checkContentUpdated();
  }

  override willHide(): void {
    super.willHide();
    window.removeEventListener('focus', this._checkContentUpdated);
    this._uiSourceCode.removeWorkingCopyGetter();
  }

  private readonly _checkContentUpdated = (): void => {
    if (this.loaded) this._uiSourceCode.checkContentUpdated();
  };

  override canEditSource(): boolean {
    return this._uiSourceCode.isEditable();
  }

  /** A working copy that is older than the frame lies on top of the first content, as one step to undo. */
  override setContent(content: string | null): void {
    const isFirst = !this.loaded;
    this.textEditor.setCompletionDictionary(undefined);
    super.setContent(content);
    const file = this._uiSourceCode;
    if (isFirst && file.isDirty()) {
      this._isCleanTextUnsaved = !this.loaded;
      super.setContent(file.workingCopy());
      this.onWorkingCopyChanged();
    }
    this._updateReadOnly();
    this._enableAutocompletionIfNeeded();
  }

  override onTextChanged(oldRange: TextRange, newRange: TextRange): void {
    super.onTextChanged(oldRange, newRange);
    const [file, editor] = [this._uiSourceCode, this.textEditor];
    this._changeFile(() => {
      if (editor.isClean() && !this._isCleanTextUnsaved) {
        file.resetWorkingCopy();
      } else file.setWorkingCopyGetter(() => editor.text());
    });
  }

  override commitEditing(): void {
    const file = this._uiSourceCode;
    if (!file.isDirty()) {
      file.saveAgain();
      return;
    }
    this._changeFile(() =>
      file.commitWorkingCopy(error => {
        if (error) Velsor.showErrorMessage(error);
      }),
    );
  }

  override populateTextAreaContextMenu(contextMenu: ContextMenu, lineNumber: number): void {
    super.populateTextAreaContextMenu(contextMenu, lineNumber);
    contextMenu.appendApplicableItems(this._uiSourceCode);
    contextMenu.appendSeparator();
  }

  /** This and the next come last, when the editor is in step with the file. */
  protected onWorkingCopyChanged(): void {}

  protected onWorkingCopyCommitted(): void {}

  private _changeFile(change: () => void): void {
    this._isChangingFile = true;
    try {
      change();
    } finally {
      this._isChangingFile = false;
    }
  }

  private _onWorkingCopyChanged(): void {
    const file = this._uiSourceCode;
    if (!this._isChangingFile) {
      this._takeWorkingCopy();
      if (!file.isDirty()) this._markClean();
    }
    if (this.loaded && file.isDirty() && this.textEditor.isClean()) this._isCleanTextUnsaved = true;
    this.onWorkingCopyChanged();
  }

  private _onWorkingCopyCommitted(): void {
    if (!this._isChangingFile) this._takeWorkingCopy();
    this._markClean();
    this._updateStyle();
    this.onWorkingCopyCommitted();
  }

  /** An editor without a text will ask for it. */
  private _takeWorkingCopy(): void {
    if (!this.loaded) return;
    const text = this._uiSourceCode.workingCopy();
    if (text !== this.textEditor.text()) this.setContent(text);
  }

  private _markClean(): void {
    this.textEditor.markClean();
    this._isCleanTextUnsaved = false;
  }

  private _onFormattedChanged({ data }: VelsorEvent<UISourceCodeEvents['FormattedChanged']>): void {
    this._updateReadOnly();
    if (!this.loaded) return;
    const editor = this.textEditor;
    const { startLine, startColumn, endLine, endColumn } = editor.selection();
    const move = (line: number, column: number) =>
      data.newFormatter.originalToFormatted(...data.oldFormatter.formattedToOriginal(line, column));
    const selection = new TextRange(...move(startLine, startColumn), ...move(endLine, endColumn));
    const isCaretInView = startLine >= editor.firstVisibleLine() && startLine <= editor.lastVisibleLine();
    const [firstLine] = move(editor.firstVisibleLine(), 0);
    // Undone, the change of form would put the pretty text into the file.
    editor.forgetText();
    this.setContent(data.content);
    this._markClean();
    editor.setSelection(selection);
    if (isCaretInView) editor.revealLine(selection.startLine);
    else editor.scrollToLine(firstLine);
  }

  /** What is typed before the text is there would take its place. */
  private _updateReadOnly(): void {
    this.setReadOnly(!this.loaded || this._uiSourceCode.formatted() || !this.canEditSource());
  }

  private _updateStyle(): void {
    const isUnsaved = this._uiSourceCode.hasUnsavedCommittedChanges();
    this.element.classList.toggle('source-frame-unsaved-committed-changes', isUnsaved);
  }

  private _enableAutocompletionIfNeeded(): void {
    const isNeeded = settings.textEditorAutocompletion.get() && !this.textEditor.readOnly();
    this.textEditor.setCompletionDictionary(isNeeded ? new SampleCompletionDictionary() : undefined);
  }
}
