import { escapeCharacters } from '../foundation/text/text.ts';
import { Velsor } from '../foundation/velsor.ts';
import { RuntimeAgent } from '../protocol/agents.ts';
import { isRecord } from '../protocol/foreign.ts';
import type { RemoteObject } from './objects/remote-object.ts';
import { collectNames } from './page-functions.ts';
import type { RuntimeModel } from './runtime-model.ts';

export type CompletionsCallback = (completions: string[], selectedIndex?: number) => void;

/** The names are the keys of a record, if the page has computed what it was asked to. */
type NamesCallback = (names: unknown) => void;

/** The full stop is not among them, so that `a.b.c` is one expression. */
const expressionStopCharacters = ' \n\t=:[({;,!+-*/&|^<>';

const objectGroup = 'completion';

const commandLineAPI = words(`dir dirxml keys values profile profileEnd monitorEvents unmonitorEvents inspect
  copy clear getEventListeners debug undebug monitor unmonitor table $ $$ $x`);

const keywords = words(`break case catch continue default delete do else finally for function if in instanceof
  new return switch this throw try typeof var void while with`);

/** Its answer releases what all questions so far have left in the page: an earlier one would take that from it. */
let latestQuestion: object | undefined;

/** How the word is joined to the expression before it. */
type Notation = 'dot' | 'bracket' | undefined;

/** Always answers, if only with an empty list. */
export function completionsForTextPrompt(
  model: RuntimeModel,
  proxyElement: Element,
  wordRange: Range,
  force: boolean,
  callback: CompletionsCallback,
): void {
  const { expression, notation } = expressionBefore(textBefore(wordRange, proxyElement));
  const prefix = wordRange.toString();

  // A full stop after a whole number begins its fraction.
  const isWholeNumber = expression && Number(expression) === Number.parseInt(expression, 10);
  if (isWholeNumber || !(prefix || expression || force)) {
    callback([]);
    return;
  }
  const question = {};
  latestQuestion = question;
  loadNames(model, expression, names => {
    if (question === latestQuestion) RuntimeAgent.releaseObjectGroup(objectGroup);
    if (!isRecord(names)) {
      callback([]);
      return;
    }
    const candidates = Object.keys(names);
    if (!notation) candidates.push(...commandLineAPI);
    if (!expression) candidates.push(...keywords);
    callback(completionsFrom(candidates.sort(), prefix, notation));
  });
}

function textBefore(wordRange: Range, element: Element): string {
  const range = wordRange.cloneRange();
  range.setStart(element, 0);
  range.setEnd(wordRange.startContainer, wordRange.startOffset);
  return range.toString();
}

function expressionBefore(text: string): { expression: string; notation?: Notation } {
  const expression = lastExpression(text);
  if (expression.endsWith('.')) return { expression: expression.slice(0, -1), notation: 'dot' };
  if (!text.endsWith('[')) return { expression };
  const owner = lastExpression(text.slice(0, -1));
  // Without an owner the bracket opens an array.
  return owner ? { expression: owner, notation: 'bracket' } : { expression };
}

function lastExpression(text: string): string {
  let start = text.length;
  while (start > 0 && !expressionStopCharacters.includes(text[start - 1])) start--;
  return text.slice(start);
}

function loadNames(model: RuntimeModel, expression: string, callback: NamesCallback): void {
  if (!expression && Velsor.debuggerModel.selectedCallFrame()) {
    Velsor.debuggerModel.getSelectedCallFrameVariables(callback);
    return;
  }
  model.evaluate(expression, objectGroup, true, true, false, false, (object, wasThrown) => {
    if (!object || wasThrown) callback(null);
    else if (object.type === 'object' || object.type === 'function') {
      object.callFunctionJSON({ text: collectNames }, undefined, callback);
    } else if (object.type === 'undefined') callback(null);
    else loadNamesOfPrimitive(model, object, callback);
  });
}

function loadNamesOfPrimitive(model: RuntimeModel, { type }: RemoteObject, callback: NamesCallback): void {
  const call = `(${collectNames})("${type}")`;
  model.evaluate(call, objectGroup, false, true, true, false, (_object, _wasThrown, result) =>
    callback(result?.value),
  );
}

function completionsFrom(names: string[], prefix: string, notation: 'dot' | 'bracket' | undefined): string[] {
  const quote = prefix.startsWith("'") ? "'" : '"';
  const completions: string[] = [];
  for (const name of names) {
    if (notation === 'dot' && !isIdentifier(name)) continue;
    const completion = notation === 'bracket' ? `${inBrackets(name, quote)}]` : name;
    if (completion.startsWith(prefix)) completions.push(completion);
  }
  return completions;
}

function isIdentifier(name: string): boolean {
  return /^[a-z_$\u008f-\uffff][a-z0-9_$\u008f-\uffff]*$/i.test(name);
}

function inBrackets(name: string, quote: string): string {
  return /^\d+$/.test(name) ? name : quote + escapeCharacters(name, `${quote}\\`) + quote;
}

function words(text: string): string[] {
  return text.split(/\s+/);
}
