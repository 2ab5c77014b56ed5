import { vi } from 'vitest';
import { settings } from '../foundation/settings/settings.ts';
import { Velsor } from '../foundation/velsor.ts';
import type { TestBackend } from '../network/testing.ts';
import { RuntimeModel } from '../runtime/runtime-model.ts';
import type { TestFolder } from '../workspace/folders/testing.ts';
import type { UILocation } from '../workspace/locations.ts';
import { loadPage, navigate, startWorkspace } from '../workspace/testing.ts';
import type { UISourceCode } from '../workspace/ui-source-code.ts';
import { createScriptModels } from './create-script-models.ts';
import type { Script } from './script.ts';

export const pageURL = 'http://shop.test/';

/**
 * A fresh backend with all models of start-up, a loaded page, an enabled debugger and no command waiting.
 * Stored breakpoints and snippets are gone unless `keepStored` says so. The calls on the console are mocks. The files of
 * a folder are listed later.
 */
export function startDebugger({
  keepStored = false,
  folder,
}: {
  keepStored?: boolean;
  folder?: TestFolder;
} = {}): TestBackend {
  if (!keepStored) {
    settings.breakpoints.set([]);
    settings.createSetting('snippets', []).set([]);
    settings.createSetting('lastSnippetIdentifier', 0).set(0);
  }
  const backend = startWorkspace(folder);
  Velsor.runtimeModel = new RuntimeModel(Velsor.resourceTreeModel);
  Velsor.log = vi.fn();
  Velsor.showErrorMessage = vi.fn();
  Velsor.showConsole = vi.fn();
  Velsor.evaluateInConsole = vi.fn();
  createScriptModels();
  loadPage(backend, pageURL);
  Velsor.debuggerModel.enableDebugger();
  backend.answer('Debugger.canSetScriptSource', { result: true });
  backend.answer('Debugger.enable');
  backend.commands.length = 0;
  return backend;
}

/** Reports a script of a thousand lines; `more` holds other parameters of the event. */
export function parseScript(backend: TestBackend, scriptId: string, url = '', more: object = {}): Script {
  const range = { startLine: 0, startColumn: 0, endLine: 1000, endColumn: 0 };
  backend.report('Debugger.scriptParsed', { scriptId, url, ...range, ...more });
  return Velsor.debuggerModel.scriptForId(scriptId)!;
}

/** Reports a script, and answers the file that shows it, with this text loaded. */
export function loadScript(
  backend: TestBackend,
  scriptId: string,
  url: string,
  scriptSource: string,
): UISourceCode {
  const { uiSourceCode } = parseScript(backend, scriptId, url).rawLocationToUILocation(0, 0)!;
  uiSourceCode.requestContent(() => {});
  backend.answer('Debugger.getScriptSource', { scriptSource });
  return uiSourceCode;
}

/** The payload of a call frame; `more` holds other members. */
export function callFrame(scriptId: string, lineNumber: number, more: object = {}): object {
  return {
    callFrameId: `frame-${scriptId}-${lineNumber}`,
    functionName: '',
    location: { scriptId, lineNumber, columnNumber: 0 },
    scopeChain: [],
    this: { type: 'undefined' },
    ...more,
  };
}

/** `more` holds other parameters of the event. */
export function pause(backend: TestBackend, callFrames: object[], more: object = {}): void {
  backend.report('Debugger.paused', { callFrames, reason: 'other', ...more });
}

/** Accepts the oldest breakpoint by address, on its own line or on the given one. Answers its id. */
export function acceptBreakpoint(backend: TestBackend, scriptId: string, resolvedLine?: number): string {
  const { url, lineNumber, columnNumber } = backend.sent('Debugger.setBreakpointByUrl')[0].params!;
  const breakpointId = `${url}:${lineNumber}:${columnNumber}`;
  const locations = [{ scriptId, lineNumber: resolvedLine ?? lineNumber, columnNumber }];
  backend.answer('Debugger.setBreakpointByUrl', { breakpointId, locations });
  return breakpointId;
}

/** The page begins anew, without scripts. */
export function reloadPage(backend: TestBackend): void {
  backend.report('Debugger.globalObjectCleared');
  navigate(backend, pageURL);
}

/** "name:line:column", counted from 0. */
export function placeOf(location: UILocation | null): string | null {
  return location && `${location.uiSourceCode.name()}:${location.lineNumber}:${location.columnNumber}`;
}
