/*
 * Opens a script in an editor frame, types a fixed row of keys at its start and returns the time
 * of each. The models and the file come first, then its text and breakpoints, and only then the
 * frame, which is either the bare one or the one for scripts. Two checks at the end throw if the
 * keys did not reach the text or no breakpoint was muted, so that a run in which nothing happened
 * yields no times.
 */
import '../../scrutor/ui/theme.css';
import { createScriptModels } from '../../scrutor/debugger/create-script-models.ts';
import { TextRange } from '../../scrutor/foundation/text/text-range.ts';
import { Velsor } from '../../scrutor/foundation/velsor.ts';
import { RuntimeModel } from '../../scrutor/runtime/runtime-model.ts';
import { SourceFrame } from '../../scrutor/source-view/frame/source-frame.ts';
import { nextFrame, showRoot } from '../../scrutor/source-view/testing.ts';
import { JavaScriptSourceFrame } from '../../scrutor/sources/editor/script/javascript-source-frame.ts';
import { loadPage, startWorkspace } from '../../scrutor/workspace/testing.ts';

const url = 'http://shop.test/app.js';
const breakpointCount = 20;

/** None of them begins a word, so none opens the list of completions. */
const keys = ' ;+;- ;*;/ ; ;=;< ;> ';

/** The time of each key in ms, in the frame of a script with breakpoints or in a bare one. */
export async function typeInScript(size: number, lines: number, isBare: boolean): Promise<number[]> {
  const backend = startWorkspace();
  Velsor.runtimeModel = new RuntimeModel(Velsor.resourceTreeModel);
  createScriptModels();
  loadPage(backend);
  backend.report('Debugger.scriptParsed', { scriptId: '1', url, startLine: 0, endLine: lines });
  const file = Velsor.workspace.uiSourceCodeForURL(url)!;
  file.requestContent(() => {});
  backend.answer('Debugger.getScriptSource', { scriptSource: script(size, lines) });
  for (let index = 0; index < Math.min(breakpointCount, lines); index++)
    Velsor.breakpointManager.setBreakpoint(file, Math.floor((index * lines) / breakpointCount), '', true);

  const ignore = () => {};
  const panel = {
    addToWatch: ignore,
    showUISourceCode: ignore,
    continueToLocation: ignore,
    doStepIntoSelection: ignore,
  };
  const frame = isBare ? new SourceFrame(file) : new JavaScriptSourceFrame(panel, file);
  frame.setHighlighterType('text/javascript');
  frame.show(showRoot(1000, 700).element);
  frame.setSelection(TextRange.createFromLocation(0, 0));
  frame.textEditor.focus();
  // Leaves the work of opening the file a second to finish before the first key.
  await new Promise(resolve => setTimeout(resolve, 1000));

  const times: number[] = [];
  for (const key of keys) {
    const start = performance.now();
    document.execCommand('insertText', false, key);
    // The editor hears of the change from an observer.
    await Promise.resolve();
    // Taken before the next frame, so layout and painting at the frame are left out.
    times.push(performance.now() - start);
    await nextFrame();
  }
  if (!frame.textEditor.line(0).startsWith(keys)) throw new Error('The keys have not arrived');
  if (!isBare && !document.querySelector('.cm-breakpoint-disabled')) throw new Error('Nothing was muted');
  return times;
}

/**
 * Fills up at least `size` characters and cuts them into equal lines, wherever that falls:
 * 5,000,000 on 100,000 lines makes 50 each. Line breaks come on top, and what exceeds the size is
 * dropped.
 */
function script(size: number, lines: number): string {
  let text = '';
  for (let index = 0; text.length < size; index++)
    text += `function f${index}(e){return e.id${index % 997}||"x"}`;
  const width = size / lines;
  return Array.from({ length: lines }, (_, line) => text.slice(line * width, (line + 1) * width)).join('\n');
}
