import { DebuggerLocation } from '../../debugger/debugger-location.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import { ProfilerAgent, registerProfilerDispatcher } from '../../protocol/agents.ts';
import { textOf } from '../../protocol/foreign.ts';
import type { Dispatcher } from '../../protocol/signatures.ts';
import {
  ConsoleMessage,
  MessageLevel,
  MessageSource,
  MessageType,
} from '../../runtime/console/console-message.ts';
import { type CPUProfile, isCPUProfile } from './cpu-profile.ts';

declare module '../../foundation/velsor.ts' {
  interface VelsorNamespace {
    cpuProfilerModel: CPUProfilerModel;
  }
}

/** A profile that the page's own code has started and ended. */
export interface ConsoleProfile {
  uid: number;
  title: string;
  profile: CPUProfile;
}

export interface CPUProfilerModelDelegate {
  consoleProfileFinished(finished: ConsoleProfile): void;
}

export interface CPUProfilerModelEvents {
  'profile-started': undefined;
  'profile-stopped': undefined;
}

/**
 * Hears of the page's console profiles. Their lines are written at once, so that they stand in their place among
 * the page's others; the profiles wait here until the panel's code has come.
 */
export class CPUProfilerModel extends VelsorObject<CPUProfilerModelEvents> implements Dispatcher<'Profiler'> {
  static readonly EventTypes = {
    ProfileStarted: 'profile-started',
    ProfileStopped: 'profile-stopped',
  } as const;

  private _delegate: CPUProfilerModelDelegate | null = null;
  private readonly _waiting: ConsoleProfile[] = [];
  private _isRecording = false;
  private _nextProfileId = 1;
  private _nextAnonymousConsoleProfileNumber = 1;
  private readonly _anonymousConsoleProfileIdToTitle = new Map<string, string>();

  constructor() {
    super();
    registerProfilerDispatcher(this);
    ProfilerAgent.enable();
  }

  /** The delegate gets what has waited, in order. */
  setDelegate(delegate: CPUProfilerModelDelegate): void {
    this._delegate = delegate;
    for (const finished of this._waiting.splice(0)) delegate.consoleProfileFinished(finished);
  }

  /** Recorded profiles and those of the console share one count. */
  takeProfileUid(): number {
    return this._nextProfileId++;
  }

  setRecording(isRecording: boolean): void {
    this._isRecording = isRecording;
    this.dispatchEventToListeners(isRecording ? 'profile-started' : 'profile-stopped');
  }

  isRecordingProfile(): boolean {
    return this._isRecording;
  }

  consoleProfileStarted(id?: unknown, location?: unknown, givenTitle?: unknown): void {
    let title = textOf(givenTitle);
    if (!title) {
      title = this._nextAnonymousTitle();
      this._anonymousConsoleProfileIdToTitle.set(textOf(id), title);
    }
    addMessageToConsole(MessageType.Profile, location, title);
  }

  consoleProfileFinished(id?: unknown, location?: unknown, profile?: unknown, givenTitle?: unknown): void {
    const startTitle = this._anonymousConsoleProfileIdToTitle.get(textOf(id));
    this._anonymousConsoleProfileIdToTitle.delete(textOf(id));
    if (!isCPUProfile(profile)) return;
    const title = textOf(givenTitle) || startTitle || this._nextAnonymousTitle();
    const finished = { uid: this.takeProfileUid(), title, profile };
    addMessageToConsole(MessageType.ProfileEnd, location, `${title}#${finished.uid}`);
    if (this._delegate) {
      this._delegate.consoleProfileFinished(finished);
      return;
    }
    this._waiting.push(finished);
    // The panel's CPU type makes itself the delegate.
    Velsor.scrutorView.withPanel('profiles', () => {});
  }

  private _nextAnonymousTitle(): string {
    return UIString('Profile %s', this._nextAnonymousConsoleProfileNumber++);
  }
}

function addMessageToConsole(type: MessageType, payload: unknown, text: string): void {
  const { scriptId, lineNumber, columnNumber } = DebuggerLocation.fromPayload(payload);
  // The script's own, as in all messages of the page: the link leads on to the file that it was made from.
  const url = Velsor.debuggerModel.scriptForId(scriptId)?.sourceURL;
  // A message counts from 1.
  const [line, column] = [lineNumber + 1, columnNumber + 1];
  Velsor.console.addMessage(
    ConsoleMessage.create(MessageSource.ConsoleAPI, MessageLevel.Debug, text, type, url, line, column),
  );
}
