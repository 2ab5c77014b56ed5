import { pageURL } from '../../../debugger/testing.ts';
import { ScrutorFrontendHost } from '../../../host/frontend-host.ts';
import type { TestBackend } from '../../../network/testing.ts';
import { ScrutorBackend } from '../../../protocol/client.ts';
import { navigate } from '../../../workspace/testing.ts';

interface Command {
  id: number;
  method: string;
  params: Record<string, unknown>;
}

interface SetBreakpoint {
  line: number;
  column: number;
  condition: string;
  /** An edit of the script takes its breakpoints out of the code, but they keep their places. */
  isActive: boolean;
}

/** Runs one script. It does at once what it is told, and answers when the test lets it. */
export class SlowPhone {
  refusesEdits = false;
  /** Never takes the next breakpoint that it is sent. */
  losesNext = false;
  hasLost = false;
  /** What the page runs. */
  text = '';
  readonly breakpoints = new Map<string, SetBreakpoint>();
  private readonly _replies: object[] = [];
  private _scriptId = 0;

  constructor(
    private readonly _backend: TestBackend,
    private readonly _url: string,
  ) {
    ScrutorFrontendHost.sendMessageToBackend = message => {
      const command = JSON.parse(message) as Command;
      if (this.losesNext && command.method === 'Debugger.setBreakpointByUrl') {
        this.losesNext = false;
        this.hasLost = true;
        return;
      }
      this._replies.push({ id: command.id, ...this._answer(command) });
    };
  }

  /** The page begins anew, and its files with it. What was asked before is answered afterwards. */
  load(text: string, isFileOfFolder = false): void {
    this.text = text;
    const [scriptId, endLine] = [String(++this._scriptId), text.split('\n').length];
    this._backend.report('Debugger.globalObjectCleared');
    if (!isFileOfFolder) navigate(this._backend, pageURL, `load-${scriptId}`);
    const range = { startLine: 0, startColumn: 0, endLine, endColumn: 0 };
    this._backend.report('Debugger.scriptParsed', { scriptId, url: this._url, ...range });
    for (const [breakpointId, breakpoint] of this.breakpoints) {
      breakpoint.isActive = true;
      const location = { scriptId, lineNumber: breakpoint.line, columnNumber: breakpoint.column };
      this._backend.report('Debugger.breakpointResolved', { breakpointId, location });
    }
  }

  /** Whether everything has been answered. */
  get isIdle(): boolean {
    return !this._replies.length;
  }

  /** Also to what is asked because of an answer. */
  answer(count = Number.POSITIVE_INFINITY): void {
    for (let left = count; left > 0 && this._replies.length; left--)
      ScrutorBackend.dispatch(JSON.stringify(this._replies.shift()));
  }

  private _answer({ method, params }: Command): object {
    const refuse = (message: string) => ({ error: { code: -32000, message } });
    switch (method) {
      case 'Debugger.getScriptSource':
        return { result: { scriptSource: this.text } };
      case 'Debugger.setScriptSource':
        if (this.refusesEdits) return refuse('Not now');
        this.text = String(params.scriptSource);
        for (const breakpoint of this.breakpoints.values()) breakpoint.isActive = false;
        return { result: {} };
      case 'Debugger.removeBreakpoint':
        return this.breakpoints.delete(String(params.breakpointId)) ? { result: {} } : refuse('Not found');
      case 'Debugger.setBreakpointByUrl':
        return this._setBreakpoint(params) ?? refuse('The place is taken');
      default:
        return { result: {} };
    }
  }

  private _setBreakpoint({ url, lineNumber, columnNumber, condition }: Record<string, unknown>) {
    const [line, column] = [Number(lineNumber), Number(columnNumber)];
    const breakpointId = `${url}:${line}:${column}`;
    if (this.breakpoints.has(breakpointId)) return undefined;
    this.breakpoints.set(breakpointId, { line, column, condition: String(condition), isActive: true });
    const locations = [{ scriptId: String(this._scriptId), lineNumber, columnNumber }];
    return { result: { breakpointId, locations } };
  }
}
