import { linesOf } from '../foundation/text/text.ts';
import { placeFollower } from '../foundation/text/text-comparison.ts';
import { VelsorObject } from '../foundation/velsor-object.ts';
import {
  type ContentCallback,
  type ContentProvider,
  type SearchCallback,
  searchMatchesOf,
} from '../network/content-provider.ts';
import { type ResourceType, resourceTypes } from '../network/resource-type.ts';
import { DebuggerAgent } from '../protocol/agents.ts';
import { incompleteReply, optionalTextOf, recordOf } from '../protocol/foreign.ts';
import type { SourceMapping, UILocation } from '../workspace/locations.ts';
import { LiveLocation, type LiveLocationDelegate } from '../workspace/locations.ts';
import type { UISourceCode } from '../workspace/ui-source-code.ts';
import { DebuggerLocation } from './debugger-location.ts';

export interface ScriptEvents {
  /** The backend has accepted this text. */
  ScriptEdited: string;
}

/** What a script asks for its places. */
export interface ScriptPlaces extends SourceMapping {
  /** Whether the file, to which it leads, is known to have another text than the one that runs in the script. */
  hasOtherText?(uiSourceCode: UISourceCode, script: Script): boolean;
}

export interface ScriptSourceMapping extends ScriptPlaces {
  /** A mapping that can answer for the script pushes itself onto it. */
  addScript(script: Script): void;
}

/** What the backend says about an edit that it has refused. */
export interface ScriptEditError {
  compileError?: CompileError;
}

export interface CompileError {
  message: string;
  lineNumber: number;
  columnNumber: number;
}

/** What the backend says about the stack after an edit or a restart. */
export interface StackChange {
  stack_update_needs_step_in?: unknown;
}

export type EditSourceCallback = (
  error: string | null,
  errorData?: unknown,
  callFrames?: unknown,
  asyncStackTrace?: unknown,
  needsStepIn?: boolean,
) => void;

/** A piece of code that the backend has compiled: a file, an inline script, an evaluated text. */
export class Script extends VelsorObject<ScriptEvents> implements ContentProvider {
  static readonly Events = { ScriptEdited: 'ScriptEdited' } as const;
  static readonly snippetSourceURLPrefix = 'snippets:///';

  private _source: string | undefined;
  private _editCount = 0;
  /** The newest that the backend has accepted; an older one may be answered after it. */
  private _lastAcceptedEdit = 0;
  /** The last one is asked first. */
  private readonly _sourceMappings: ScriptPlaces[] = [];
  /** Absent until there is one: scripts are many, places of interest few. */
  private _liveLocations: Set<ScriptLocation> | undefined;

  /** Start and end count from 0 in the resource that holds the script; the end is not part of it. */
  constructor(
    readonly scriptId: string,
    /** Empty for an anonymous script. */
    readonly sourceURL: string,
    readonly lineOffset: number,
    readonly columnOffset: number,
    readonly endLine: number,
    readonly endColumn: number,
    readonly isContentScript: boolean,
    /** As it is written in the script; empty when it names none. */
    readonly sourceMapURL: string,
    /** Whether the address comes from a comment in the text. */
    readonly hasSourceURL: boolean,
  ) {
    super();
  }

  contentURL(): string {
    return this.sourceURL;
  }

  contentType(): ResourceType {
    return resourceTypes.Script;
  }

  /** A text that was refused is asked for again the next time. */
  requestContent(callback: ContentCallback): void {
    if (this._source !== undefined) {
      callback(this._source);
      return;
    }
    DebuggerAgent.getScriptSource(this.scriptId, (error, source: unknown) => {
      if (!error) this._source ??= optionalTextOf(source);
      if (this._source === undefined) callback(null, error ?? incompleteReply);
      else callback(this._source);
    });
  }

  /** As `requestContent` answers, without loading: null until then. */
  content(): string | null {
    return this._source ?? null;
  }

  searchInContent(query: string, caseSensitive: boolean, isRegex: boolean, callback: SearchCallback): void {
    if (!this.scriptId) {
      callback([]);
      return;
    }
    DebuggerAgent.searchInContent(this.scriptId, query, caseSensitive, isRegex, (error, result) => {
      if (error) console.error(error);
      callback(searchMatchesOf(result));
    });
  }

  /** For the debugger model, which sees to the stack afterwards. */
  editSource(newSource: string, callback: EditSourceCallback): void {
    if (!this.scriptId) {
      callback('Script failed to parse');
      return;
    }
    const edit = ++this._editCount;
    DebuggerAgent.setScriptSource(
      this.scriptId,
      newSource,
      (error, errorData, callFrames, change, asyncStackTrace) => {
        const isAccepted = !error && edit > this._lastAcceptedEdit;
        if (isAccepted) {
          this._lastAcceptedEdit = edit;
          this._takeSource(newSource);
        }
        const needsStepIn = recordOf<StackChange>(change).stack_update_needs_step_in === true;
        callback(error, errorData, callFrames, asyncStackTrace, needsStepIn);
        if (!isAccepted) return;
        this.dispatchEventToListeners('ScriptEdited', newSource);
        this.updateLocations();
      },
    );
  }

  /** Places that were taken in the old text stay at their code. Those of the reply are in the new one. */
  private _takeSource(newSource: string): void {
    if (this._source !== undefined && this._liveLocations?.size) {
      const follow = placeFollower(linesOf(this._source), linesOf(newSource));
      for (const liveLocation of this._liveLocations) liveLocation._follow(follow);
    }
    this._source = newSource;
  }

  /** Whether it stands inside a document. */
  isInlineScript(): boolean {
    return Boolean(this.sourceURL) && (this.lineOffset !== 0 || this.columnOffset !== 0);
  }

  isAnonymousScript(): boolean {
    return !this.sourceURL;
  }

  isSnippet(): boolean {
    return this.sourceURL.startsWith(Script.snippetSourceURLPrefix);
  }

  contains(lineNumber: number, columnNumber: number): boolean {
    const sinceStart = lineNumber - this.lineOffset || columnNumber - this.columnOffset;
    const untilEnd = this.endLine - lineNumber || this.endColumn - columnNumber;
    return sinceStart >= 0 && untilEnd > 0;
  }

  /** The mapping comes before all earlier ones, and stays; where it has no answer they are asked. */
  pushSourceMapping(mapping: ScriptPlaces): void {
    this._sourceMappings.push(mapping);
    this.updateLocations();
  }

  /** Where the user sees the position now. With `isExact`, only a file with the text of this script will do. */
  rawLocationToUILocation(lineNumber: number, columnNumber = 0, isExact = false): UILocation | null {
    const rawLocation = new DebuggerLocation(this.scriptId, lineNumber, columnNumber);
    for (const mapping of this._sourceMappings.toReversed()) {
      const uiLocation = mapping.rawLocationToUILocation(rawLocation);
      if (!uiLocation || (isExact && mapping.hasOtherText?.(uiLocation.uiSourceCode, this))) continue;
      return uiLocation.uiSourceCode.overrideLocation(uiLocation);
    }
    console.assert(false, 'Script raw location can not be mapped to any ui location.');
    return null;
  }

  /** For mappings whose answers have changed. */
  updateLocations(): void {
    const liveLocations = this._liveLocations;
    if (!liveLocations) return;
    for (const liveLocation of [...liveLocations]) {
      // The delegate of one may end another.
      if (liveLocations.has(liveLocation)) liveLocation.update();
    }
  }

  /**
   * The delegate is called before this returns, and at every change until the location is disposed. For `isExact`
   * see `rawLocationToUILocation`.
   */
  createLiveLocation(
    rawLocation: DebuggerLocation,
    updateDelegate: LiveLocationDelegate,
    isExact = false,
  ): ScriptLocation {
    console.assert(rawLocation.scriptId === this.scriptId, 'The location belongs to another script.');
    const liveLocation = new ScriptLocation(this, rawLocation, updateDelegate, isExact);
    this._liveLocations ??= new Set();
    this._liveLocations.add(liveLocation);
    liveLocation.update();
    return liveLocation;
  }

  _removeLiveLocation(liveLocation: ScriptLocation): void {
    this._liveLocations?.delete(liveLocation);
  }
}

/** Follows a position of a script through every change of its mappings, and through edits of its text. */
export class ScriptLocation extends LiveLocation<DebuggerLocation> {
  private _place: [lineNumber: number, columnNumber: number];

  constructor(
    private readonly _script: Script,
    rawLocation: DebuggerLocation,
    updateDelegate: LiveLocationDelegate,
    private readonly _isExact: boolean,
  ) {
    super(rawLocation, updateDelegate);
    this._place = [rawLocation.lineNumber, rawLocation.columnNumber];
  }

  uiLocation(): UILocation | null {
    return this._script.rawLocationToUILocation(...this._place, this._isExact);
  }

  /** For the script, which tells the delegate. */
  _follow(follow: ReturnType<typeof placeFollower>): void {
    this._place = follow(...this._place);
  }

  override dispose(): void {
    super.dispose();
    this._script._removeLiveLocation(this);
  }
}
