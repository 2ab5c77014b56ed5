import { UIString } from '../../foundation/text/ui-string.ts';
import { ProfileHeader } from '../profile-header.ts';
import { ProfileSidebarTreeElement } from '../sidebar/sidebar-items.ts';
import type { CanvasProfileType } from './canvas-profile-type.ts';
import { CanvasProfileView } from './canvas-profile-view.ts';
import type { TraceLog } from './trace-log.ts';
import { CanvasTraceLogPlayerProxy } from './trace-log-player.ts';

/** One trace log, which stays in the backend. Its item counts the calls for as long as the capture runs. */
export class CanvasProfileHeader extends ProfileHeader<CanvasProfileView> {
  readonly traceLogPlayer: CanvasTraceLogPlayerProxy;
  private _isAlive = true;
  private _traceLogSize = 0;
  private _statusTimer: number | undefined;
  private _isDisposed = false;

  constructor(
    private readonly _type: CanvasProfileType,
    title: string,
    uid: number,
    readonly traceLogId: string,
    /** The frame that the capture named, if it named one. */
    readonly frameId: string | undefined,
  ) {
    super(_type, title, uid);
    this.traceLogPlayer = new CanvasTraceLogPlayerProxy(traceLogId);
  }

  override createSidebarTreeElement(): ProfileSidebarTreeElement {
    return new ProfileSidebarTreeElement(this, 'profile-sidebar-tree-item');
  }

  override createView(): CanvasProfileView {
    return new CanvasProfileView(this);
  }

  /** A capture is stopped before its log is dropped: afterwards the backend would not know its id. */
  override dispose(): void {
    this._isDisposed = true;
    clearTimeout(this._statusTimer);
    this._type._abandonRecordingOf(this);
    this.traceLogPlayer.dispose();
  }

  /** Whoever has fetched a part of the log passes it in, and so puts off the header's own question. */
  _updateCapturingStatus(traceLog?: TraceLog): void {
    if (this._isDisposed) return;
    if (traceLog) {
      this._isAlive = traceLog.alive;
      this._traceLogSize = traceLog.totalAvailableCalls;
    }
    this.sidebarElement.subtitle = this._isAlive
      ? UIString('Capturing… %d calls', this._traceLogSize)
      : UIString('Captured %d calls', this._traceLogSize);
    this.sidebarElement.wait = this._isAlive;
    clearTimeout(this._statusTimer);
    if (this._isAlive)
      this._statusTimer = window.setTimeout(
        () => this._pollStatus(),
        CanvasProfileView.TraceLogPollingInterval,
      );
  }

  private _pollStatus(): void {
    this.traceLogPlayer.getTraceLog(0, 0, traceLog => {
      if (!traceLog) this._isAlive = false;
      this._updateCapturingStatus(traceLog);
    });
  }
}
