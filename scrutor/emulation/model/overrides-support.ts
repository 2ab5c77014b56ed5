import { NewestOnly } from '../../foundation/newest-only.ts';
import { type Setting, settings } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import { NetworkAgent, PageAgent } from '../../protocol/agents.ts';
import { DeviceMetrics } from './device-metrics.ts';
import { DeviceOrientation } from './device-orientation.ts';
import { GeolocationPosition } from './geolocation-position.ts';

declare module '../../foundation/velsor.ts' {
  interface VelsorNamespace {
    overridesSupport: OverridesSupport;
    /** Whether the inspected page runs on a device of its own, which cannot pretend to be another one. */
    isInspectingDevice(): boolean;
  }
}

export interface OverridesSupportEvents {
  /** Also when the text is the same as before. */
  OverridesWarningUpdated: undefined;
}

/** Of an emulated position, in metres. */
const positionAccuracy = 150;

/** The switch of each override, in the order in which `reset` turns them off. */
const switches = [
  settings.overrideDeviceMetrics,
  settings.overrideUserAgent,
  settings.emulateTouchEvents,
  settings.overrideDeviceOrientation,
  settings.overrideGeolocation,
  settings.overrideCSSMedia,
];

/**
 * Makes the inspected page believe what the emulation's settings say. Whoever wants an override writes its
 * settings; the commands go out within that write.
 */
export class OverridesSupport extends VelsorObject<OverridesSupportEvents> {
  static readonly Events = { OverridesWarningUpdated: 'OverridesWarningUpdated' } as const;

  private _deviceMetricsChangedListenerMuted = false;
  /** Of the last screen that the backend accepted. */
  private _deviceMetricsOverrideEnabled = false;
  private _emulateViewportEnabled = false;
  private _warningMessage = '';
  private readonly _screenReplies = new NewestOnly();
  /** What the backend has refused of the other overrides. */
  private readonly _refusals = new Map<NewestOnly, string>();
  private readonly _userAgent = this._watch(error =>
    UIString('The user agent could not be changed: %s', error),
  );
  private readonly _geolocation = this._watch(error =>
    UIString('The position could not be changed: %s', error),
  );
  private readonly _orientation = this._watch(error =>
    UIString('The orientation could not be changed: %s', error),
  );
  private readonly _touch = this._watch(error =>
    UIString('The touch events could not be switched: %s', error),
  );
  private readonly _media = this._watch(error => UIString('The CSS media could not be changed: %s', error));

  constructor() {
    super();
    const follow = (handler: () => void, ...watched: Setting<unknown>[]) => {
      for (const setting of watched) setting.addChangeListener(handler, this);
    };
    follow(this._userAgentChanged, settings.overrideUserAgent, settings.userAgent);
    follow(
      this._deviceMetricsChanged,
      settings.overrideDeviceMetrics,
      settings.deviceMetrics,
      settings.emulateViewport,
      settings.deviceFitWindow,
    );
    follow(this._geolocationPositionChanged, settings.overrideGeolocation, settings.geolocationOverride);
    follow(
      this._deviceOrientationChanged,
      settings.overrideDeviceOrientation,
      settings.deviceOrientationOverride,
    );
    follow(this._emulateTouchEventsChanged, settings.emulateTouchEvents);
    follow(this._cssMediaChanged, settings.overrideCSSMedia, settings.emulatedCSSMedia);
    Velsor.resourceTreeModel.addEventListener('MainFrameNavigated', () => {
      if (this._warningMessage === reloadAdvice()) this._updateWarningMessage('');
    });
  }

  /** Sends those that are off as well: the backend may still hold what another window asked for. */
  applyInitialOverrides(): void {
    this._withScreenLast(() => {
      this._userAgentChanged();
      this._deviceOrientationChanged();
      this._geolocationPositionChanged();
      this._emulateTouchEventsChanged();
      this._cssMediaChanged();
    });
  }

  /** So that nobody wonders about a page that is still emulated from last time. Needs the window's first panel. */
  revealOverridesTabIfNeeded(): void {
    if (!this._anyOverrideIsEnabled()) return;
    if (!settings.showEmulationViewInDrawer.get()) settings.showEmulationViewInDrawer.set(true);
    Velsor.scrutorView.showViewInDrawer('emulation');
  }

  /** Switches on screen, viewport, user agent and touch; the other overrides stay as they are. */
  emulateDevice(deviceMetrics: string, userAgent: string): void {
    this._withScreenLast(() => {
      settings.deviceMetrics.set(deviceMetrics);
      settings.userAgent.set(userAgent);
      settings.overrideDeviceMetrics.set(true);
      settings.overrideUserAgent.set(true);
      settings.emulateTouchEvents.set(true);
      settings.emulateViewport.set(true);
    });
  }

  /** Empty while the page has its own. */
  userAgentInForce(): string {
    return settings.overrideUserAgent.get() && !Velsor.isInspectingDevice() ? settings.userAgent.get() : '';
  }

  /** Switches everything off. Of the values, only the screen is forgotten. */
  reset(): void {
    this._withScreenLast(() => {
      for (const setting of switches) setting.set(false);
      settings.emulateViewport.set(false);
      settings.deviceMetrics.set('');
    });
  }

  /** What the user should know about the overrides; empty when there is nothing. */
  warningMessage(): string {
    return [this._warningMessage, ...this._refusals.values()].filter(Boolean).join(' \u2758 ');
  }

  /** Gives the callback for each switch or change of one override, whose settings show it as done. */
  private _watch(messageOf: (error: string) => string): (isOn: boolean) => (error: string | null) => void {
    const replies = new NewestOnly();
    let isInForce = false;
    return isOn =>
      replies.callback(error => {
        // Who cannot emulate has nothing to switch off.
        const isWrong = error !== null && (isOn || isInForce);
        if (!error) isInForce = isOn;
        if (isWrong) this._refusals.set(replies, messageOf(error));
        else if (!this._refusals.delete(replies)) return;
        this.dispatchEventToListeners('OverridesWarningUpdated');
      });
  }

  /** A new screen lays the whole page out again: however many of its settings change, it is sent once. */
  private _withScreenLast(change: () => void): void {
    this._deviceMetricsChangedListenerMuted = true;
    try {
      change();
    } finally {
      this._deviceMetricsChangedListenerMuted = false;
    }
    this._deviceMetricsChanged();
  }

  private _anyOverrideIsEnabled(): boolean {
    return switches.some(setting => setting.get());
  }

  private _userAgentChanged(): void {
    if (Velsor.isInspectingDevice()) return;
    const userAgent = this.userAgentInForce();
    NetworkAgent.setUserAgentOverride(userAgent, this._userAgent(userAgent !== ''));
  }

  private _deviceMetricsChanged(): void {
    if (this._deviceMetricsChangedListenerMuted) return;
    const text = settings.overrideDeviceMetrics.get() ? settings.deviceMetrics.get() : '';
    const metrics = DeviceMetrics.parseSetting(text);
    if (!metrics.isValid()) return;
    const width = Math.round(metrics.width / metrics.deviceScaleFactor);
    const height = Math.round(metrics.height / metrics.deviceScaleFactor);
    const hasSize = width > 0 && height > 0;
    if (hasSize && Velsor.isInspectingDevice()) {
      this._updateWarningMessage(UIString('Screen emulation on the device is not available.'));
      return;
    }
    PageAgent.setDeviceMetricsOverride(
      width,
      height,
      metrics.deviceScaleFactor,
      settings.emulateViewport.get(),
      settings.deviceFitWindow.get(),
      metrics.textAutosizing,
      metrics.fontScaleFactor(),
      this._screenReplies.callback(error => {
        if (error) this._updateWarningMessage(UIString('Screen emulation is not available on this page.'));
        else this._deviceMetricsAccepted(hasSize);
      }),
    );
  }

  private _deviceMetricsAccepted(hasSize: boolean): void {
    const hasViewport = settings.emulateViewport.get();
    const needsReload =
      hasSize !== this._deviceMetricsOverrideEnabled ||
      (hasSize && hasViewport !== this._emulateViewportEnabled);
    this._deviceMetricsOverrideEnabled = hasSize;
    this._emulateViewportEnabled = hasViewport;
    this._updateWarningMessage(needsReload ? reloadAdvice() : '');
  }

  private _geolocationPositionChanged(): void {
    const isOn = settings.overrideGeolocation.get();
    const answered = this._geolocation(isOn);
    if (!isOn) {
      PageAgent.clearGeolocationOverride(answered);
      return;
    }
    const { latitude, longitude, error } = GeolocationPosition.parseSetting(
      settings.geolocationOverride.get(),
    );
    if (error) PageAgent.setGeolocationOverride(undefined, undefined, undefined, answered);
    else PageAgent.setGeolocationOverride(latitude, longitude, positionAccuracy, answered);
  }

  private _deviceOrientationChanged(): void {
    if (!settings.overrideDeviceOrientation.get()) {
      PageAgent.clearDeviceOrientationOverride(this._orientation(false));
      return;
    }
    if (Velsor.isInspectingDevice()) return;
    const { alpha, beta, gamma } = DeviceOrientation.parseSetting(settings.deviceOrientationOverride.get());
    PageAgent.setDeviceOrientationOverride(alpha, beta, gamma, this._orientation(true));
  }

  private _emulateTouchEventsChanged(): void {
    const isOn = settings.emulateTouchEvents.get();
    if (isOn && Velsor.isInspectingDevice()) return;
    Velsor.domAgent.emulateTouchEventObjects(isOn, this._touch(isOn));
  }

  private _cssMediaChanged(): void {
    const media = settings.overrideCSSMedia.get() ? settings.emulatedCSSMedia.get() : '';
    PageAgent.setEmulatedMedia(media, this._media(media !== ''));
    Velsor.cssModel.mediaQueryResultChanged();
  }

  private _updateWarningMessage(message: string): void {
    this._warningMessage = message;
    this.dispatchEventToListeners('OverridesWarningUpdated');
  }
}

function reloadAdvice(): string {
  return UIString('You might need to reload the page for proper user agent spoofing and viewport rendering.');
}
