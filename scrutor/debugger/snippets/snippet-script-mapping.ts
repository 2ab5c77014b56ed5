/*
 * Ties each compiled script of a snippet to the file whose current run has the same source URL,
 * and then carries positions over between the two with line and column unchanged. Both
 * translations depend on the tie that addScript makes, so they give no place for a script that the
 * file has released. The map of files belongs to the model, which adds and deletes entries while
 * this object reads them.
 */
import { Velsor } from '../../foundation/velsor.ts';
import { UILocation } from '../../workspace/locations.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { DebuggerLocation } from '../debugger-location.ts';
import { Script, type ScriptSourceMapping } from '../script.ts';
import { SnippetScriptFile } from './snippet-script-file.ts';

/** Shows the script of a snippet's latest run in the snippet's file, line for line. */
export class SnippetScriptMapping implements ScriptSourceMapping {
  /** `_files` by the id of their snippet. */
  constructor(private readonly _files: ReadonlyMap<string, SnippetScriptFile>) {}

  addScript(script: Script): void {
    const file = this._fileFor(script);
    // A released file has no run number, and a file run again has a higher one. If snippet 3 is at
    // run 13, a script that arrives late for 3_12 finds the file but not its URL, and stays
    // unmapped.
    if (file?.evaluationIndex === undefined || file.evaluationURL() !== script.sourceURL) return;
    console.assert(!file.script, 'The run of the snippet has a script already.');
    file.script = script;
    // The tie above comes first, because the translations compare against it if the push asks for
    // a location.
    script.pushSourceMapping(this);
  }

  rawLocationToUILocation({ scriptId, lineNumber, columnNumber }: DebuggerLocation): UILocation | null {
    const script = Velsor.debuggerModel.scriptForId(scriptId);
    const file = script && this._fileFor(script);
    return file?.script === script ? new UILocation(file.uiSourceCode, lineNumber, columnNumber) : null;
  }

  uiLocationToRawLocation(
    uiSourceCode: UISourceCode,
    lineNumber: number,
    columnNumber: number,
  ): DebuggerLocation | null {
    const file = uiSourceCode.scriptFile();
    if (!(file instanceof SnippetScriptFile) || !file.script) return null;
    return Velsor.debuggerModel.createRawLocation(file.script, lineNumber, columnNumber);
  }

  snippetIdForSourceURL(sourceURL: string): string | null {
    const prefix = Script.snippetSourceURLPrefix;
    // The id ends at the first underscore: the prefix followed by 3_12 gives 3. The run number is
    // dropped, so scripts of older runs give the same id.
    return sourceURL.startsWith(prefix) ? sourceURL.slice(prefix.length).split('_', 1)[0] : null;
  }

  private _fileFor({ sourceURL }: Script): SnippetScriptFile | undefined {
    const id = this.snippetIdForSourceURL(sourceURL);
    return id === null ? undefined : this._files.get(id);
  }
}
