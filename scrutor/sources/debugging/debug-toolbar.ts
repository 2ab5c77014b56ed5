/*
 * Builds the debugger's row of buttons and turns presses, keys and chosen locations into commands,
 * functions that take a `done` callback. The commands go to the pause handler, which runs them
 * through leavePause or requestPause. A command that makes the page go on first tells the
 * execution line and then calls the model: steps and jumps use goToNext, the plain and the long
 * resume use runToNext. Choosing a call to step into hangs on the command key, whose press starts
 * the choice and whose release ends it.
 */
import type { DebuggerLocation } from '../../debugger/debugger-location.ts';
import { createElementWithClass } from '../../foundation/page/elements.ts';
import { keyCodeOf } from '../../foundation/page/keys.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { DebuggerAgent } from '../../protocol/agents.ts';
import { SourcesPanelDescriptor } from '../../shell/descriptors/sources-panel-descriptor.ts';
import type { Panel } from '../../shell/panel.ts';
import { StatusBarButton } from '../../ui/bar/status-bar-button.ts';
import { KeyboardShortcut } from '../../ui/input/keyboard-shortcut.ts';
import { createPauseOnExceptionsButton, DebuggerButtons, type DebuggerCommands } from './debugger-buttons.ts';
import type { ExecutionLine } from './execution-line.ts';
import type { DebuggerCommand, PauseHandler } from './pause-handler.ts';

export interface DebugToolbarOptions {
  pauseHandler: PauseHandler;
  executionLine: ExecutionLine;
  /**
   * Made by the caller; the toolbar only gives it a place in the row.
   */
  breakpointsSwitch: StatusBarButton;
  /** Whose keys these are. */
  panel: Pick<Panel, 'element' | 'registerShortcuts'>;
  runSnippet(): boolean;
}

/** How long the long resume keeps the page from pausing, in ms. */
const longResumeTime = 500;

/** The row of the debugger's buttons, and every way in which the user makes the page pause or go on. */
export class DebugToolbar {
  readonly element = createElementWithClass('div', 'status-bar');
  private readonly _pauseHandler: PauseHandler;
  private readonly _executionLine: ExecutionLine;
  private readonly _buttons: DebuggerButtons;

  /**
   * The order counts: the two fields must be set before the commands are created, because
   * _createCommands reads the execution line at once, and the long resume needs the finished
   * buttons.
   */
  constructor({ pauseHandler, executionLine, breakpointsSwitch, panel, runSnippet }: DebugToolbarOptions) {
    this._pauseHandler = pauseHandler;
    this._executionLine = executionLine;
    this._buttons = new DebuggerButtons({
      pauseHandler,
      commands: this._createCommands(),
      keys: SourcesPanelDescriptor.ShortcutKeys,
      // Wrapped in an arrow function so that registerShortcuts is still called on the panel and
      // keeps its `this`.
      registerShortcuts: (keys, handler) => panel.registerShortcuts(keys, handler),
      runSnippet,
    });
    // Renamed to `run` because `runSnippet` already names the callback from the options. The row
    // then reads: run, pause, over, into, out, breakpoints, exceptions.
    const { runSnippet: run, pause, steps } = this._buttons;
    const row = [run, pause, ...steps, breakpointsSwitch, createPauseOnExceptionsButton()];
    this.element.id = 'scripts-debug-toolbar';
    this.element.append(...row.map(button => button.element));
    this._offerLongResume();
    this._listenForStepIntoSelection(panel);
  }

  setSnippetShown(isShown: boolean): void {
    this._buttons.runSnippet.visible = isShown;
  }

  /**
   * Works like a step: the pause is left with a command that moves the execution line on before
   * the model gets the location.
   */
  continueToLocation(location: DebuggerLocation): void {
    this._pauseHandler.leavePause(
      this._goingTo(done => Velsor.debuggerModel.continueToLocation(location, done)),
    );
  }

  stepIntoSelection(location: DebuggerLocation): void {
    this._pauseHandler.leavePause(
      this._goingTo(done => Velsor.debuggerModel.stepIntoSelection(location, done)),
    );
  }

  private _createCommands(): DebuggerCommands {
    const [model, line] = [Velsor.debuggerModel, this._executionLine];
    return {
      pause(done) {
        // Lifts a block on pauses first, such as one that a long resume has just set, since the
        // requested pause could otherwise be skipped.
        model.skipAllPauses(false);
        DebuggerAgent.pause(done);
      },
      resume(done) {
        line.runToNext();
        model.resume(done);
      },
      stepOver: this._goingTo(done => model.stepOver(done)),
      stepInto: this._goingTo(done => model.stepInto(done)),
      stepOut: this._goingTo(done => model.stepOut(done)),
    };
  }

  /** The user wants to go on from where the command leads. */
  private _goingTo(command: DebuggerCommand): DebuggerCommand {
    // The execution line is told when the command runs, not when it is created, so one wrapped
    // command can serve for many presses.
    return done => {
      this._executionLine.goToNext();
      command(done);
    };
  }

  private _offerLongResume(): void {
    const [pauseHandler, { pause }] = [this._pauseHandler, this._buttons];
    const button = new StatusBarButton(
      UIString('Resume with all pauses blocked for 500 ms'),
      'scripts-long-resume',
    );
    button.addEventListener('click', () =>
      pauseHandler.leavePause(done => {
        // The block has to be in place before the page resumes, or a breakpoint right ahead could
        // stop it again at once.
        Velsor.debuggerModel.skipAllPausesUntilReloadOrTimeout(longResumeTime);
        this._executionLine.runToNext();
        Velsor.debuggerModel.resume(done);
      }),
    );
    // The long click is on offer only during a pause, as there is nothing to resume at other
    // times.
    pauseHandler.addEventListener('PauseShown', () => pause.setLongClickOptionsEnabled(() => [button]));
    pauseHandler.addEventListener('Cleared', () => pause.setLongClickOptionsEnabled(undefined));
  }

  /** With the command key held the user goes round the marked calls; letting it go steps into the chosen one. */
  private _listenForStepIntoSelection(panel: DebugToolbarOptions['panel']): void {
    // Gives the markup only for the command key itself. A held key sends repeated keydown events,
    // which are passed over so that the choice is not started again and again.
    const markupFor = (event: KeyboardEvent) =>
      keyCodeOf(event) === KeyboardShortcut.Keys.CtrlOrMeta.code && !event.repeat
        ? this._executionLine.stepIntoMarkup()
        : undefined;
    // Listens in the capture phase, so the panel gets the key before the elements inside it, even
    // if one of them stops the event.
    panel.element.addEventListener('keydown', event => markupFor(event)?.startIteratingSelection(), true);
    panel.registerShortcuts(SourcesPanelDescriptor.ShortcutKeys.StepIntoSelection, ({ shiftKey }) => {
      this._executionLine.stepIntoMarkup()?.iterateSelection(shiftKey);
      return true;
    });
    // Letting the key go with a call chosen steps into it; with none chosen it just ends the
    // choice. The index is compared with undefined because 0, the first call, is a valid choice.
    panel.element.addEventListener('keyup', event => {
      const markup = markupFor(event);
      const index = markup?.getSelectedItemIndex();
      if (markup && index !== undefined) this.stepIntoSelection(markup.getRawPosition(index));
      else markup?.stopIteratingSelection();
    });
  }
}
