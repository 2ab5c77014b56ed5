import { refuse } from '../domain.ts';
import { PageObject, type ScriptLocation } from '../runtime/values.ts';
import type { ShopPage } from '../shop-page.ts';
import type { Cancel } from '../timers.ts';
import { type Breakpoints, isSameLine } from './breakpoints.ts';
import { closureFunctions, run, type Stop, scheduler } from './run.ts';
import { globalScope, outerScopes, type Scope } from './scopes.ts';
import type { Script } from './script.ts';

/** What holds for every load of the page. */
export interface PauseSettings {
  breakpoints: Breakpoints;
  onExceptions: boolean;
  skipsAll: boolean;
  withAsyncStack: boolean;
}

/** Whether the user wants to pause at this stop, breakpoint or not. */
type Goal = (stop: Stop) => boolean;

/** The objects of the call frames, which go when the page runs on. */
const objectGroup = 'backtrace';

/** Milliseconds from a new breakpoint to the run that meets it. */
const waitForRun = 1000;

/** Walks the run through one load's `cart.js`: the page is idle, on its way to a stop, or paused at one. */
export class Execution {
  /** The index in the run. */
  #pausedAt: number | undefined;
  #cancelWay: Cancel | undefined;
  #cancelRun: Cancel | undefined;
  /** By call frame id. */
  readonly #scopes = new Map<string, Scope[]>();

  constructor(
    private readonly page: ShopPage,
    readonly script: Script,
    private readonly settings: PauseSettings,
  ) {}

  get isPaused(): boolean {
    return this.#pausedAt !== undefined;
  }

  pause(): void {
    if (this.#isIdle) this.#go(0, () => true);
  }

  /** One that an idle page's run would meet sets it off. */
  breakpointWasSet(location: ScriptLocation): void {
    if (!this.#isIdle || !run.some(stop => isSameLine(this.#locationOf(stop), location))) return;
    this.#cancelRun?.();
    this.#cancelRun = this.page.timers.after(waitForRun, () => this.#go(0, () => false));
  }

  resume(): void {
    this.#runOn(() => false);
  }

  stepInto(): void {
    this.#runOn(() => true);
  }

  stepOver(): void {
    const depth = run[this.#current].stack.length;
    this.#runOn(({ stack }) => stack.length <= depth);
  }

  stepOut(): void {
    const depth = run[this.#current].stack.length;
    this.#runOn(({ stack }) => stack.length < depth);
  }

  continueTo({ scriptId, lineNumber, columnNumber }: ScriptLocation): void {
    const goal = scriptId === this.script.id ? this.script.codeFrom(lineNumber, columnNumber) : undefined;
    this.#runOn(stop => goal !== undefined && isSameLine(this.#locationOf(stop), goal));
  }

  /** Goes back to the first stop of the frame's function, and stays paused. */
  restart(callFrameId: string): void {
    const { stack } = run[this.#current];
    const frame =
      stack.find((_, index) => callFrameId === frameId('frame', index)) ?? refuse('No such call frame');
    this.#pausedAt = run.findIndex(({ stack: [top] }) => top.functionName === frame.functionName);
  }

  scopesOf(callFrameId: string): Scope[] {
    return this.#scopes.get(callFrameId) ?? refuse('No such call frame');
  }

  /** What a function sees beyond its own variables. */
  scopesAround(functionName: string): Scope[] {
    if (!closureFunctions.includes(functionName)) return [globalScope(this.script)];
    return outerScopes(this.script, run[this.#pausedAt ?? 0].closure);
  }

  /** The frames of the pause, at their places in the script as it now reads. */
  backtrace(): { callFrames: object[]; asyncStackTrace?: object } {
    this.#scopes.clear();
    const callFrames = this.#callFrames(run[this.#current], 'frame');
    if (!this.settings.withAsyncStack) return { callFrames };
    return {
      callFrames,
      asyncStackTrace: { description: 'setTimeout', callFrames: this.#callFrames(scheduler, 'async') },
    };
  }

  /** The script has gone, or nobody is watching any more. */
  end(): void {
    this.#cancelRun?.();
    this.#cancelWay?.();
    this.#cancelWay = undefined;
    if (this.isPaused) this.#leaveStop();
  }

  get #isIdle(): boolean {
    return !this.isPaused && !this.#cancelWay;
  }

  get #current(): number {
    return this.#pausedAt ?? refuse('The page is not paused');
  }

  #runOn(goal: Goal): void {
    const next = this.#current + 1;
    this.#leaveStop();
    this.#go(next, goal);
  }

  #leaveStop(): void {
    this.#pausedAt = undefined;
    this.#scopes.clear();
    this.page.objects.releaseGroup(objectGroup);
    this.page.send('Debugger.resumed', {});
  }

  /** The pause comes after the reply to the command that leads to it. */
  #go(from: number, goal: Goal): void {
    this.#cancelRun?.();
    const { skipsAll, onExceptions } = this.settings;
    const pausesAt = (stop: Stop) =>
      stop.thrown ? onExceptions : goal(stop) || this.#hitsAt(stop).length > 0;
    const index = run.findIndex((stop, index) => index >= from && pausesAt(stop));
    if (index < 0 || skipsAll) return;
    this.#cancelWay = this.page.timers.after(0, () => this.#stopAt(index));
  }

  #stopAt(index: number): void {
    this.#cancelWay = undefined;
    this.#pausedAt = index;
    const stop = run[index];
    const cause = stop.thrown
      ? { reason: 'exception', data: this.page.objects.wrap(stop.thrown, objectGroup) }
      : { reason: 'other', hitBreakpoints: this.#hitsAt(stop) };
    this.page.send('Debugger.paused', { ...this.backtrace(), ...cause });
  }

  #hitsAt(stop: Stop): string[] {
    return this.settings.breakpoints.hitAt(this.#locationOf(stop));
  }

  #locationOf({ stack: [top] }: Stop): ScriptLocation {
    return this.script.locationOf(top.at);
  }

  #callFrames({ stack, closure }: Stop, kind: string): object[] {
    const wrap = (object: PageObject) => this.page.objects.wrap(object, objectGroup);
    const outer = outerScopes(this.script, closure);
    return stack.map(({ functionName, at, locals }, index) => {
      const callFrameId = frameId(kind, index);
      const scopes: Scope[] = [{ type: 'local', object: new PageObject('Object', locals) }, ...outer];
      this.#scopes.set(callFrameId, scopes);
      return {
        callFrameId,
        functionName,
        location: this.script.locationOf(at),
        scopeChain: scopes.map(({ type, object }) => ({ type, object: wrap(object) })),
        this: wrap(scopes.at(-1)!.object),
      };
    });
  }
}

function frameId(kind: string, index: number): string {
  return `${kind}:${index}`;
}
