/*
 * Holds the console's input line and the way from an expression to its printed result. Enter and
 * calls from outside meet in one private method, which adds the command to the console, has the
 * runtime model evaluate it, and adds the result or the refusal when the reply comes. The history
 * is written to the settings with each command it takes in, and read back when a prompt is
 * constructed. The shortcuts for clearing are defined here once, for the prompt, the console panel
 * and the list of shortcuts.
 */
import { briefWait, inTime } from '../foundation/in-time.ts';
import { createElementWithClass } from '../foundation/page/elements.ts';
import { consume, isEnterKey } from '../foundation/page/events.ts';
import { settings } from '../foundation/settings/settings.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { userMetrics } from '../foundation/user-metrics.ts';
import { Velsor } from '../foundation/velsor.ts';
import { TextPromptWithHistory } from '../grids/prompt/text-prompt-with-history.ts';
import { isMac } from '../host/platform.ts';
import { type FunctionDetails, loadFunctionDetails } from '../runtime/objects/function-details.ts';
import type { RemoteObject } from '../runtime/objects/remote-object.ts';
import { KeyboardShortcut, type ShortcutDescriptor } from '../ui/input/keyboard-shortcut.ts';
import { Shortcuts } from '../ui/input/shortcuts.ts';
import { ConsoleCommand, ConsoleCommandRefusal, ConsoleCommandResult } from './messages/console-command.ts';

/** Commands that the next start of the front-end still knows. */
const storedHistoryLength = 30;

/**
 * Ctrl+L works on every platform; a Mac has Cmd+K as well, which stands first.
 */
export function clearShortcuts(): ShortcutDescriptor[] {
  const { makeDescriptor, Modifiers } = KeyboardShortcut;
  const everywhere = makeDescriptor('l', Modifiers.Ctrl);
  return isMac() ? [makeDescriptor('k', Modifiers.Meta), everywhere] : [everywhere];
}

/**
 * The true lets a guarded handler, such as the console panel's, yield true after clearing and
 * false where the keys were not meant for the console.
 */
export function clearConsole(): boolean {
  Velsor.console.requestClearMessages();
  return true;
}

/** Takes commands, runs them in the inspected page, and puts command and result into the console. */
export class ConsolePrompt {
  readonly element = createElementWithClass('div');
  /**
   * The model is looked up at each request for completions, not when the prompt is made.
   */
  readonly prompt = new TextPromptWithHistory((...args) =>
    Velsor.runtimeModel.completionsForTextPrompt(...args),
  );
  private readonly _shortcuts = new Shortcuts();

  /** Stands at the end of `parent`. */
  constructor(parent: Element) {
    this.element.id = 'console-prompt';
    this.element.className = 'source-code';
    // Keeps the formatting of pasted text out of the code.
    this.element.contentEditable = 'plaintext-only';
    // A tablet's keyboard would write code as it writes sentences.
    this.element.autocapitalize = 'off';
    this.element.setAttribute('autocorrect', 'off');
    parent.append(this.element);

    this.prompt.setSuggestBoxEnabled('generic-suggest');
    this.prompt.renderAsBlock();
    const proxy = this.prompt.attach(this.element);
    proxy.classList.add('console-prompt-row');
    proxy.addEventListener('keydown', event => {
      if (isEnterKey(event)) this._enterKeyPressed(event);
      else this._shortcuts.handle(event);
    });
    // The list would stay over whatever the user has turned to.
    proxy.addEventListener('focusout', () => this.withdrawCompletions());
    // Must come before the first command: storing writes the prompt's whole recent history, and
    // would otherwise replace the saved commands with the new one alone.
    this.prompt.setHistoryData(settings.consoleHistory.get());
    this._registerShortcuts();
  }

  /** Leaves only what the user has typed. */
  withdrawCompletions(): void {
    this.prompt.hideSuggestBox();
    this.prompt.clearAutoComplete(true);
  }

  /** Runs the expression and leaves the user alone who may be typing. */
  evaluate(expression: string, showResultOnly = false): void {
    // With only the result wanted, the expression appears neither in the history nor as a command
    // in the console.
    if (!showResultOnly) {
      this.prompt.addHistoryItem(expression);
      this._storeHistory();
    }
    this._run(expression, false, showResultOnly);
  }

  /**
   * Only the clearing gets a handler here. The other keys are merely described for the shortcuts
   * screen.
   */
  private _registerShortcuts(): void {
    const { Keys, Modifiers, makeDescriptor } = KeyboardShortcut;
    this._shortcuts.add(clearShortcuts(), clearConsole);

    const section = Velsor.shortcutsScreen.section(UIString('Console'));
    section.addAlternateKeys(clearShortcuts(), UIString('Clear console'));
    section.addKey(makeDescriptor(Keys.Tab), UIString('Autocomplete common prefix'));
    section.addKey(makeDescriptor(Keys.Right), UIString('Accept suggestion'));
    const lines = [makeDescriptor(Keys.Down), makeDescriptor(Keys.Up)];
    section.addRelatedKeys(lines, UIString('Next/previous line'));
    if (isMac()) {
      const commands = [makeDescriptor('n', Modifiers.Ctrl), makeDescriptor('p', Modifiers.Ctrl)];
      section.addRelatedKeys(commands, UIString('Next/previous command'));
    }
    section.addKey(makeDescriptor(Keys.Enter), UIString('Execute command'));
  }

  private _enterKeyPressed(event: KeyboardEvent): void {
    // With one of these modifiers the event is not consumed, so the key keeps its usual effect in
    // the editable text. Meta is not among them.
    if (event.altKey || event.ctrlKey || event.shiftKey) return;
    consume(event, true);
    // Has to precede the reading of the text, or a completion that was merely suggested could be
    // run along with it.
    this.prompt.clearAutoComplete(true);
    const { text } = this.prompt;
    // An empty prompt still swallows the key, but runs and stores nothing.
    if (!text) return;
    // At once: a command that stops at a breakpoint may be wanted again before it has a result.
    this.prompt.pushHistoryItem(text);
    this._storeHistory();
    this.prompt.text = '';
    this._run(text, true, false);
  }

  private _storeHistory(): void {
    // Takes the newest from the end: of 45 commands the last 30 are saved, and of 12 all. The
    // prompt's own history is not shortened by this.
    settings.consoleHistory.set(this.prompt.committedHistory.slice(-storedHistoryLength));
  }

  private _run(text: string, useCommandLineAPI: boolean, showResultOnly: boolean): void {
    const command = showResultOnly ? undefined : new ConsoleCommand(text);
    // Added before the evaluation starts, so that the command stands above its result. The same
    // object goes to the result or refusal later, which ties the two together.
    if (command) Velsor.console.addMessage(command);
    Velsor.runtimeModel.evaluate(
      text,
      'console',
      useCommandLineAPI,
      false,
      false,
      true,
      (result, wasThrown, _value, refusal = '') => {
        // No result means that the evaluation itself was refused. An expression that throws still
        // has a result, with the flag set.
        if (result) printResult(result, wasThrown, command);
        else Velsor.console.addMessage(new ConsoleCommandRefusal(refusal, command));
      },
    );
    // Counts each evaluation when it is sent, whatever becomes of it, including those that show
    // only a result.
    userMetrics.ConsoleEvaluated.record();
  }
}

/** A function comes a little later, with a link to its definition if the backend tells it in time. */
function printResult(result: RemoteObject, wasThrown: boolean, command: ConsoleCommand | undefined): void {
  // Without a place the message is made with no link.
  const print = (...place: [url?: string, line?: number, column?: number]) =>
    Velsor.console.addMessage(new ConsoleCommandResult(result, wasThrown, command, ...place));
  if (result.type !== 'function') {
    print();
    return;
  }
  // Details may be missing, the script may be unknown, or it may have no address. In each case the
  // function is printed without a link rather than not at all.
  const printWithPlace = (details: FunctionDetails | null) => {
    const location = details?.location;
    const url = location && Velsor.debuggerModel.scriptForId(location.scriptId)?.sourceURL;
    if (url) print(url, location.lineNumber + 1, location.columnNumber + 1);
    else print();
  };
  // As this waits for a reply, other messages can come between the command and its function.
  loadFunctionDetails(result, inTime(printWithPlace, print, briefWait));
}
