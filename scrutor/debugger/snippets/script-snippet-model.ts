import { settings } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { DebuggerAgent } from '../../protocol/agents.ts';
import { incompleteReply, isRecord, textOf } from '../../protocol/foreign.ts';
import { ConsoleMessage, type MessageLevel } from '../../runtime/console/console-message.ts';
import type { Project } from '../../workspace/project.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { Workspace } from '../../workspace/workspace.ts';
import type { Breakpoint } from '../breakpoints/breakpoint.ts';
import type { BreakpointLocation } from '../breakpoints/breakpoint-lines.ts';
import { SnippetScriptFile } from './snippet-script-file.ts';
import { SnippetScriptMapping } from './snippet-script-mapping.ts';
import { countOf, type Snippet, SnippetStorage } from './snippet-storage.ts';
import { SnippetsProjectDelegate } from './snippets-project-delegate.ts';

declare module '../../foundation/velsor.ts' {
  interface VelsorNamespace {
    scriptSnippetModel: ScriptSnippetModel;
  }
}

export type RenameSnippetCallback = (success: boolean, newName?: string) => void;

/** Makes files of the stored snippets, and runs them in the inspected page. */
export class ScriptSnippetModel {
  private readonly _snippetStorage = new SnippetStorage();
  private readonly _lastEvaluationIndexSetting = settings.createSetting('lastSnippetEvaluationIndex', 0);
  /** By the id of their snippet. */
  private readonly _files = new Map<string, SnippetScriptFile>();
  private readonly _projectDelegate = new SnippetsProjectDelegate(this);
  private readonly _project: Project;
  readonly scriptMapping = new SnippetScriptMapping(this._files);

  constructor(workspace: Workspace) {
    this._project = workspace.addProject(this._projectDelegate);
    Velsor.debuggerModel.addEventListener('GlobalObjectCleared', () => {
      for (const file of this._files.values()) {
        file.release();
        file.endPastRun();
      }
    });
    this.reset();
  }

  project(): Project {
    return this._project;
  }

  /** Makes all files anew from what is stored. */
  reset(): void {
    this._files.clear();
    this._projectDelegate.reset();
    for (const snippet of this._snippetStorage.snippets()) this._addScriptSnippet(snippet);
  }

  /** Answers the path of its file. */
  createScriptSnippet(content: string): string {
    const snippet = this._snippetStorage.createSnippet();
    if (!snippet.setContent(content)) Velsor.showErrorMessage(storageError(snippet.name));
    return this._addScriptSnippet(snippet);
  }

  deleteScriptSnippet(path: string): void {
    const file = this._fileAt(path);
    if (!file) return;
    this._snippetStorage.deleteSnippet(file.snippet);
    removeBreakpoints(file.uiSourceCode);
    file.release();
    file.endPastRun();
    this._files.delete(file.snippet.id);
    this._projectDelegate.removeFile(path);
  }

  /** For the project, whose callback moves the file. */
  renameScriptSnippet(name: string, newName: string, callback: RenameSnippetCallback): void {
    const trimmed = newName.trim();
    const file = this._fileAt(name);
    // Another window may have renamed a snippet whose file has its former name here.
    const isTaken = this._snippetStorage.snippetForName(trimmed) ?? this._fileAt(trimmed);
    const isFree = trimmed && !trimmed.includes('/') && !isTaken;
    if (!file || !isFree || !file.snippet.setName(trimmed)) {
      callback(false);
      return;
    }
    // Breakpoints know their file by its path.
    const breakpoints = removeBreakpoints(file.uiSourceCode);
    callback(true, trimmed);
    restoreBreakpoints(file.uiSourceCode, breakpoints);
  }

  /** Runs the text as the user sees it, saved or not, and puts the outcome into the console. */
  evaluateScriptSnippet(uiSourceCode: UISourceCode): void {
    const file = uiSourceCode.scriptFile();
    if (!(file instanceof SnippetScriptFile)) return;
    if (!uiSourceCode.isDirty()) {
      // Another window may have saved it since it was opened here, if it ever was.
      uiSourceCode.requestContent(() => {});
      uiSourceCode.checkContentUpdated();
    }
    this._release(file);
    file.endPastRun();
    const evaluationIndex = countOf(this._lastEvaluationIndexSetting.refresh()) + 1;
    this._lastEvaluationIndexSetting.set(evaluationIndex);
    file.evaluationIndex = evaluationIndex;
    const expression = uiSourceCode.workingCopy() ?? file.snippet.content;
    file.runText = expression;

    if (Velsor.debuggerModel.selectedCallFrame()) {
      Velsor.evaluateInConsole(`${expression}\n//# sourceURL=${file.evaluationURL()}\n`, true);
      return;
    }
    Velsor.showConsole();
    DebuggerAgent.compileScript(expression, file.evaluationURL(), (error, scriptId, syntaxErrorMessage) => {
      if (file.evaluationIndex !== evaluationIndex) return;
      if (error || !(scriptId || syntaxErrorMessage)) printRefusal(error || incompleteReply);
      else if (!scriptId) print('error', textOf(syntaxErrorMessage));
      else {
        // The backend has reported the script by now, so this time they reach it.
        restoreBreakpoints(uiSourceCode, removeBreakpoints(uiSourceCode));
        runScript(textOf(scriptId));
      }
    });
  }

  /** The error text, empty when the content was stored. */
  _setScriptSnippetContent(name: string, content: string): string {
    return this._fileAt(name)?.snippet.setContent(content) ? '' : storageError(name);
  }

  /** Other windows may have saved it since, or deleted it: then there is none. */
  _storedContent(snippet: Snippet): string | null {
    this._snippetStorage.refresh();
    return this._snippetStorage.snippetForId(snippet.id) ? snippet.content : null;
  }

  private _addScriptSnippet(snippet: Snippet): string {
    const path = this._projectDelegate.addSnippet(snippet);
    const uiSourceCode = this._project.uiSourceCode(path)!;
    const file = new SnippetScriptFile(snippet, uiSourceCode);
    this._files.set(snippet.id, file);
    uiSourceCode.setScriptFile(file);
    uiSourceCode.setSourceMapping(this.scriptMapping);
    for (const type of ['WorkingCopyChanged', 'WorkingCopyCommitted'] as const)
      uiSourceCode.addEventListener(type, () => this._scriptSnippetEdited(file));
    return path;
  }

  private _fileAt(path: string): SnippetScriptFile | undefined {
    const file = this._project.uiSourceCode(path)?.scriptFile();
    return file instanceof SnippetScriptFile ? file : undefined;
  }

  /** The script still lives in the page: until the next run it keeps the breakpoints, in the file that shows it. */
  private _scriptSnippetEdited(file: SnippetScriptFile): void {
    const { script, uiSourceCode, runText } = file;
    if (!script || uiSourceCode.presentText() === runText) return;
    const breakpoints = this._release(file);
    const uiLocation = script.rawLocationToUILocation(0, 0);
    if (uiLocation) file.pastBreakpoints = restoreBreakpoints(uiLocation.uiSourceCode, breakpoints);
  }

  /** The file's breakpoints leave the backend and wait for the next run. */
  private _release(file: SnippetScriptFile): BreakpointLocation[] {
    const breakpoints = removeBreakpoints(file.uiSourceCode);
    file.release();
    restoreBreakpoints(file.uiSourceCode, breakpoints);
    return breakpoints;
  }
}

function removeBreakpoints(uiSourceCode: UISourceCode): BreakpointLocation[] {
  const locations = Velsor.breakpointManager.breakpointLocationsForUISourceCode(uiSourceCode);
  for (const { breakpoint } of locations) breakpoint.remove();
  return locations;
}

function restoreBreakpoints(uiSourceCode: UISourceCode, locations: BreakpointLocation[]): Breakpoint[] {
  return locations.map(({ breakpoint, uiLocation: { lineNumber } }) =>
    Velsor.breakpointManager.restoreBreakpoint(
      uiSourceCode,
      lineNumber,
      breakpoint.condition(),
      breakpoint.enabled(),
    ),
  );
}

function runScript(scriptId: string): void {
  const contextId = Velsor.runtimeModel.currentExecutionContext()?.id;
  DebuggerAgent.runScript(scriptId, contextId, 'console', false, (error, result, wasThrown) => {
    if (error || !isRecord(result)) printRefusal(error || incompleteReply);
    else print(wasThrown ? 'error' : 'log', '', [result]);
    Velsor.runtimeModel.dispatchEventToListeners('ValuesChanged');
  });
}

function printRefusal(reason: string): void {
  print('error', UIString('The snippet could not be run: %s', reason));
}

function print(level: MessageLevel, text: string, parameters?: unknown[]): void {
  Velsor.console.addMessage(ConsoleMessage.create('javascript', level, text, 'log', '', 0, 0, 1, parameters));
}

function storageError(name: string): string {
  return UIString("Could not save %s: the browser's storage is full.", name);
}
