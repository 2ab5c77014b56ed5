/*
 * Shows the image that belongs to a canvas context's state, with a selector for the context and a
 * status line. Contexts are added as they become known, and update asks the player for the state
 * of the chosen one. While the answer is awaited, the spinner takes the place of the replay time.
 */
import { createChild, createElementWithClass } from '../../../foundation/page/elements.ts';
import { secondsToString } from '../../../foundation/text/numbers.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import { StatusBarComboBox } from '../../../ui/bar/status-bar-item.ts';
import type { CallArgument } from '../trace-log.ts';
import type { CanvasTraceLogPlayerProxy } from '../trace-log-player.ts';

/** The canvas of the chosen context as the last replay left it, and a line that tells how that replay went. */
export class ReplayPicture {
  readonly element = createElementWithClass('div', 'canvas-replay-picture');
  /** Its owner finds it a place. */
  readonly contextSelector = new StatusBarComboBox(() => this.update());
  /**
   * Field initialisers run from top to bottom, so element has to be declared above this.
   */
  private readonly _image = createChild(createChild(this.element, 'div', 'canvas-replay-stage'), 'img');
  private readonly _spinner: HTMLElement;
  private readonly _info: HTMLElement;
  private readonly _listedContexts = new Set<string>();

  constructor(private readonly _player: CanvasTraceLogPlayerProxy) {
    const status = createChild(this.element, 'div', 'canvas-replay-status');
    this._spinner = createChild(status, 'div', 'canvas-replay-spinner hidden');
    this._info = createChild(status, 'div', 'canvas-replay-info');
    this._image.alt = UIString('The canvas at the selected call');
    this._showImage(undefined);
    this.contextSelector.element.title = UIString('Canvas context to show.');
    this.contextSelector.createOption(
      UIString('<auto>'),
      UIString('Show the canvas that was replayed last.'),
      '',
    );
  }

  addContexts(contexts: CallArgument[]): void {
    for (const { resourceId = '', description } of contexts) {
      if (this._listedContexts.has(resourceId)) continue;
      this._listedContexts.add(resourceId);
      this.contextSelector.createOption(
        description,
        UIString("Show screenshot of this context's canvas."),
        resourceId,
      );
    }
  }

  setWaiting(isWaiting: boolean): void {
    this._spinner.classList.toggle('hidden', !isWaiting);
    this._info.classList.toggle('hidden', isWaiting);
  }

  setReplayTime(milliseconds: number): void {
    // The formatter takes seconds: 250 milliseconds go in as 0.25.
    this._info.textContent = UIString('Replay time: %s', secondsToString(milliseconds / 1000, true));
  }

  update(): void {
    const select = this.contextSelector.selectElement;
    const contextId = select.value;
    // This comes before the request because the player calls back at once when it knows the state
    // or has no id to ask for. The player drops an answer that another replay has overtaken, so
    // the spinner then stays until a later call ends the wait.
    this.setWaiting(true);
    this._player.getResourceState(contextId, state => {
      this.setWaiting(false);
      // Another context may have been chosen meanwhile, and a late answer must not replace its
      // picture.
      if (select.value === contextId) this._showImage(state?.imageURL);
    });
  }

  private _showImage(url: string | undefined): void {
    if (url) this._image.src = url;
    else this._image.removeAttribute('src');
    // Without a source the alternative text would show, so the element is made invisible but keeps
    // its space.
    this._image.style.visibility = url ? '' : 'hidden';
  }
}
