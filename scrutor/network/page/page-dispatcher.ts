import { settings } from '../../foundation/settings/settings.ts';
import type { Dispatcher } from '../../protocol/signatures.ts';
import type { FramePayload } from './resource-tree-frame.ts';
import type { ResourceTreeModel, ScreencastMetadata } from './resource-tree-model.ts';

/** Receives what the backend tells of the inspected page. */
export class PageDispatcher implements Dispatcher<'Page'> {
  constructor(private readonly _model: ResourceTreeModel) {}

  domContentEventFired(timestamp: number): void {
    if (Number.isFinite(timestamp)) this._model.dispatchEventToListeners('DOMContentLoaded', timestamp);
  }

  loadEventFired(timestamp: number): void {
    if (Number.isFinite(timestamp)) this._model.dispatchEventToListeners('Load', timestamp);
  }

  frameAttached(frameId: string, parentFrameId: string | undefined): void {
    if (typeof frameId === 'string') this._model._frameAttached(frameId, parentFrameId);
  }

  frameNavigated(frame: FramePayload | undefined): void {
    if (typeof frame?.id === 'string') this._model._frameNavigated(frame);
  }

  frameDetached(frameId: string): void {
    this._model._frameDetached(frameId);
  }

  frameResized(): void {
    this._model.dispatchEventToListeners('FrameResized');
  }

  scriptsEnabled(isEnabled: boolean): void {
    // A change of the setting goes to the backend, which then reports it here: without this test that would never
    // end.
    if (settings.javaScriptDisabled.get() === isEnabled) settings.javaScriptDisabled.set(!isEnabled);
  }

  screencastFrame(data: string, metadata: ScreencastMetadata | undefined): void {
    this._model.dispatchEventToListeners('ScreencastFrame', { data, metadata });
  }

  screencastVisibilityChanged(visible: boolean): void {
    this._model.dispatchEventToListeners('ScreencastVisibilityChanged', { visible });
  }

  // Nobody needs these; without a receiver each would be reported as an error.
  frameStartedLoading(): void {}
  frameStoppedLoading(): void {}
  frameScheduledNavigation(): void {}
  frameClearedScheduledNavigation(): void {}
  javascriptDialogOpening(): void {}
  javascriptDialogClosed(): void {}
}
