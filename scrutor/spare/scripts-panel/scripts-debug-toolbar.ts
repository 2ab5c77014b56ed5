/*
 * Builds a bar of debugger buttons and keeps a status word at its end. The buttons' commands go to
 * DebuggerAgent, and the word follows the state of the pause handler, read anew at each of its two
 * events. A step is the exception: it writes its word itself, and the handler's next event
 * replaces that.
 */
import { createElementWithClass } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { DebuggerAgent } from '../../protocol/agents.ts';
import { DebuggerButtons, type DebuggerButtonsOptions } from '../../sources/debugging/debugger-buttons.ts';
import type { DebuggerCommand, PauseHandler } from '../../sources/debugging/pause-handler.ts';
import type { StatusBarButton } from '../../ui/bar/status-bar-button.ts';

/** The debugger's buttons, whose commands go straight to the backend, and a word that says what the page is doing. */
export class ScriptsDebugToolbar {
  readonly element = createElementWithClass('div', 'status-bar');
  readonly statusElement = createElementWithClass('div', 'scripts-debugger-status');
  private readonly _pauseHandler: PauseHandler;
  private readonly _buttons: DebuggerButtons;

  constructor(options: Omit<DebuggerButtonsOptions, 'commands'>, breakpointsSwitch: StatusBarButton) {
    this._pauseHandler = options.pauseHandler;
    this._buttons = new DebuggerButtons({
      ...options,
      commands: {
        // Pause and resume are not wrapped: their words come from the handler's state alone.
        pause: done => DebuggerAgent.pause(done),
        resume: done => DebuggerAgent.resume(done),
        stepOver: this._stepping(done => DebuggerAgent.stepOver(done)),
        stepInto: this._stepping(done => DebuggerAgent.stepInto(done)),
        stepOut: this._stepping(done => DebuggerAgent.stepOut(done)),
      },
    });
    const { runSnippet, pause, steps } = this._buttons;
    this.element.id = 'scripts-debug-toolbar';
    for (const button of [runSnippet, pause, ...steps, breakpointsSwitch])
      this.element.append(button.element);
    this.element.append(this.statusElement);
    // The handler gets this object as well, since the method is passed without it.
    this._pauseHandler.addEventListener('PauseShown', this._updateStatus, this);
    this._pauseHandler.addEventListener('Cleared', this._updateStatus, this);
  }

  setSnippetShown(isShown: boolean): void {
    this._buttons.runSnippet.visible = isShown;
  }

  /** The word stands until the handler reports anything: a request to pause, a pause, a resume or a reset. */
  private _stepping(step: DebuggerCommand): DebuggerCommand {
    return done => {
      // Written before the command goes out, so that an event that the step sets off at once can
      // still replace it.
      this.statusElement.textContent = UIString('Stepping');
      step(done);
    };
  }

  private _updateStatus(): void {
    const { isPaused, isWaitingToPause } = this._pauseHandler;
    // A pause wins over a wait for one; with neither, the word is emptied.
    if (isPaused) this.statusElement.textContent = UIString('Paused');
    else this.statusElement.textContent = isWaitingToPause ? UIString('Pausing') : '';
  }
}
