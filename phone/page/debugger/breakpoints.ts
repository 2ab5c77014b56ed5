/*
 * Keeps the breakpoints that were asked for and, apart from them, the places where they landed in
 * the present scripts. A request outlives its scripts: when they go, only the places are
 * forgotten, and each new script is matched against the requests again. Hits are looked up among
 * the places.
 */
import type { ScriptLocation } from '../runtime/values.ts';
import type { Script } from './script.ts';

/** By address it holds for every script of that address, also after a reload; by id for that one script. */
export interface BreakpointRequest {
  url?: string;
  scriptId?: string;
  lineNumber: number;
  columnNumber?: number;
  /** Kept, and never tested. */
  condition?: string;
}

export interface Resolution {
  breakpointId: string;
  location: ScriptLocation;
}

export class Breakpoints {
  /**
   * While false nothing is hit, but requests and places are kept and scripts are still resolved.
   */
  areActive = true;
  readonly #requests = new Map<string, BreakpointRequest>();
  #resolutions: Resolution[] = [];
  #count = 0;

  /**
   * The locations may be empty. The request is kept even then, as a later script may match it.
   */
  add(request: BreakpointRequest, scripts: Script[]): { breakpointId: string; locations: ScriptLocation[] } {
    const breakpointId = `breakpoint:${++this.#count}`;
    this.#requests.set(breakpointId, request);
    const resolutions = scripts.flatMap(script => this.#resolve(breakpointId, script));
    return { breakpointId, locations: resolutions.map(({ location }) => location) };
  }

  remove(breakpointId: string): void {
    this.#requests.delete(breakpointId);
    this.#resolutions = this.#resolutions.filter(resolution => resolution.breakpointId !== breakpointId);
  }

  /** Where the breakpoints stand in a script that is new. */
  resolveIn(script: Script): Resolution[] {
    return [...this.#requests.keys()].flatMap(breakpointId => this.#resolve(breakpointId, script));
  }

  /** Those that stop the page on this line. */
  hitAt(place: ScriptLocation): string[] {
    if (!this.areActive) return [];
    // All breakpoints on the line count, whatever their columns, so one stop can name several.
    const hits = this.#resolutions.filter(({ location }) => isSameLine(location, place));
    return hits.map(({ breakpointId }) => breakpointId);
  }

  scriptsHaveGone(): void {
    this.#resolutions = [];
  }

  /**
   * Also records the place it finds, so resolving the same pair twice would make a hit name the
   * breakpoint twice.
   */
  #resolve(breakpointId: string, script: Script): Resolution[] {
    const { url, scriptId, lineNumber, columnNumber = 0 } = this.#requests.get(breakpointId)!;
    // An address takes precedence; the script's id counts only without one.
    const isMeant = url ? url === script.url : scriptId === script.id;
    // The place found may lie after the one asked for, as with a breakpoint set on a comment.
    const location = isMeant && script.codeFrom(lineNumber, columnNumber);
    if (!location) return [];
    const resolution = { breakpointId, location };
    this.#resolutions.push(resolution);
    return [resolution];
  }
}

export function isSameLine(a: ScriptLocation, b: ScriptLocation): boolean {
  return a.scriptId === b.scriptId && a.lineNumber === b.lineNumber;
}
