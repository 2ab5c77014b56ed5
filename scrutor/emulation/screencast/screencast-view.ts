import './screencast-view.css';
import { createChild, Size } from '../../foundation/page/elements.ts';
import { consume, consumeEvent } from '../../foundation/page/events.ts';
import { isComposing } from '../../foundation/page/keys.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { PageAgent } from '../../protocol/agents.ts';
import { keepTouches } from '../../ui/input/dragging.ts';
import { leavesWindow } from '../../ui/input/history-keys.ts';
import { KeyboardShortcut } from '../../ui/input/keyboard-shortcut.ts';
import { View } from '../../ui/view/view.ts';
import { PointerPress } from '../pointer-press.ts';
import { createKeyField } from './key-field.ts';
import { NavigationBar, navigationBarHeight } from './navigation-bar.ts';
import { FrameDecoder, type ScreencastFrame } from './screencast-frames.ts';
import { ScreencastHighlighter } from './screencast-highlighter.ts';
import { forwardKey, forwardText, TouchGestures } from './screencast-input.ts';
import { bordersSize, ScreencastPicture } from './screencast-picture.ts';

/** Free room around the picture's frame, both sides together, in px. */
const gutterSize = 30;
/** No frame is asked for that is wider or higher than this. */
const largestImageSide = 1024;
const imageQuality = 80;
/** Milliseconds from the last resize until frames of the new size are asked for. */
const restartDelay = 100;

const addressKey = KeyboardShortcut.makeKey('l', KeyboardShortcut.Modifiers.CtrlOrMeta);

/**
 * The screen of the device, live, with the user's mouse and keys going back to it. It casts while it is shown and
 * nothing records, since casting would spoil the measurements; as long as it casts, it draws the highlights.
 */
export class ScreencastView extends View {
  private readonly _highlighter: ScreencastHighlighter = new ScreencastHighlighter(() =>
    this._picture.repaint(),
  );
  private readonly _picture = new ScreencastPicture(this._highlighter.draw);
  private readonly _decoder = new FrameDecoder(frame => this._showFrame(frame));
  private readonly _keyField = createKeyField(this._picture.screenElement, text => {
    if (!this._glassPaneMessage()) forwardText(text);
  });
  private readonly _navigationBar = new NavigationBar(() => this._keyField.focus());
  private readonly _gestures = new TouchGestures();
  private readonly _press = new PointerPress(this._picture.canvas);
  private readonly _glassPaneElement: HTMLElement;
  private _isCasting = false;
  private _timelineActive = Velsor.timelineManager.isStarted();
  private _profilerActive = Velsor.cpuProfilerModel.isRecordingProfile();
  private _targetInactive = false;
  private _deferredCasting: number | undefined;

  constructor() {
    super();
    this.element.classList.add('screencast', 'fill', 'vbox');
    this.element.append(this._navigationBar.element);
    const stage = createChild(this.element, 'div', 'screencast-stage');
    stage.append(this._picture.element);
    this._picture.screenElement.append(this._highlighter.title.element);
    this._glassPaneElement = createChild(stage, 'div', 'screencast-glasspane fill');
    this._updateGlasspane();
    this._listenToInput();
    this._listenToModels();
  }

  override wasShown(): void {
    leavePickMode();
    this._startCasting();
  }

  override willHide(): void {
    leavePickMode();
    clearTimeout(this._deferredCasting);
    this._decoder.dropWaiting();
    this._stopCasting();
  }

  override onResize(): void {
    clearTimeout(this._deferredCasting);
    this._stopCasting();
    this._deferredCasting = window.setTimeout(() => this._startCasting(), restartDelay);
    this._picture.fitInto(this._viewportDimensions());
  }

  private _listenToInput(): void {
    const { canvas } = this._picture;
    keepTouches(canvas);
    for (const type of ['pointerdown', 'pointermove', 'pointerup'] as const) {
      // A second finger would drag the page to and fro.
      canvas.addEventListener(type, event => event.isPrimary && this._handleMouseEvent(event));
      this._glassPaneElement.addEventListener(type, consumeEvent);
    }
    for (const type of ['wheel', 'click'] as const) {
      canvas.addEventListener(type, event => this._handleMouseEvent(event), { passive: false });
      this._glassPaneElement.addEventListener(type, consumeEvent);
    }
    // It would begin to select text, or to scroll with the middle button.
    canvas.addEventListener('mousedown', event => event.preventDefault());
    for (const element of [canvas, this._glassPaneElement])
      element.addEventListener('contextmenu', event => consume(event, true));
    for (const type of ['keydown', 'keyup', 'keypress'] as const)
      this._keyField.addEventListener(type, event => this._handleKeyEvent(event));
  }

  private _listenToModels(): void {
    const { resourceTreeModel, timelineManager, cpuProfilerModel } = Velsor;
    resourceTreeModel.addEventListener('ScreencastFrame', ({ data: { data, metadata } }) => {
      if (this.isShowing()) this._decoder.add(data, metadata);
    });
    resourceTreeModel.addEventListener('ScreencastVisibilityChanged', ({ data }) => {
      this._targetInactive = !data.visible;
      this._updateGlasspane();
    });
    timelineManager.addEventListener('TimelineStarted', () => this._onTimeline(true));
    timelineManager.addEventListener('TimelineStopped', () => this._onTimeline(false));
    cpuProfilerModel.addEventListener('profile-started', () => this._onProfiler(true));
    cpuProfilerModel.addEventListener('profile-stopped', () => this._onProfiler(false));
  }

  private _startCasting(): void {
    if (this._timelineActive || this._profilerActive || this._isCasting || !this.isShowing()) return;
    const { width, height } = this._viewportDimensions();
    if (width < 0 || height < 0) return;
    this._isCasting = true;
    // The browser's own measure of the display and of its zoom: with less, texts are blurred.
    const inPixels = (side: number) => Math.min(largestImageSide, Math.round(side * devicePixelRatio));
    PageAgent.startScreencast('jpeg', imageQuality, inPixels(width), inPixels(height));
    Velsor.domAgent.setHighlighter(this._highlighter);
  }

  private _stopCasting(): void {
    if (!this._isCasting) return;
    this._isCasting = false;
    PageAgent.stopScreencast();
    Velsor.domAgent.setHighlighter(null);
  }

  /** The room for the picture; negative in a view that is too small. */
  private _viewportDimensions(): Size {
    const around = bordersSize + gutterSize;
    return new Size(
      this.element.offsetWidth - around,
      this.element.offsetHeight - around - navigationBarHeight,
    );
  }

  private _showFrame(frame: ScreencastFrame): void {
    this._picture.setFrame(frame);
    if (!frame.screen || !this.isShowing()) return;
    this._picture.fitInto(this._viewportDimensions());
    this._highlighter.refresh();
  }

  private _onTimeline(isOn: boolean): void {
    this._timelineActive = isOn;
    this._recordingChanged(isOn);
  }

  private _onProfiler(isOn: boolean): void {
    this._profilerActive = isOn;
    this._recordingChanged(isOn);
  }

  private _recordingChanged(hasStarted: boolean): void {
    if (this.isShowing()) leavePickMode();
    if (hasStarted) this._stopCasting();
    else this._startCasting();
    this._updateGlasspane();
  }

  private _updateGlasspane(): void {
    const message = this._glassPaneMessage();
    this._glassPaneElement.textContent = message;
    this._glassPaneElement.classList.toggle('hidden', !message);
  }

  /** Empty while the picture is live and takes input. */
  private _glassPaneMessage(): string {
    if (this._targetInactive) return UIString('The tab is inactive');
    if (this._timelineActive) return UIString('Timeline is active');
    return this._profilerActive ? UIString('CPU profiler is active') : '';
  }

  private _handleMouseEvent(event: MouseEvent): void {
    if (this._glassPaneMessage()) {
      consume(event);
      return;
    }
    // A press that is to pick a node must not work in the page.
    if (event.type !== 'wheel' && Velsor.inspectElementModeController?.isStarting()) {
      consume(event);
      return;
    }
    const position = this._picture.screenPointOf(event);
    if (!position || (event.type === 'click' && this._press.wasDrag())) return;
    if (this._highlighter.isPicking() && event.type !== 'wheel') {
      this._highlighter.pick(event.type, this._picture.unscale(position));
      return;
    }
    this._gestures.forward(event, position);
    if (event.type === 'wheel') event.preventDefault();
    if (event.type === 'pointerdown') this._keyField.focus();
  }

  private _handleKeyEvent(event: KeyboardEvent): void {
    consume(event, isTextKey(event) || leavesWindow(event));
    // What is composed comes as a text.
    if (this._glassPaneMessage() || isComposing(event)) return;
    if (KeyboardShortcut.makeKeyFromEvent(event) === addressKey) {
      event.preventDefault();
      this._navigationBar.focus();
      return;
    }
    forwardKey(event);
  }
}

/**
 * Of the keys that a browser takes, those that mean something in a text: characters, with which Firefox would search
 * the window, and the one that selects all of it. A prevented "keydown" would have no "keypress", which has the text.
 */
function isTextKey({ type, key, ctrlKey, metaKey }: KeyboardEvent): boolean {
  return type === 'keypress' || (type === 'keydown' && key.toLowerCase() === 'a' && (ctrlKey || metaKey));
}

/** Before the backend and the mirror take turns as highlighter: the one who picks would never hear of the end. */
function leavePickMode(): void {
  Velsor.inspectElementModeController?.disable();
}
