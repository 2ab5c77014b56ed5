import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { Script } from '../script.ts';
import { ComparingScriptFile } from './comparing-script-file.ts';
import { LiveEditSupport } from './live-edit-support.ts';
import { isSameCode } from './same-code.ts';

const sourceURLLine = /^\/\/[@#]\ssourceURL=\s*\S*\s*$/m;

/**
 * Ties a file to the scripts of its address, and sends them what is committed. A page may run the address again,
 * also with another text: the last script is then the one that the file is compared with.
 */
export class ResourceScriptFile extends ComparingScriptFile {
  /** The text of the last script, once it is known. */
  private _source: string | undefined;
  private _checkedScript: Script | undefined;
  /** All that were saved over, or are meant to be: an edit replaces nothing else, since nobody has seen it here. */
  private readonly _shownTexts = new Set<string>();
  /** The newest of each script: the page may have lost an earlier one. */
  private readonly _unansweredEdits = new Map<Script, object>();
  /** The scripts that have not taken the present text; whether it was unseen, as for `_edit`. */
  private readonly _refusedEdits = new Map<Script, boolean>();

  /** `_scripts` grows when the page runs the address again; `checkMapping` is to be called then. */
  constructor(
    uiSourceCode: UISourceCode,
    private readonly _scripts: readonly Script[],
    updateLocations: () => void,
  ) {
    super(uiSourceCode, updateLocations);
    uiSourceCode.addEventListener('SavedAgain', this._repeatRefusedEdits, this);
    if (uiSourceCode.isSaveUntaken()) for (const script of _scripts) this._edit(script, false);
    this._update();
  }

  override dispose(): void {
    super.dispose();
    this._uiSourceCode.removeEventListener('SavedAgain', this._repeatRefusedEdits, this);
  }

  runningText(): string | null {
    return this._scripts.at(-1)?.content() ?? null;
  }

  /** Asks for the text that runs, unless the file has no text to compare with it. */
  checkMapping(): void {
    const script = this._scripts.at(-1);
    if (!script || script === this._checkedScript || !this._uiSourceCode.contentLoaded()) return;
    this._checkedScript = script;
    script.requestContent(source => {
      if (this._checkedScript !== script) return;
      if (source === null) this._checkedScript = undefined;
      else this._source = source;
      this._update();
    });
  }

  textCommitted(before: string | null): void {
    if (before !== null) this._shownTexts.add(before);
    // The text of a dirty file was not saved but lost, which is no reason to take it from the page.
    if (!this._uiSourceCode.isDirty())
      for (const script of this._scripts) this._edit(script, before === null);
    this._update();
  }

  /** While the file is in step with the last script: whether an earlier one is known to run another text. */
  isEarlierText(script: Script): boolean {
    const newest = this._scripts.at(-1);
    const [text, source] = [this._uiSourceCode.plainContent() ?? newest?.content(), script.content()];
    if (script === newest || typeof text !== 'string' || source === null) return false;
    return !isSameCode(text, source);
  }

  protected _isOtherText(): boolean {
    const text = this._uiSourceCode.plainContent();
    if (this._unansweredEdits.size) return true;
    return text !== null && this._source !== undefined && !isSameCode(text, this._source);
  }

  private _repeatRefusedEdits(): void {
    for (const [script, isUnseen] of [...this._refusedEdits]) this._edit(script, isUnseen);
  }

  /** `isUnseen` for a text that was not made from an earlier one: it is meant to replace whatever runs. */
  private _edit(script: Script, isUnseen: boolean): void {
    // A file of a folder outlives the page, and the id may be another script's by now.
    const isRunning = () => Velsor.debuggerModel.scriptForId(script.scriptId) === script;
    if (!isRunning()) return;
    const answer = this._uiSourceCode.answerToCommit();
    let source = this._uiSourceCode.plainContent() ?? '';
    // Without the comment the script would lose its name.
    if (script.hasSourceURL && !sourceURLLine.test(source)) source += `\n //# sourceURL=${script.sourceURL}`;

    const edit = {};
    const answered = () => {
      if (this._unansweredEdits.get(script) === edit) this._unansweredEdits.delete(script);
      this._update();
    };
    const isNewest = () => script === this._scripts.at(-1);
    const send = () =>
      Velsor.debuggerModel.setScriptSource(script.scriptId, source, (error, errorData) => {
        if (error) this._refusedEdits.set(script, isUnseen);
        else if (isNewest()) this._source = script.content() ?? source;
        answered();
        if (error) LiveEditSupport.logDetailedError(error, errorData, script);
        else if (isNewest()) LiveEditSupport.logSuccess();
        answer(error);
      });

    this._refusedEdits.delete(script);
    this._unansweredEdits.set(script, edit);
    if (isUnseen) {
      // The next edit finds it still running where the page refuses this one, or takes long.
      script.requestContent(running => running !== null && this._shownTexts.add(running));
      send();
      return;
    }
    const sendIfShown = (running: string | null) => {
      if (isRunning() && this._hasShown(running)) {
        send();
        return;
      }
      this._refusedEdits.set(script, isUnseen);
      answered();
      const isMissed = isRunning() && isNewest();
      const reason = isMissed ? UIString('The text that the page runs is not known to this file.') : null;
      LiveEditSupport.logDetailedError(reason);
      answer(reason);
    };
    script.requestContent(running => {
      if (this._hasShown(running)) sendIfShown(running);
      else this._rememberEarlierTexts(() => sendIfShown(running));
    });
  }

  /** Of a file that was edited before this window was opened. The page may not have taken the last of them. */
  private _rememberEarlierTexts(callback: () => void): void {
    this._uiSourceCode.requestUneditedContent(unedited => {
      for (const text of [unedited, ...this._uiSourceCode.history.map(revision => revision._text)])
        if (text !== null) this._shownTexts.add(text);
      callback();
    });
  }

  private _hasShown(source: string | null): boolean {
    return source !== null && [...this._shownTexts].some(text => isSameCode(text, source));
  }
}
