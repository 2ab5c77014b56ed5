/*
 * Keeps a log of calls, a replayed picture and a sidebar of state in step with each other. Pieces
 * of the trace log are fetched through the player and appended, with a timer asking for more while
 * the capture is alive. Whatever moves the selection in the log, be it a new piece, a step button
 * or a click, ends in the grid's SelectedNode event, and that asks for a replay. The answer then
 * updates the picture and the replay time.
 */
import './canvas-profile-view.css';
import { EditQueue } from '../../foundation/edit-queue.ts';
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { consume } from '../../foundation/page/events.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { StatusBarButton } from '../../ui/bar/status-bar-button.ts';
import { SplitView } from '../../ui/view/split-view.ts';
import { View, ViewWithResizeCallback } from '../../ui/view/view.ts';
import type { ArgumentElement } from './call-arguments.ts';
import type { CanvasProfileHeader } from './canvas-profile-header.ts';
import { ArgumentPopover } from './log/argument-popover.ts';
import { CallLog } from './log/call-log.ts';
import { ReplayPicture } from './log/replay-picture.ts';
import { appendReplayButton } from './replay-button.ts';
import { CanvasReplayStateView } from './state/canvas-replay-state-view.ts';
import type { TraceLog } from './trace-log.ts';
import type { CanvasTraceLogPlayerProxy } from './trace-log-player.ts';

/** With less room than this, in px, the picture goes below the calls. */
const leastWidthSideBySide = 640;

/** The calls of a trace log. The log is replayed up to the selected one, for a picture and a sidebar of state. */
export class CanvasProfileView extends View {
  /** The time between two questions to a running capture, in milliseconds. */
  static readonly TraceLogPollingInterval = 500;

  readonly statusBarItems: HTMLElement[] = [];
  private readonly _player: CanvasTraceLogPlayerProxy;
  private readonly _log = new CallLog();
  private readonly _picture: ReplayPicture;
  private readonly _stateView: CanvasReplayStateView;
  private readonly _popover: ArgumentPopover;
  private readonly _sidebarSplitView = new SplitView(true, 'canvasReplayStateWidth', 0.3);
  private readonly _pictureSplitView = new SplitView(true, 'canvasReplayPictureSize', 0.42);
  private readonly _resizerWidget = createElementWithClass('div', 'resizer-widget');
  private readonly _sidebarButton = new StatusBarButton(
    '',
    'right-sidebar-show-hide-button canvas-sidebar-show-hide-button',
    3,
  );
  /**
   * Set when a replay is asked for, not when it is answered. It holds a call's index rather than a
   * row, since a frame, a group and a call may all stand for the same call.
   */
  private _lastReplayedIndex: number | undefined;
  private readonly _replays = new EditQueue();
  private _fetchTimer: number | undefined;
  /**
   * Clearing the timer can't call back a request that is already out. Without this flag, its
   * answer would fill the log and start the polling again.
   */
  private _isDisposed = false;

  constructor(readonly profile: CanvasProfileHeader) {
    super();
    this._player = profile.traceLogPlayer;
    this._picture = new ReplayPicture(this._player);
    this._stateView = new CanvasReplayStateView(this._player);
    this._popover = new ArgumentPopover(this.element, this._log.grid, profile.traceLogId);
    this._layOut();

    // Has to be in place before the first piece arrives, because selecting its last row is what
    // starts the first replay.
    this._log.grid.addEventListener('SelectedNode', () => this._replay());
    this._sidebarButton.addEventListener('click', () =>
      this._showSidebar(this._sidebarButton.state === 'left'),
    );
    // Listens in the capture phase, so it sees a click on a resource or link before the grid and
    // the links inside the view do.
    this.element.addEventListener('click', event => this._onClick(event), true);
    this._showSidebar(false);
    this._fetch(0);
  }

  dispose(): void {
    this._isDisposed = true;
    clearTimeout(this._fetchTimer);
    this._log.dispose();
  }

  override elementsToRestoreScrollPositionsFor(): Element[] {
    return [this._log.grid.scrollContainer];
  }

  override willHide(): void {
    // The popover would otherwise stay open, pointing at an argument that is no longer on display.
    this._popover.hide();
  }

  private _layOut(): void {
    this.element.className = 'canvas-profile-view';
    const split = this._pictureSplitView;
    // Runs at each change of size: a width of 640 px puts the picture beside the calls, 639 px
    // puts it below them.
    const main: View = new ViewWithResizeCallback(() =>
      split.setVertical(main.element.offsetWidth >= leastWidthSideBySide),
    );
    main.element.className = 'fill';
    this._sidebarSplitView.setSidebarElementConstraints(200);
    this._sidebarSplitView.installResizer(this._resizerWidget);
    this._sidebarSplitView.show(this.element);
    main.show(this._sidebarSplitView.firstElement());

    split.setSidebarElementConstraints(280, 80);
    split.show(main.element);
    this._log.grid.show(split.firstElement());
    split.secondElement().classList.add('vbox');
    split.secondElement().append(this._createControls(), this._picture.element);
  }

  private _createControls(): HTMLElement {
    const bar = createElementWithClass('div', 'canvas-replay-controls');
    const log = this._log;
    // The commands only move the selection; the replay follows from the grid's event. The name
    // ends the button's class, as in "canvas-replay-next-step".
    const steps: [title: string, name: string, command: () => void][] = [
      [UIString('First call.'), 'first-step', () => log.selectFirst()],
      [UIString('Previous drawing call.'), 'prev-draw', () => log.stepToDrawingCall(false)],
      [UIString('Previous call.'), 'prev-step', () => log.stepToCall(false)],
      [UIString('Next call.'), 'next-step', () => log.stepToCall(true)],
      [UIString('Next drawing call.'), 'next-draw', () => log.stepToDrawingCall(true)],
      [UIString('Last call.'), 'last-step', () => log.selectLast()],
    ];
    for (const [title, name, command] of steps)
      appendReplayButton(bar, title, `canvas-replay-${name}`, command);
    bar.append(this._picture.contextSelector.element);
    createChild(bar, 'div', 'canvas-sidebar-controls').append(
      this._sidebarButton.element,
      this._resizerWidget,
    );
    return bar;
  }

  private _showSidebar(isShown: boolean): void {
    const split = this._sidebarSplitView;
    // The state tells what a click will do, as the listener in the constructor reads it back:
    // "left" means that the sidebar is hidden and the click shows it.
    this._sidebarButton.state = isShown ? 'right' : 'left';
    this._sidebarButton.title = isShown ? UIString('Hide sidebar.') : UIString('Show sidebar.');
    // The resizer sits in the bar of controls, not in the sidebar, so it has to be hidden
    // separately.
    this._resizerWidget.classList.toggle('hidden', !isShown);
    if (isShown) {
      split.showBoth();
      this._stateView.show(split.secondElement());
    } else {
      this._stateView.detach();
      split.showOnlyFirst();
    }
  }

  private _onClick(event: MouseEvent): void {
    const target = event.target as Element;
    // A resource without an id falls through to the test for links.
    const resourceId = target.closest<ArgumentElement>('.canvas-formatted-resource')?.resourceId;
    if (resourceId) {
      // The sidebar is opened first, so that the chosen resource comes into view even if the
      // sidebar was hidden.
      this._showSidebar(true);
      this._stateView.selectResource(resourceId);
      consume(event, true);
    } else if (target.closest('.gravik-html-resource-link')) {
      consume(event);
    }
  }

  /**
   * Asks for the calls from this index on. Only _append sets the next timer, so an answer without
   * a trace log ends the polling.
   */
  private _fetch(offset: number): void {
    this._picture.setWaiting(true);
    this._player.getTraceLog(offset, undefined, traceLog => {
      this._picture.setWaiting(false);
      if (traceLog && !this._isDisposed) this._append(traceLog);
    });
  }

  private _append(traceLog: TraceLog): void {
    this._picture.addContexts(traceLog.contexts);
    this._log.append(traceLog);
    if (traceLog.alive) {
      // Counts from where the reply says it starts, not from the offset asked for: a reply with 2
      // calls from offset 2 leads to a question from 4.
      const next = traceLog.startOffset + traceLog.calls.length;
      this._fetchTimer = window.setTimeout(
        () => this._fetch(next),
        CanvasProfileView.TraceLogPollingInterval,
      );
    } else {
      // Done only when no more calls are expected, as a later frame would end up beside loose
      // groups. It comes before selectLast, so that the selected row is one that stays.
      this._log.flattenSingleFrame();
    }
    this.profile._updateCapturingStatus(traceLog);
    // A user who looks at an earlier call stays there until new calls have come.
    if (traceLog.calls.length) this._log.selectLast();
  }

  /** One replay at a time: the next goes to whichever call is selected when this one is answered, or seems lost. */
  private _replay(): void {
    this._replays.preview(done => {
      // Read when the queue runs this function, not when the row was selected. Steps made in the
      // meantime are skipped, and only the latest is replayed.
      const index = this._log.selectedCallIndex();
      // An empty log gives -1. An unchanged index needs no new replay, for instance when the
      // selection goes from a group to its last call. The queue still has to hear that this turn
      // is done, or the next replay would be held up.
      if (index === -1 || index === this._lastReplayedIndex) {
        done();
        return;
      }
      this._lastReplayedIndex = index;
      this._picture.setWaiting(true);
      // The state in the answer is left aside here; the picture is told to update itself.
      this._player.replayTraceLog(index, (_state, replayTime) => {
        this._picture.setReplayTime(replayTime);
        this._picture.update();
        done();
      });
    });
  }
}
