import { settings } from '../../foundation/settings/settings.ts';
import { idOf, isRecord, numberOf, textOf } from '../../protocol/foreign.ts';
import type { Dispatcher } from '../../protocol/signatures.ts';
import { isFramePayload } from './resource-tree-frame.ts';
import type { ResourceTreeModel } from './resource-tree-model.ts';

/** Receives what the backend tells of the inspected page. */
export class PageDispatcher implements Dispatcher<'Page'> {
  constructor(private readonly _model: ResourceTreeModel) {}

  domContentEventFired(timestamp: unknown): void {
    const time = numberOf(timestamp, undefined);
    if (time !== undefined) this._model.dispatchEventToListeners('DOMContentLoaded', time);
  }

  loadEventFired(timestamp: unknown): void {
    const time = numberOf(timestamp, undefined);
    this._model._isLoadDue = false;
    if (time !== undefined) this._model.dispatchEventToListeners('Load', time);
  }

  frameAttached(frameId: unknown, parentFrameId: unknown): void {
    const id = idOf(frameId);
    if (id !== undefined) this._model._frameAttached(id, textOf(parentFrameId));
  }

  frameNavigated(frame: unknown): void {
    if (isFramePayload(frame)) this._model._frameNavigated(frame);
  }

  frameDetached(frameId: unknown): void {
    this._model._frameDetached(textOf(frameId));
  }

  frameResized(): void {
    this._model.dispatchEventToListeners('FrameResized');
  }

  scriptsEnabled(isEnabled: unknown): void {
    // A change of the setting goes to the backend, which then reports it here: without this test that would never
    // end.
    if (settings.javaScriptDisabled.get() === isEnabled) settings.javaScriptDisabled.set(!isEnabled);
  }

  screencastFrame(data: unknown, metadata: unknown): void {
    this._model.dispatchEventToListeners('ScreencastFrame', {
      data: textOf(data),
      metadata: isRecord(metadata) ? metadata : undefined,
    });
  }

  screencastVisibilityChanged(visible: unknown): void {
    this._model.dispatchEventToListeners('ScreencastVisibilityChanged', { visible: Boolean(visible) });
  }

  // Nobody needs these; without a receiver each would be reported as an error.
  frameStartedLoading(): void {}
  frameStoppedLoading(): void {}
  frameScheduledNavigation(): void {}
  frameClearedScheduledNavigation(): void {}
  javascriptDialogOpening(): void {}
  javascriptDialogClosed(): void {}
}
