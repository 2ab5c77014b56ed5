/*
 * Turns clicks on the record button into captures, and the trace logs that the backend names into
 * headers. A recording is held from the click on, before its log has an id, so an answer can find
 * that its recording was stopped or replaced meanwhile. Headers poll the state of their logs
 * themselves once they have been started here. Events from the backend arrive through the
 * dispatcher, and the instrumentation switch decides whether clicks count at all and when the page
 * loads again.
 */
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { CanvasAgent, registerCanvasDispatcher } from '../../protocol/agents.ts';
import { textOf } from '../../protocol/foreign.ts';
import { StatusBarComboBox } from '../../ui/bar/status-bar-item.ts';
import { mayLeavePage } from '../../workspace/unsaved-edits.ts';
import { ProfileType } from '../profile-type.ts';
import { CanvasProfileHeader } from './canvas-profile-header.ts';
import { FramePicker } from './frame-picker.ts';
import { InstrumentationSwitch } from './instrumentation-switch.ts';

/** A capture of consecutive frames. It has no header until the backend has named its log. */
interface Recording {
  header?: CanvasProfileHeader;
}

/** Captures the calls on the page's canvases: of the next frame, or from one click to the next. Failures are silent. */
export class CanvasProfileType extends ProfileType<CanvasProfileHeader> {
  static readonly TypeId = 'CANVAS_PROFILE';

  private readonly _modeSelector = new StatusBarComboBox(() => this._viewUpdated());
  private readonly _framePicker = new FramePicker(() => this._viewUpdated());
  private readonly _switch = new InstrumentationSwitch(() => this._instrumentationChanged());
  /**
   * Removing single logs does not lower it, so a title is not used twice before a reset.
   */
  private _nextProfileUid = 1;
  /**
   * Set from the starting click until the recording is stopped or abandoned. Captures of a single
   * frame leave it unset.
   */
  private _recording: Recording | undefined;

  constructor() {
    super(CanvasProfileType.TypeId, UIString('Capture Canvas Frame'));
    const selector = this._modeSelector;
    selector.element.title = UIString('Canvas capture mode.');
    selector.createOption(UIString('Single Frame'), UIString('Capture a single canvas frame.'), '');
    selector.createOption(
      UIString('Consecutive Frames'),
      UIString('Capture consecutive canvas frames.'),
      '1',
    );
    registerCanvasDispatcher(new CanvasDispatcher(this));
  }

  override get statusBarItems(): HTMLElement[] {
    return [this._modeSelector.element, this._framePicker.element];
  }

  override get buttonTooltip(): string {
    if (this.isInstantProfile()) return UIString('Capture next canvas frame.');
    return this._recording
      ? UIString('Stop capturing canvas frames.')
      : UIString('Start capturing canvas frames.');
  }

  override get treeItemTitle(): string {
    return UIString('CANVAS PROFILE');
  }

  override get description(): string {
    return UIString('Canvas calls instrumentation');
  }

  override decorationElement(): HTMLElement {
    return this._switch.element;
  }

  override isInstantProfile(): boolean {
    return !this._modeSelector.selectElement.value;
  }

  override isEnabled(): boolean {
    return this._switch.isOn;
  }

  override whyBusy(): string | undefined {
    return this.isEnabled() ? super.whyBusy() : UIString('Canvas Profiler is disabled.');
  }

  override buttonClicked(): boolean {
    if (!this.isEnabled()) return false;
    // Asked before the mode, since the selector may have been changed while the recording ran.
    if (this._recording) this._stopRecording();
    else if (this.isInstantProfile()) this._captureFrame();
    else this._startRecording();
    // True as soon as a recording is requested. If the backend then refuses, _abandonRecording
    // tells the panel.
    return Boolean(this._recording);
  }

  override _reset(): void {
    super._reset();
    // Also ends a recording that has no header yet, which no header's disposal could do.
    this._abandonRecording();
    this._nextProfileUid = 1;
  }

  /** For a header that is being removed. */
  _abandonRecordingOf(header: CanvasProfileHeader): void {
    // Removing an older log leaves the running recording alone.
    if (this._recording?.header === header) this._abandonRecording();
  }

  _contextCreated(frameId: string): void {
    this._framePicker.contextCreated(frameId);
  }

  /** An empty id matches every log. */
  _traceLogsRemoved(frameId: string, traceLogId: string): void {
    // An event that names both a frame and a log removes only a header that matches both.
    const removed = this._profiles.filter(
      header => (!frameId || header.frameId === frameId) && (!traceLogId || header.traceLogId === traceLogId),
    );
    // Else the tree would select, and so replay, one after the other.
    if (removed.length === this._profiles.length) this.panel.leaveProfiles(removed);
    // The filter made an array of its own, so the loop is not disturbed when headers leave the
    // list of profiles.
    for (const header of removed) header.sidebarElement.ondelete();
  }

  private _captureFrame(): void {
    const frameId = this._framePicker.selectedFrameId();
    CanvasAgent.captureFrame(frameId, (error, traceLogId) =>
      this._captureStarted(error, traceLogId, frameId),
    );
  }

  private _startRecording(): void {
    // A new object for each start, so that the callback can tell by identity whether its recording
    // is still the current one.
    const recording: Recording = {};
    this._recording = recording;
    const frameId = this._framePicker.selectedFrameId();
    CanvasAgent.startCapturing(frameId, (error, traceLogId) => {
      recording.header = this._captureStarted(error, traceLogId, frameId);
      // Stopped before the id came, the recording could not be ended in the backend, so that is
      // made up for here. The header has to be assigned first, as it holds the id. A refused start
      // that is still current frees the button instead.
      if (this._recording !== recording) stopCapturing(recording);
      else if (!recording.header) this._abandonRecording();
    });
  }

  /** The header of that log; none after a refusal. */
  private _captureStarted(
    error: string | null,
    id: unknown,
    frameId?: string,
  ): CanvasProfileHeader | undefined {
    const traceLogId = textOf(id);
    if (error || !traceLogId) return undefined;
    const last = this._profiles.at(-1);
    // Two captures may be answered with the same log. The latest header is then used again, and no
    // number is spent.
    if (last?.traceLogId === traceLogId) return last;
    const uid = this._nextProfileUid++;
    const header = new CanvasProfileHeader(this, UIString('Trace Log %d', uid), uid, traceLogId, frameId);
    this.addProfile(header);
    // Shows "Capturing… 0 calls" and sets the header's first timer.
    header._updateCapturingStatus();
    return header;
  }

  private _stopRecording(): void {
    // Must come before the field is cleared. Without a header it sends nothing, and the callback
    // of _startRecording stops the log later.
    stopCapturing(this._recording!);
    this._recording = undefined;
  }

  /** Stops without a click, so the panel has to be told. */
  private _abandonRecording(): void {
    // Callers need not know whether a recording runs; without one the panel hears nothing.
    if (!this._recording) return;
    this._stopRecording();
    this.panel.profileBeingRecordedRemoved(this);
  }

  /** Only canvases that are made from now on follow the switch, so the page may have to load again. */
  private _instrumentationChanged(): void {
    if (this.isEnabled()) {
      CanvasAgent.hasUninstrumentedCanvases((error, result) => {
        // An error counts as a yes. mayLeavePage comes last, so it is consulted only when a reload
        // is due.
        if ((error || result) && mayLeavePage()) Velsor.resourceTreeModel.reloadPage();
      });
    } else {
      // Comes before the reload, so the recording is ended even if the page is not left.
      this._abandonRecording();
      if (this._framePicker.hasCanvases() && mayLeavePage()) Velsor.resourceTreeModel.reloadPage();
    }
    this._viewUpdated();
  }

  private _viewUpdated(): void {
    this.dispatchEventToListeners('view-updated');
  }
}

/**
 * Receives the backend's events, whose values may be of any type, and passes them on as text.
 */
class CanvasDispatcher {
  constructor(private readonly _type: CanvasProfileType) {}

  contextCreated(frameId: unknown): void {
    this._type._contextCreated(textOf(frameId));
  }

  traceLogsRemoved(frameId: unknown, traceLogId: unknown): void {
    this._type._traceLogsRemoved(textOf(frameId), textOf(traceLogId));
  }
}

function stopCapturing({ header }: Recording): void {
  // Passing no log keeps the last known state and sets the timer anew, so the final count comes
  // with the next poll. A header disposed meanwhile ignores the call.
  if (header) CanvasAgent.stopCapturing(header.traceLogId, () => header._updateCapturingStatus());
}
