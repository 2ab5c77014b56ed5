/*
 * Holds the scripts of the current load, the breakpoints and one rehearsed run, and answers the
 * debugger's commands from them. Scripts are added when the page is parsed or a snippet is
 * compiled; adding one announces it and resolves the breakpoints in it. Commands that move or read
 * a pause go to the run, which exists from parsing until the page leaves. Settings live in one
 * object that is handed to each new run, so they carry over a reload.
 */
import { cartScript } from '../../recording/home-page/addresses.ts';
import { type Commands, type Domain, type LoadStage, Refusal, refuse } from '../domain.ts';
import { noScripts, type ResultForm } from '../runtime/runtime-domain.ts';
import { PageError, PageFunction, type ScriptLocation } from '../runtime/values.ts';
import { searchIn } from '../search.ts';
import type { ShopPage } from '../shop-page.ts';
import { type BreakpointRequest, Breakpoints } from './breakpoints.ts';
import { Execution, type PauseSettings } from './execution.ts';
import { pageScripts } from './page-scripts.ts';
import { globalScope, lookUp, type Scope } from './scopes.ts';
import { compileErrorOf, Script, type ScriptDescription } from './script.ts';

/** A rehearsed debugger: real scripts, breakpoints and syntax errors, and one run that is read from a table. */
export class DebuggerDomain implements Domain {
  readonly #scripts = new Map<string, Script>();
  /**
   * Changed in place and not replaced, because the run is given this very object.
   */
  readonly #settings: PauseSettings = {
    breakpoints: new Breakpoints(),
    onExceptions: false,
    skipsAll: false,
    withAsyncStack: false,
  };
  /** None while the page loads. */
  #execution: Execution | undefined;
  #isEnabled = false;
  #skipsUntilReload = false;
  #scriptCount = 0;

  readonly commands: Commands = {
    'Debugger.enable': () => {
      // A second enable must not announce the scripts again.
      if (this.#isEnabled) return;
      this.#isEnabled = true;
      // Scripts are parsed even while disabled, so those already there are reported now.
      for (const script of this.#scripts.values())
        this.page.send('Debugger.scriptParsed', script.announcement);
    },
    'Debugger.disable': () => {
      this.#execution?.end();
      // Drops all requests, so nothing set before comes back with the next enable.
      this.#settings.breakpoints = new Breakpoints();
      this.#isEnabled = false;
    },

    'Debugger.getScriptSource': ({ scriptId }) => ({ scriptSource: this.#script(scriptId).source }),
    'Debugger.searchInContent': ({ scriptId, ...search }) => searchIn(this.#script(scriptId).source, search),
    'Debugger.canSetScriptSource': () => ({ result: true }),
    'Debugger.setScriptSource': ({ scriptId, scriptSource }) =>
      this.#edit(this.#script(scriptId), scriptSource),
    'Debugger.compileScript': ({ expression: source, sourceURL: url }) => {
      // Checked before adding, so a faulty snippet gets no id and is not announced.
      const error = compileErrorOf(source);
      if (error) return { syntaxErrorMessage: error.message };
      return { scriptId: this.#add({ url, source, hasSourceURL: true }).id };
    },
    'Debugger.runScript': ({ scriptId, objectGroup }) => {
      // Called just to refuse an unknown id; a known script is answered with an error, as none is
      // run.
      this.#script(scriptId);
      return this.#thrown(new PageError('Error', noScripts), objectGroup);
    },

    'Debugger.setBreakpointByUrl': request => this.#setBreakpoint(request),
    'Debugger.setBreakpoint': ({ location, condition }) => {
      // The location brings the script's id and no address, so the breakpoint is bound to that one
      // script.
      const { breakpointId, locations } = this.#setBreakpoint({ ...(location as ScriptLocation), condition });
      if (locations.length) return { breakpointId, actualLocation: locations[0] };
      // This command has to name a place, so a request that found none is taken back instead of
      // waiting for later scripts.
      this.#settings.breakpoints.remove(breakpointId);
      return refuse('No code stands there');
    },
    'Debugger.removeBreakpoint': ({ breakpointId }) => this.#settings.breakpoints.remove(breakpointId),
    'Debugger.setBreakpointsActive': ({ active }) => {
      this.#settings.breakpoints.areActive = active;
    },
    // Nothing catches the run's one exception, so "all" and "uncaught" are alike.
    'Debugger.setPauseOnExceptions': ({ state }) => {
      this.#settings.onExceptions = state !== 'none';
    },
    'Debugger.setSkipAllPauses': ({ skipped, untilReload = false }) => {
      this.#settings.skipsAll = skipped;
      this.#skipsUntilReload = untilReload;
    },
    'Debugger.setAsyncCallStackDepth': ({ maxDepth }) => {
      this.#settings.withAsyncStack = maxDepth > 0;
    },

    'Debugger.pause': () => this.#running.pause(),
    'Debugger.resume': () => this.#running.resume(),
    'Debugger.stepInto': () => this.#running.stepInto(),
    'Debugger.stepOver': () => this.#running.stepOver(),
    'Debugger.stepOut': () => this.#running.stepOut(),
    'Debugger.continueToLocation': ({ location }) => this.#running.continueTo(location as ScriptLocation),
    'Debugger.getBacktrace': () => this.#running.backtrace(),
    'Debugger.restartFrame': ({ callFrameId }) => {
      // The answer's frames are read after the restart, so they show the new place.
      this.#running.restart(callFrameId);
      return { ...this.#running.backtrace(), result: {} };
    },

    'Debugger.evaluateOnCallFrame': ({ callFrameId, expression, ...form }) =>
      this.#evaluate(expression, this.#running.scopesOf(callFrameId), form),
    'Runtime.evaluate': ({ expression, ...form }) =>
      this.#evaluate(expression, [globalScope(this.#execution?.script)], form),
    'Debugger.getFunctionDetails': ({ functionId }) => ({ details: this.#functionDetails(functionId) }),
    'Debugger.setVariableValue': () => refuse(noScripts),
  };

  constructor(private readonly page: ShopPage) {
    this.#parsePage();
  }

  /** Ids are new with each load. */
  scriptAt(url: string): Script | undefined {
    // The map keeps the order of adding, so a page's script is found before a snippet with the
    // same address.
    return [...this.#scripts.values()].find(script => script.url === url);
  }

  reloading(stage: LoadStage): void {
    if (stage === 'parsed') this.#parsePage();
    if (stage !== 'leaving') return;
    // Ends the run first, so that the end of a pause is reported before the scripts are cleared.
    this.#execution?.end();
    this.#execution = undefined;
    this.#scripts.clear();
    // The requests stay and are resolved again in the scripts of the next load.
    this.#settings.breakpoints.scriptsHaveGone();
    if (this.#skipsUntilReload) this.#settings.skipsAll = false;
    if (this.#isEnabled) this.page.send('Debugger.globalObjectCleared', {});
  }

  /**
   * The way to the run for pausing, stepping and reading frames: it refuses while the debugger is
   * disabled or the page is loading.
   */
  get #running(): Execution {
    if (!this.#isEnabled) refuse('The debugger is not enabled');
    return this.#execution ?? refuse('The page is loading');
  }

  #script(scriptId: string): Script {
    return this.#scripts.get(scriptId) ?? refuse('No script with this id');
  }

  #parsePage(): void {
    for (const description of pageScripts) this.#add(description);
    // The scripts must have been added by now, since the run needs the cart script of this load.
    this.#execution = new Execution(this.page, this.scriptAt(cartScript)!, this.#settings);
  }

  #add(description: ScriptDescription): Script {
    // The count goes on over reloads, so an id from an earlier load does not come to mean another
    // script.
    const script = new Script(String(++this.#scriptCount), description);
    this.#scripts.set(script.id, script);
    // Announced before its breakpoints are resolved, so a listener knows the script that a place
    // refers to.
    if (this.#isEnabled) this.page.send('Debugger.scriptParsed', script.announcement);
    for (const resolution of this.#settings.breakpoints.resolveIn(script))
      this.page.send('Debugger.breakpointResolved', resolution);
    return script;
  }

  #edit(script: Script, source: string): object {
    const compileError = compileErrorOf(source);
    // Thrown before the text is replaced, so a faulty edit changes nothing. The place of the error
    // travels as data.
    if (compileError) throw new Refusal(compileError.message, { compileError });
    script.source = source;
    // Call frames are added only during a pause, as the edit may have moved their lines.
    return { result: {}, ...(this.#execution?.isPaused && this.#execution.backtrace()) };
  }

  #setBreakpoint(request: BreakpointRequest): { breakpointId: string; locations: ScriptLocation[] } {
    if (!this.#isEnabled) refuse('The debugger is not enabled');
    const added = this.#settings.breakpoints.add(request, [...this.#scripts.values()]);
    // Tells the run of each place found, which can set it off. With no place found or no run,
    // nothing happens.
    for (const location of added.locations) this.#execution?.breakpointWasSet(location);
    return added;
  }

  #evaluate(expression: string, scopes: Scope[], form: ResultForm): object {
    const outcome = lookUp(expression, scopes);
    // A failed lookup is an ordinary answer marked as thrown, not a refused command.
    if ('thrown' in outcome) return this.#thrown(outcome.thrown, form.objectGroup);
    return { result: this.page.runtime.result(outcome.value, form), wasThrown: false };
  }

  #thrown(error: PageError, objectGroup: string | undefined): object {
    return { result: this.page.objects.wrap(error, objectGroup), wasThrown: true };
  }

  #functionDetails(functionId: string): object {
    const { objects } = this.page;
    const { object, group } = objects.find(functionId);
    if (!(object instanceof PageFunction)) refuse('This is no function');
    const { name: functionName, location } = object;
    const scopes = this.#execution?.scopesAround(functionName) ?? [];
    // The scopes join the group of the function they were asked for, so they can be released along
    // with it.
    const scopeChain = scopes.map(({ type, object }) => ({ type, object: objects.wrap(object, group) }));
    return { functionName, location, scopeChain };
  }
}
