/*
 * Lists the frames of a paused page and lets the user walk through them, restart one or copy them
 * all as text. `update` rebuilds the rows at each pause, and the status and the selection are set
 * afterwards. A click, an arrow key or a shortcut ends in `_placardSelected`, which only
 * dispatches an event; the owner passes it to the debugger model and calls `setSelectedCallFrame`
 * in return. The order of `placards` matches the screen, and moving and copying depend on that.
 */
import type { DebuggerCallFrame } from '../../debugger/call-frame.ts';
import type { StackTrace } from '../../debugger/paused-details.ts';
import { consume } from '../../foundation/page/events.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { trimMiddle } from '../../foundation/text/text.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import { menuTitle } from '../../host/platform.ts';
import { SourcesPanelDescriptor } from '../../shell/descriptors/sources-panel-descriptor.ts';
import type { ShortcutDescriptor } from '../../ui/input/keyboard-shortcut.ts';
import type { ShortcutHandler } from '../../ui/input/shortcuts.ts';
import { ContextMenu } from '../../ui/menu/context-menu.ts';
import { setWholeText } from '../../ui/text/whole-text.ts';
import { createInfoElement, SidebarPane } from '../../ui/view/sidebar/sidebar-pane.ts';
import { Checkbox } from '../../ui/widgets/checkbox.ts';
import { Placard } from '../../ui/widgets/placard.ts';
import './call-stack-sidebar-pane.css';

export interface CallStackSidebarPaneEvents {
  /** The user has chosen the frame. Its row is marked only when `setSelectedCallFrame` says so. */
  CallFrameSelected: DebuggerCallFrame;
  /** The backend has been asked, and has not answered yet. */
  CallFrameRestarted: DebuggerCallFrame;
}

/**
 * Longer locations are cut in the middle for the row, which is also given the whole text.
 */
const maxLocationLength = 100;

/** The frames of the present pause, then those that scheduled them, then why the page has paused. */
export class CallStackSidebarPane extends SidebarPane<CallStackSidebarPaneEvents> {
  static readonly Events = {
    CallFrameSelected: 'CallFrameSelected',
    CallFrameRestarted: 'CallFrameRestarted',
  } as const;

  /** The rows of frames, from the top down. */
  placards: CallFramePlacard[] = [];
  private _statusMessageElement: HTMLElement | undefined;
  private readonly _asyncCheckbox = new Checkbox(UIString('Async'), 'scripts-callstack-async');

  constructor() {
    super(UIString('Call Stack'));
    this.bodyElement.classList.add('call-stack');
    // Without a tab index the body could not take the focus, and the arrow keys would not reach
    // it.
    this.bodyElement.tabIndex = 0;
    this.bodyElement.addEventListener('keydown', event => this._keyDown(event));

    const setting = settings.enableAsyncStackTraces;
    this._asyncCheckbox.checked = setting.get();
    // The box only writes the setting. The setting's change listener does the rest, so a change
    // made elsewhere has the same effect as a click.
    this._asyncCheckbox.addEventListener(() => setting.set(this._asyncCheckbox.checked));
    this.titleElement.append(this._asyncCheckbox.element);
    setting.addChangeListener(({ data }) => this._asyncStackTracesStateChanged(data));
    this.update(null, null);
  }

  /** Without a list the page is running. The status line goes. */
  update(callFrames: DebuggerCallFrame[] | null, asyncStackTrace: StackTrace | null): void {
    this.placards = [];
    this._statusMessageElement = undefined;
    // Null and an empty list differ: null shows the notice, while an empty list leaves the body
    // empty for a pause without frames.
    if (!callFrames) {
      this.bodyElement.replaceChildren(createInfoElement(UIString('Not Paused')));
      return;
    }
    this.bodyElement.replaceChildren();
    this._appendSidebarPlacards(callFrames);
    // Each trace links to the one that scheduled it, so the loop goes from the most recent stack
    // to the oldest and ends where the link is missing.
    for (let trace = asyncStackTrace; trace; trace = trace.asyncStackTrace) {
      const header = new Placard(`[${trace.description || UIString('Async Call')}]`, '');
      header.element.classList.add('async-placard');
      this.bodyElement.append(header.element);
      // The header is already in the body, so its frames land below it. Each of them keeps a
      // reference to it, which copying and removing use to tell the stacks apart.
      const [first] = this._appendSidebarPlacards(trace.callFrames, header);
      this._listenTo(header, first);
    }
  }

  setSelectedCallFrame(callFrame: DebuggerCallFrame | null): void {
    // Frames are compared by identity. Null, or a frame that is not listed, leaves no row marked.
    for (const placard of this.placards) placard.selected = placard.callFrame === callFrame;
  }

  /** Stands below the rows until the next update. */
  setStatus(status: string | Node): void {
    // The element is made on the first call after an update and then reused. It is appended at the
    // end, so this has to be called after `update` to stand below the rows.
    if (!this._statusMessageElement) {
      this._statusMessageElement = this.bodyElement.appendChild(createInfoElement());
      this._statusMessageElement.classList.add('status');
    }
    this._statusMessageElement.replaceChildren(status);
  }

  registerShortcuts(register: (keys: ShortcutDescriptor[], handler: ShortcutHandler) => void): void {
    const { NextCallFrame, PrevCallFrame } = SourcesPanelDescriptor.ShortcutKeys;
    // The handler's result tells the caller whether the selection moved.
    register(NextCallFrame, () => this._moveSelection(1));
    register(PrevCallFrame, () => this._moveSelection(-1));
  }

  private _appendSidebarPlacards(
    callFrames: DebuggerCallFrame[],
    asyncPlacard?: Placard,
  ): CallFramePlacard[] {
    const placards = callFrames.map(callFrame => new CallFramePlacard(callFrame, asyncPlacard));
    for (const placard of placards) {
      this._listenTo(placard, placard);
      this.placards.push(placard);
      this.bodyElement.append(placard.element);
    }
    return placards;
  }

  /** A header acts for the first frame below it. */
  private _listenTo({ element }: Placard, actsFor: CallFramePlacard): void {
    element.addEventListener('click', () => this._placardSelected(actsFor));
    element.addEventListener('contextmenu', event => this._placardContextMenu(actsFor.callFrame, event));
  }

  private _placardSelected(placard: CallFramePlacard): void {
    // A row that is already in view does not scroll.
    placard.element.scrollIntoView({ block: 'nearest' });
    this.dispatchEventToListeners('CallFrameSelected', placard.callFrame);
  }

  private _keyDown(event: KeyboardEvent): void {
    // Combinations with a modifier are left to other handlers.
    if (event.altKey || event.shiftKey || event.metaKey || event.ctrlKey) return;
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    // The event is consumed only after a move, so at either end of the list the key keeps its
    // usual effect.
    if (step && this._moveSelection(step)) consume(event, true);
  }

  /** False when no frame is selected, or the list ends there. */
  private _moveSelection(step: number): boolean {
    // The model is asked instead of the rows, as it holds the selection that the marks merely
    // follow.
    const selected = Velsor.debuggerModel.selectedCallFrame();
    const index = this.placards.findIndex(placard => placard.callFrame === selected);
    // The check for -1 matters: without it a step of 1 from "not found" would give index 0 and
    // select the top frame. Beyond either end the lookup yields undefined, which counts as no
    // move.
    const next = index < 0 ? undefined : this.placards[index + step];
    if (next) this._placardSelected(next);
    return Boolean(next);
  }

  private _placardContextMenu(callFrame: DebuggerCallFrame, event: MouseEvent): void {
    const contextMenu = new ContextMenu(event);
    // Frames of asynchronous stacks have already returned, so there is nothing to restart.
    if (!callFrame.isAsync() && Velsor.debuggerModel.canSetScriptSource())
      contextMenu.appendItem(menuTitle('Restart Frame', 'Restart frame'), () =>
        this._restartFrame(callFrame),
      );
    contextMenu.appendItem(menuTitle('Copy Stack Trace', 'Copy stack trace'), () => this._copyStackTrace());
    contextMenu.show();
  }

  private _restartFrame(callFrame: DebuggerCallFrame): void {
    callFrame.restart();
    this.dispatchEventToListeners('CallFrameRestarted', callFrame);
  }

  private _copyStackTrace(): void {
    // The text covers all rows, whichever one the menu was opened on.
    const lines = this.placards.map(({ title, subtitle, asyncPlacard }, index) => {
      // A header is written where the stack changes from one row to the next. For two present
      // frames followed by "later" and "start" under headers of their own, that is before rows 2
      // and 3. The index test keeps the first row from looking at a row before it.
      const beginsStack = asyncPlacard && index > 0 && asyncPlacard !== this.placards[index - 1].asyncPlacard;
      return `${beginsStack ? `${asyncPlacard.title}\n` : ''}${title} (${subtitle})\n`;
    });
    ScrutorFrontendHost.copyText(lines.join(''));
  }

  /** Switching them on shows nothing before the next pause. */
  private _asyncStackTracesStateChanged(isEnabled: boolean): void {
    // Needed when the setting was changed by something other than this box.
    this._asyncCheckbox.checked = isEnabled;
    if (!isEnabled) this._removeAsyncPlacards();
  }

  private _removeAsyncPlacards(): void {
    const removed = this.placards.filter(placard => placard.asyncPlacard);
    // The list is shortened before a new frame is selected, so listeners of that event already
    // find the remaining rows.
    this.placards = this.placards.filter(placard => !placard.asyncPlacard);
    for (const { element, asyncPlacard } of removed) {
      element.remove();
      // Frames of one stack share a header, so this may run several times for it; removing a
      // detached element does nothing.
      asyncPlacard!.element.remove();
    }
    const [top] = this.placards;
    // The removed rows still carry their marks, which shows whether the selection went with them.
    // If it was on a present frame, it stays there.
    if (top && removed.some(placard => placard.selected)) this._placardSelected(top);
  }
}

/** The function's name and where the frame stands, followed until the pause ends. */
export class CallFramePlacard extends Placard {
  constructor(
    readonly callFrame: DebuggerCallFrame,
    /** The header of the frame's stack, when that is an asynchronous one. */
    readonly asyncPlacard?: Placard,
  ) {
    // The subtitle starts empty and is filled by the callback below, once the location is known.
    super(callFrame.functionName || UIString('(anonymous function)'), '');
    // The callback can run again when the location changes, so it replaces the subtitle and the
    // whole text together.
    callFrame.createLiveLocation(uiLocation => {
      const location = uiLocation.linkText();
      this.subtitle = trimMiddle(location, maxLocationLength);
      setWholeText(this.subtitleElement, location);
      this.subtitleElement.classList.add('cut-at-start');
    });
  }
}
