/*
 * Shows console errors and warnings at their lines in the files. An added message either has a
 * location at once and is presented, or waits under its address until a script with that address
 * is parsed. A presented message holds a live location, whose delegate takes it out of one file
 * and puts it into the next as the mappings change. Clearing the console ends these locations and
 * empties the files.
 */
import { Velsor } from '../foundation/velsor.ts';
import type { ConsoleMessage } from '../runtime/console/console-message.ts';
import type { UILocation } from '../workspace/locations.ts';
import type { PresentationMessage } from '../workspace/ui-source-code.ts';
import type { Workspace } from '../workspace/workspace.ts';
import type { DebuggerLocation } from './debugger-location.ts';
import type { Script, ScriptLocation } from './script.ts';

/** Hands the console's errors and warnings to the files that show their places. */
export class PresentationConsoleMessageHelper {
  /** Messages that wait for a script of their address. */
  private readonly _pendingByURL = new Map<string, ConsoleMessage[]>();
  private _presented: PresentationConsoleMessage[] = [];

  constructor(private readonly _workspace: Workspace) {
    Velsor.console.addEventListener('console-message-added', ({ data }) => this._messageAdded(data));
    Velsor.console.addEventListener('repeat-count-updated', ({ data }) => this._messageRepeated(data));
    Velsor.console.addEventListener('console-cleared', () => this._consoleCleared());
    Velsor.debuggerModel.addEventListener('ParsedScriptSource', ({ data }) => this._scriptParsed(data));
    Velsor.debuggerModel.addEventListener('GlobalObjectCleared', () => this._forget());
  }

  private _messageAdded(message: ConsoleMessage): void {
    if (!message.url || !message.isErrorOrWarning()) return;
    const location = message.location();
    if (location) this._presented.push(new PresentationConsoleMessage(message, location));
    else this._wait(message.url, message);
  }

  private _messageRepeated(message: ConsoleMessage): void {
    if (!message.isErrorOrWarning()) return;
    // Compared by identity, from the newest back. A message that still waits for its script is not
    // in this list, so its repetition changes nothing here.
    this._presented.findLast(({ originalMessage }) => originalMessage === message)?.showAgain();
  }

  private _wait(url: string, message: ConsoleMessage): void {
    const pending = this._pendingByURL.get(url);
    if (pending) pending.push(message);
    else this._pendingByURL.set(url, [message]);
  }

  private _scriptParsed({ scriptId, sourceURL }: Script): void {
    const pending = this._pendingByURL.get(sourceURL) ?? [];
    // The entry goes before the loop, since `_wait` may put messages back under the same address.
    // Were the list still in the map, it would grow while it is walked, and the loop would not
    // end.
    this._pendingByURL.delete(sourceURL);
    for (const message of pending) {
      const location = message.location();
      // Scripts can share an address. If a message of script 6 waits and script 5 is parsed there,
      // the message goes back, and is presented once 6 comes. One without a location waits on as
      // well.
      if (location?.scriptId !== scriptId) this._wait(sourceURL, message);
      else this._presented.push(new PresentationConsoleMessage(message, location));
    }
  }

  private _consoleCleared(): void {
    // This ends only the live locations. The messages stay in their files until the loop below
    // clears those.
    for (const message of this._presented) message.dispose();
    this._forget();
    for (const uiSourceCode of this._workspace.uiSourceCodes()) uiSourceCode.consoleMessagesCleared();
  }

  private _forget(): void {
    this._pendingByURL.clear();
    this._presented = [];
  }
}

/** A message on a line of a file. It moves to whichever file and line show its place. */
export class PresentationConsoleMessage implements PresentationMessage {
  private readonly _liveLocation: ScriptLocation | null;
  private _uiLocation: UILocation | undefined;

  constructor(
    readonly originalMessage: ConsoleMessage,
    rawLocation: DebuggerLocation,
  ) {
    this._liveLocation = Velsor.debuggerModel.createLiveLocation(rawLocation, uiLocation => {
      this._moveTo(uiLocation);
    });
  }

  /** For the file that holds it. While it is being removed, still the old line. */
  get lineNumber(): number {
    return this._uiLocation!.lineNumber;
  }

  /** It has been repeated. */
  showAgain(): void {
    this._uiLocation?.uiSourceCode.consoleMessageAdded(this);
  }

  dispose(): void {
    this._liveLocation?.dispose();
  }

  private _moveTo(uiLocation: UILocation): void {
    // The first call has no former place, so there is nothing to remove. Later ones must reach the
    // former file before the field is overwritten.
    this._uiLocation?.uiSourceCode.consoleMessageRemoved(this);
    this._uiLocation = uiLocation;
    uiLocation.uiSourceCode.consoleMessageAdded(this);
  }
}
