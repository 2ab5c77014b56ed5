/** A field or the colour picker, while it is open. */
export interface OpenEdit {
  element: Element;
  /** Closes it and takes back what it has tried out. */
  cancel(): void;
}

/** What the user is doing in the pane, so that it is not rebuilt under their hands. */
export class EditMarks {
  private _openEdit: OpenEdit | undefined;
  private readonly _userOperations = new Set<object>();

  /** `_onRelease` is called some time after a mark has gone; others may be there by then. */
  constructor(private readonly _onRelease: () => void) {}

  get isEditingStyle(): boolean {
    return Boolean(this._openEdit);
  }

  isEditingIn(element: Element): boolean {
    return Boolean(this._openEdit && element.contains(this._openEdit.element));
  }

  /** Something is being edited, or a change waits for its reply. */
  get isBusy(): boolean {
    return this.isEditingStyle || this._userOperations.size > 0;
  }

  /** One edit is open at a time. Returns what is to be called at its end. */
  beginEdit(edit: OpenEdit): () => void {
    this._openEdit = edit;
    return () => {
      if (this._openEdit === edit) this._openEdit = undefined;
      this._released();
    };
  }

  /** Returns what is to be called when the change has been answered and is shown. */
  beginUserOperation(): () => void {
    const operation = {};
    this._userOperations.add(operation);
    return () => {
      this._userOperations.delete(operation);
      this._released();
    };
  }

  /** To be called before the element's content is removed, since a field that is removed gets no blur event. */
  cancelEditIn(element: Element): void {
    if (this.isEditingIn(element)) this._openEdit?.cancel();
  }

  /** Cancels the open edit; changes that are under way hold nothing back any more. */
  clear(): void {
    this._openEdit?.cancel();
    this._userOperations.clear();
  }

  /** Not at once: between two fields there is a moment without a mark. */
  private _released(): void {
    queueMicrotask(this._onRelease);
  }
}
