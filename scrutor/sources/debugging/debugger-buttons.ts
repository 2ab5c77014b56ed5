/*
 * Creates the debugger's buttons and keeps their look in step with the state behind them. A click
 * and a key run the same action, which goes to the pause handler; the buttons themselves change
 * only when the handler, the model or the setting reports a change. The two functions at the end
 * follow this pattern for the breakpoints switch and for pausing on exceptions: a click writes the
 * new state, a listener redraws, and one direct call to `update` sets the first look.
 */
import './debugger-buttons.css';
import { settings } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { StatusBarButton } from '../../ui/bar/status-bar-button.ts';
import type { ShortcutDescriptor } from '../../ui/input/keyboard-shortcut.ts';
import type { ShortcutHandler } from '../../ui/input/shortcuts.ts';
import type { DebuggerCommand, PauseHandler } from './pause-handler.ts';

export type DebuggerCommands = Record<
  'pause' | 'resume' | 'stepOver' | 'stepInto' | 'stepOut',
  DebuggerCommand
>;

export interface DebuggerButtonsOptions {
  pauseHandler: PauseHandler;
  commands: DebuggerCommands;
  /**
   * Each list needs at least one descriptor, since the name of its first one goes into the
   * button's title.
   */
  keys: Record<'RunSnippet' | 'PauseContinue' | 'StepOver' | 'StepInto' | 'StepOut', ShortcutDescriptor[]>;
  registerShortcuts(keys: ShortcutDescriptor[], handler: ShortcutHandler): void;
  /** Answers whether there was a snippet to run. */
  runSnippet(): boolean;
}

/** The buttons that run, pause and step, with their keys. Their owner puts them into a row. */
export class DebuggerButtons {
  /** Hidden at first. */
  readonly runSnippet: StatusBarButton;
  /**
   * Has no title until _update gives it one, because the title depends on whether the page is
   * paused.
   */
  readonly pause: StatusBarButton;
  /** Over, into, out. */
  readonly steps: StatusBarButton[];

  constructor(private readonly _options: DebuggerButtonsOptions) {
    const { pauseHandler, commands, keys, runSnippet } = _options;
    // These keys are always taken, even when they do nothing, since the browser has other uses for them.
    const always = (action: () => void) => () => {
      // The answer true marks the key as handled, whatever the action did.
      action();
      return true;
    };
    const step = (command: DebuggerCommand) => always(() => pauseHandler.leavePause(command));
    // Looks at the state at the moment of the press, so one button and one key serve both for
    // pausing and for resuming.
    const togglePause = always(() => {
      if (pauseHandler.isPaused) pauseHandler.leavePause(commands.resume);
      else pauseHandler.requestPause(commands.pause);
    });

    // Passed without `always`, so the key counts as handled only if there was a snippet to run.
    this.runSnippet = this._createButton(
      'scripts-run-snippet',
      'Run snippet (%s).',
      keys.RunSnippet,
      runSnippet,
    );
    this.runSnippet.visible = false;
    this.pause = this._createButton('scripts-pause', '', keys.PauseContinue, togglePause);
    this.steps = [
      this._createButton(
        'scripts-step-over',
        'Step over next function call (%s).',
        keys.StepOver,
        step(commands.stepOver),
      ),
      this._createButton(
        'scripts-step-into',
        'Step into next function call (%s).',
        keys.StepInto,
        step(commands.stepInto),
      ),
      this._createButton(
        'scripts-step-out',
        'Step out of current function (%s).',
        keys.StepOut,
        step(commands.stepOut),
      ),
    ];
    // The third argument gives _update its `this`, which a bare method reference would lose.
    pauseHandler.addEventListener('PauseShown', this._update, this);
    pauseHandler.addEventListener('Cleared', this._update, this);
    // Must come after the pause button and the steps are assigned, as it sets all of them.
    this._update();
  }

  private _createButton(
    className: string,
    titleFormat: string,
    keys: ShortcutDescriptor[],
    action: () => boolean,
  ): StatusBarButton {
    // An empty format stays an empty title and skips UIString; otherwise the name of the first key
    // replaces %s.
    const button = new StatusBarButton(titleFormat && UIString(titleFormat, keys[0].name), className);
    button.addEventListener('click', action);
    this._options.registerShortcuts(keys, action);
    return button;
  }

  /**
   * While paused, the button is pressed in, offers to resume, and the steps are enabled. While a
   * requested pause is still awaited, the button is disabled if the model knows scripts: with 5
   * scripts it waits, with 0 it can still be pressed. In both of the other states the steps are
   * off.
   */
  private _update(): void {
    const { isPaused, isWaitingToPause } = this._options.pauseHandler;
    const [{ name }] = this._options.keys.PauseContinue;
    this.pause.title = isPaused
      ? UIString('Resume script execution (%s).', name)
      : UIString('Pause script execution (%s).', name);
    this.pause.toggled = isPaused;
    // A backend without scripts may accept the request and will never pause.
    this.pause.setEnabled(!isWaitingToPause || !Velsor.debuggerModel.scripts.size);
    for (const button of this.steps) button.setEnabled(isPaused);
  }
}

/** On while breakpoints are deactivated. The marks in the editors inside the one element turn pale, as does the list. */
export function createBreakpointsSwitch(editorsElement: Element, listElement: Element): StatusBarButton {
  const model = Velsor.debuggerModel;
  const button = new StatusBarButton('', 'scripts-toggle-breakpoints');
  // Reads the state from the model each time, so button, editors and list agree even if something
  // other than this button changed it.
  const update = () => {
    const isActive = model.breakpointsActive();
    button.toggled = !isActive;
    button.title = isActive ? UIString('Deactivate breakpoints.') : UIString('Activate breakpoints.');
    editorsElement.classList.toggle('breakpoints-deactivated', !isActive);
    listElement.classList.toggle('breakpoints-list-deactivated', !isActive);
  };
  // Only asks the model to switch; the look follows with the model's event.
  button.addEventListener('click', () => model.setBreakpointsActive(!model.breakpointsActive()));
  model.addEventListener('BreakpointsActiveStateChanged', update);
  update();
  return button;
}

/** In the order in which clicks go through them. */
const exceptionStates = [
  { state: 'none', title: "Don't pause on exceptions.\nClick to Pause on all exceptions." },
  { state: 'all', title: 'Pause on all exceptions.\nClick to Pause on uncaught exceptions.' },
  { state: 'uncaught', title: 'Pause on uncaught exceptions.\nClick to Not pause on exceptions.' },
];

export function createPauseOnExceptionsButton(): StatusBarButton {
  const setting = settings.pauseOnExceptionStateString;
  const button = new StatusBarButton('', 'scripts-pause-on-exceptions-status-bar-item', 3);
  // Whatever else is stored counts as the first.
  const index = () =>
    Math.max(
      exceptionStates.findIndex(({ state }) => state === setting.get()),
      0,
    );
  // An unknown stored value gives findIndex -1, which Math.max raises to 0, so the button shows
  // 'none'.
  const update = () => {
    const { state, title } = exceptionStates[index()];
    button.state = state;
    button.title = UIString(title);
  };
  // Goes on to the next state and wraps round: from 'uncaught', index 2, (2 + 1) % 3 gives 0,
  // which is 'none'. From an unknown value the next is 'all'.
  button.addEventListener('click', () =>
    setting.set(exceptionStates[(index() + 1) % exceptionStates.length].state),
  );
  setting.addChangeListener(update);
  update();
  return button;
}
