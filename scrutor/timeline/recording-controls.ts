import { createElementWithClass } from '../foundation/page/elements.ts';
import { settings } from '../foundation/settings/settings.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { userMetrics } from '../foundation/user-metrics.ts';
import { Velsor } from '../foundation/velsor.ts';
import { VelsorObject } from '../foundation/velsor-object.ts';
import { createFileSelectorElement } from '../host/files/file-selector.ts';
import { menuTitle } from '../host/platform.ts';
import { HeapProfilerAgent } from '../protocol/agents.ts';
import { ScrutorBackend } from '../protocol/client.ts';
import { ProgressIndicator } from '../ui/bar/progress-indicator.ts';
import { StatusBarButton } from '../ui/bar/status-bar-button.ts';
import { StatusBarCheckbox } from '../ui/bar/status-bar-item.ts';
import { ContextMenu } from '../ui/menu/context-menu.ts';
import type { TimelineModel } from './model/timeline-model.ts';

/**
 * Where a recording comes from and where it goes: the record button, a reload of the page, and files. While a
 * file is being loaded, all the rest waits. The owner places the controls.
 */
export class RecordingControls extends VelsorObject<{ LoadingChanged: boolean }> {
  readonly toggleTimelineButton = new StatusBarButton(UIString('Record'), 'record-profile-status-bar-item');
  readonly clearButton = new StatusBarButton(UIString('Clear'), 'clear-status-bar-item');
  readonly garbageCollectButton = new StatusBarButton(
    UIString('Collect Garbage'),
    'garbage-collect-status-bar-item',
  );
  readonly captureStacksCheckbox = createCaptureStacksCheckbox();
  readonly progressElement = createElementWithClass('div', 'timeline-progress');
  readonly fileSelectorElement = createFileSelectorElement(file =>
    this._load(progress => this._model.loadFromFile(file, progress)),
  );
  private _isLoading = false;
  private _isConnectionClosed = false;
  /** Such a recording runs on through reloads; any other ends when the page has loaded. */
  private _userInitiatedRecording = false;

  /** A reload is recorded only while somebody looks at the panel. */
  constructor(
    private readonly _model: TimelineModel,
    private readonly _isPanelShowing: () => boolean,
  ) {
    super();
    this.toggleTimelineButton.addEventListener('click', this.toggleRecording, this);
    this.clearButton.addEventListener('click', () => _model.reset());
    this.garbageCollectButton.addEventListener('click', () => HeapProfilerAgent.collectGarbage());
    _model.addEventListener('RecordingStarted', () => this._showRecording(true));
    _model.addEventListener('RecordingStopped', () => this._showRecording(false));
    Velsor.resourceTreeModel.addEventListener('WillReloadPage', this._willReloadPage, this);
    Velsor.resourceTreeModel.addEventListener('ReloadRefused', this._reloadEnded, this);
    Velsor.resourceTreeModel.addEventListener('Load', () => {
      if (!Velsor.resourceTreeModel.isLeavingPage) this._reloadEnded();
    });
    ScrutorBackend.whenClosed(() => this._connectionClosed());
  }

  get isLoading(): boolean {
    return this._isLoading;
  }

  /** As the button shows it, which follows the backend's answer. */
  get isRecording(): boolean {
    return this.toggleTimelineButton.toggled;
  }

  /**
   * Does nothing until the backend has answered the last start or stop. When that takes too long, "Record" starts
   * anew, and "Stop" counts as done: who presses twice for it wants no new recording in place of this one.
   */
  toggleRecording(): void {
    if (this._isLoading || this._isConnectionClosed) return;
    const { isRecording } = this;
    const { state } = this._model;
    if (state === 'recording') this._stopRecordingForUser();
    else if (state === 'idle') this._startRecordingForUser();
    else if (this._model.giveUpLostAnswer() && !isRecording) this._startRecordingForUser();
  }

  saveToFile(): void {
    if (!this._isLoading) this._model.saveToFile();
  }

  selectFileToLoad(): void {
    if (!this._isLoading) this.fileSelectorElement.click();
  }

  loadFromURL(url: string): void {
    this._load(progress => this._model.loadFromURL(url, progress));
  }

  showContextMenu(event: MouseEvent): void {
    const menu = new ContextMenu(event);
    const save = menuTitle('Save Timeline Data…', 'Save Timeline data…');
    const load = menuTitle('Load Timeline Data…', 'Load Timeline data…');
    menu.appendItem(save, () => this.saveToFile(), this._isLoading);
    menu.appendItem(load, () => this.selectFileToLoad(), this._isLoading);
    menu.show();
  }

  private _startRecordingForUser(): void {
    this._userInitiatedRecording = true;
    userMetrics.TimelineStarted.record();
    this._model.startRecording(true, error => {
      this._userInitiatedRecording = false;
      Velsor.showErrorMessage(UIString('Could not start recording: %s', error));
    });
  }

  /** A reload is recorded from now on, also before the backend has answered. */
  private _stopRecordingForUser(): void {
    this._userInitiatedRecording = false;
    this._model.stopRecording();
  }

  private _showRecording(isRecording: boolean): void {
    if (!isRecording) this._userInitiatedRecording = false;
    this.toggleTimelineButton.toggled = isRecording;
    this.toggleTimelineButton.title = isRecording ? UIString('Stop') : UIString('Record');
  }

  private _willReloadPage(): void {
    if (!this._isLoading && !this._userInitiatedRecording && this._isPanelShowing())
      this._model.startRecording(true);
  }

  private _reloadEnded(): void {
    if (!this._userInitiatedRecording) this._model.stopRecording();
  }

  /** The model ends a recording by itself when it loads. */
  private _load(start: (progress: ProgressIndicator) => void): void {
    if (this._isLoading) return;
    this._showRecording(false);
    const progress = new ProgressIndicator();
    progress.addEventListener('Done', () => this._setLoading(false));
    progress.show(this.progressElement);
    this._setLoading(true);
    start(progress);
  }

  private _setLoading(isLoading: boolean): void {
    this._isLoading = isLoading;
    this._enableButtons();
    this.dispatchEventToListeners('LoadingChanged', isLoading);
  }

  /** What was recorded stays, and files can still be loaded. */
  private _connectionClosed(): void {
    this._isConnectionClosed = true;
    // Shows what has come last, too.
    this._model.stopRecording();
    this._showRecording(false);
    this._enableButtons();
  }

  private _enableButtons(): void {
    this.clearButton.setEnabled(!this._isLoading);
    for (const button of [this.toggleTimelineButton, this.garbageCollectButton])
      button.setEnabled(!this._isLoading && !this._isConnectionClosed);
  }
}

function createCaptureStacksCheckbox(): StatusBarCheckbox {
  const checkbox = new StatusBarCheckbox(UIString('Capture stacks'));
  checkbox.element.title = UIString('Capture JavaScript stack on every timeline event');
  checkbox.inputElement.checked = settings.timelineCaptureStacks.get();
  checkbox.inputElement.addEventListener('change', () =>
    settings.timelineCaptureStacks.set(checkbox.checked),
  );
  return checkbox;
}
