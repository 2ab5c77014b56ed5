import { Velsor } from '../velsor.ts';
import { type Listener, VelsorObject } from '../velsor-object.ts';
import { StoredEntry } from './stored-entry.ts';

export interface StoredBreakpoint {
  sourceFileId: string;
  lineNumber: number;
  condition: string;
  enabled: boolean;
}

export interface StoredDOMBreakpoint {
  url: string;
  path: string;
  type: string;
  enabled: boolean;
}

/** Sends a value to the backend and reports the error text, if any. */
export type BackendSetter<T> = (value: T, callback: (error?: string | null) => void) => void;

/** Change events of all settings: the type is the setting's name, the data its value. */
type ChangeSource = VelsorObject<Record<string, unknown>>;

/** What is in a list, or in the lists of a record. */
type ItemOf<T> = T extends readonly (infer Item)[]
  ? Item
  : T extends Record<string, readonly (infer Item)[]>
    ? Item
    : never;

/** A list of records cannot be stored without the fields that tell its items apart. */
type ItemFields<T> = [ItemOf<T>] extends [never]
  ? []
  : ItemOf<T> extends object
    ? [itemFields: [FieldOf<ItemOf<T>>, ...FieldOf<ItemOf<T>>[]]]
    : [];

type FieldOf<Item> = keyof Item & string;

/**
 * One value by name, kept over reloads as JSON text.
 *
 * The stored text is read once: what other windows store since comes with a reload. `get` gives the kept value
 * itself, no copy: a list or record that was changed in place is stored and announced by handing it to `set`.
 */
export class Setting<T> {
  private _value: T | undefined;
  private _isRead = false;
  private _isStored = true;

  constructor(
    readonly name: string,
    protected readonly _defaultValue: T,
    protected readonly _changes: ChangeSource,
    private readonly _entry: StoredEntry | undefined,
  ) {}

  get(): T {
    if (!this._isRead) {
      this._value = this._entry ? (this._entry.read() as T) : this._defaultValue;
      this._isRead = true;
    }
    return this._value as T;
  }

  /**
   * Announces the value even when it is the old one, or could not be stored. False when the storage refused it.
   * What other windows have changed in a stored list or record stays there.
   */
  set(value: T): boolean {
    // Whoever sets a value unseen means to replace all that there is.
    this.get();
    this._value = value;
    this._isStored = this._store(entry => entry.write(value));
    this._changes.dispatchEventToListeners(this.name, value);
    return this._isStored;
  }

  /** The value as it is stored now, other windows' changes included. For what no window shows. */
  refresh(): T {
    if (this._entry && this._isStored) this._isRead = false;
    return this.get();
  }

  addChangeListener(listener: Listener<T>, thisObject?: unknown): void {
    this._changes.addEventListener(this.name, listener as Listener<unknown>, thisObject);
  }

  removeChangeListener(listener: Listener<T>, thisObject?: unknown): void {
    this._changes.removeEventListener(this.name, listener as Listener<unknown>, thisObject);
  }

  /** For the registry. */
  _storedElsewhere(): void {
    this._store(entry => entry.writtenElsewhere());
  }

  /** False when the storage refuses. */
  private _store(write: (entry: StoredEntry) => void): boolean {
    try {
      if (this._entry) write(this._entry);
      return true;
    } catch {
      console.error(`Error saving setting with name:${this.name}`);
      return false;
    }
  }
}

/** Keeps a value only once the backend has accepted it; until then `get` gives the old one. */
export class BackendSetting<T> extends Setting<T> {
  private _lastWish = 0;
  private _lastGranted = 0;

  constructor(
    name: string,
    defaultValue: T,
    changes: ChangeSource,
    entry: StoredEntry | undefined,
    private readonly _setter: BackendSetter<T>,
  ) {
    super(name, defaultValue, changes, entry);
    const stored = this.get();
    if (stored !== defaultValue) this.set(stored);
  }

  /** False: nothing is stored before the backend has answered. */
  override set(value: T): boolean {
    const wish = ++this._lastWish;
    this._setter(value, error => {
      if (!error) {
        // The backend has followed the wishes in their order, whichever it has answered first.
        if (wish < this._lastGranted) return;
        this._lastGranted = wish;
        super.set(value);
        return;
      }
      Velsor.log(`Error applying setting ${this.name}: ${error}`);
      // Controls that already show the refused value go back to the old one.
      this._changes.dispatchEventToListeners(this.name, this.get());
    });
    return false;
  }
}

/** One `Setting` for each name, so that whoever names it works on the same object. */
export class Settings {
  private readonly _changes: ChangeSource = new VelsorObject();
  private readonly _registry = new Map<string, Setting<unknown>>();

  /** Absent where the browser keeps none for this page; settings then last as long as the page. */
  readonly storage = pageStorage();

  readonly colorFormat = this.createSetting('colorFormat', 'original');
  readonly consoleHistory = this.createSetting<string[]>('consoleHistory', []);
  readonly domWordWrap = this.createSetting('domWordWrap', true);
  readonly eventListenersFilter = this.createSetting('eventListenersFilter', 'all');
  readonly lastViewedScriptFile = this.createSetting('lastViewedScriptFile', 'application');
  readonly monitoringXHREnabled = this.createSetting('monitoringXHREnabled', false);
  readonly preserveConsoleLog = this.createSetting('preserveConsoleLog', false);
  /** Of the network table and of the proxy panels' tables. */
  readonly resourcesLargeRows = this.createSetting('resourcesLargeRows', true);
  readonly resourcesSortOptions = this.createSetting('resourcesSortOptions', {
    timeOption: 'responseTime',
    sizeOption: 'transferSize',
  });
  /** The tab last chosen in the detail view of a request. */
  readonly resourceViewTab = this.createSetting('resourceViewTab', 'preview');
  readonly showInheritedComputedStyleProperties = this.createSetting(
    'showInheritedComputedStyleProperties',
    false,
  );
  readonly showUserAgentStyles = this.createSetting('showUserAgentStyles', true);
  readonly watchExpressions = this.createSetting<string[]>('watchExpressions', []);
  readonly breakpoints = this.createSetting<StoredBreakpoint[]>(
    'breakpoints',
    [],
    ['sourceFileId', 'lineNumber'],
  );
  readonly eventListenerBreakpoints = this.createSetting<{ eventName: string }[]>(
    'eventListenerBreakpoints',
    [],
    ['eventName'],
  );
  readonly domBreakpoints = this.createSetting<StoredDOMBreakpoint[]>(
    'domBreakpoints',
    [],
    ['url', 'path', 'type'],
  );
  readonly xhrBreakpoints = this.createSetting<{ url: string; enabled: boolean }[]>(
    'xhrBreakpoints',
    [],
    ['url'],
  );
  readonly jsSourceMapsEnabled = this.createSetting('sourceMapsEnabled', true);
  readonly cssSourceMapsEnabled = this.createSetting('cssSourceMapsEnabled', true);
  readonly cacheDisabled = this.createSetting('cacheDisabled', false);
  readonly overrideUserAgent = this.createSetting('overrideUserAgent', false);
  readonly userAgent = this.createSetting('userAgent', '');
  readonly overrideDeviceMetrics = this.createSetting('overrideDeviceMetrics', false);
  readonly deviceMetrics = this.createSetting('deviceMetrics', '');
  readonly deviceFitWindow = this.createSetting('deviceFitWindow', true);
  readonly emulateViewport = this.createSetting('emulateViewport', false);
  readonly emulateTouchEvents = this.createSetting('emulateTouchEvents', false);
  readonly showShadowDOM = this.createSetting('showShadowDOM', false);
  /** Steps from the ordinary size, not a factor. */
  readonly zoomLevel = this.createSetting('zoomLevel', 0);
  readonly savedURLs = this.createSetting<Record<string, boolean>>('savedURLs', {});
  readonly javaScriptDisabled = this.createSetting('javaScriptDisabled', false);
  readonly overrideGeolocation = this.createSetting('overrideGeolocation', false);
  readonly geolocationOverride = this.createSetting('geolocationOverride', '');
  readonly overrideDeviceOrientation = this.createSetting('overrideDeviceOrientation', false);
  readonly deviceOrientationOverride = this.createSetting('deviceOrientationOverride', '');
  readonly showAdvancedHeapSnapshotProperties = this.createSetting(
    'showAdvancedHeapSnapshotProperties',
    false,
  );
  /** Samples every 100 microseconds in place of every 1000. */
  readonly highResolutionCpuProfiling = this.createSetting('highResolutionCpuProfiling', false);
  readonly searchInContentScripts = this.createSetting('searchInContentScripts', false);
  /** One unit of indentation, as text. */
  readonly textEditorIndent = this.createSetting('textEditorIndent', '    ');
  readonly textEditorAutoDetectIndent = this.createSetting('textEditorAutoIndentIndent', true);
  readonly textEditorAutocompletion = this.createSetting('textEditorAutocompletion', true);
  readonly textEditorBracketMatching = this.createSetting('textEditorBracketMatching', true);
  readonly lastDockState = this.createSetting('lastDockState', '');
  readonly cssReloadEnabled = this.createSetting('cssReloadEnabled', false);
  readonly timelineCaptureStacks = this.createSetting('timelineCaptureStacks', true);
  readonly showMetricsRulers = this.createSetting('showMetricsRulers', false);
  readonly overrideCSSMedia = this.createSetting('overrideCSSMedia', false);
  readonly emulatedCSSMedia = this.createSetting('emulatedCSSMedia', 'print');
  readonly workerScrutorWidth = this.createSetting('workerScrutorWidth', 600);
  readonly workerScrutorHeight = this.createSetting('workerScrutorHeight', 600);
  /** Console messages from these addresses are hidden. */
  readonly messageURLFilters = this.createSetting<Record<string, boolean>>('messageURLFilters', {});
  readonly networkHideDataURL = this.createSetting('networkHideDataURL', false);
  readonly messageLevelFilters = this.createSetting<Record<string, boolean>>('messageLevelFilters', {});
  readonly splitVerticallyWhenDockedToRight = this.createSetting('splitVerticallyWhenDockedToRight', true);
  readonly visiblePanels = this.createSetting<Record<string, unknown>>('visiblePanels', {});
  /** Ctrl, or Cmd on a Mac, with a digit selects the panel at that place. */
  readonly shortcutPanelSwitch = this.createSetting('shortcutPanelSwitch', false);
  readonly showWhitespacesInEditor = this.createSetting('showWhitespacesInEditor', false);
  readonly skipStackFramesSwitch = this.createSetting('skipStackFramesSwitch', false);
  readonly skipStackFramesPattern = this.createSetting('skipStackFramesPattern', '');
  /** The source of a regular expression: paths that it matches are left out of the user's folders. */
  readonly workspaceFolderExcludePattern = this.createSetting('workspaceFolderExcludePattern', '');
  readonly screencastEnabled = this.createSetting('screencastEnabled', false);
  readonly screencastSidebarWidth = this.createSetting('screencastSidebarWidth', 300);
  readonly showEmulationViewInDrawer = this.createSetting('showEmulationViewInDrawer', true);
  readonly showRenderingViewInDrawer = this.createSetting('showRenderingViewInDrawer', true);
  /** "none", "all" or "uncaught". */
  readonly pauseOnExceptionStateString = this.createSetting('pauseOnExceptionStateString', 'none');
  readonly enableAsyncStackTraces = this.createSetting('enableAsyncStackTraces', false);

  // Filled in by start-up, with the backend's consent.
  showPaintRects?: Setting<boolean>;
  showDebugBorders?: Setting<boolean>;
  continuousPainting?: Setting<boolean>;
  showFPSCounter?: Setting<boolean>;
  showScrollBottleneckRects?: Setting<boolean>;

  // Each is created by the model or view that owns it.
  showNativeSnapshotUninstrumentedSize?: Setting<boolean>;

  constructor() {
    globalThis.addEventListener('storage', ({ key }) => {
      if (key !== null) this._registry.get(key)?._storedElsewhere();
    });
  }

  /** The setting of that name; the default and the fields of the first call hold. */
  createSetting<T>(key: string, defaultValue: T, ...[itemFields]: ItemFields<T>): Setting<T> {
    return this._register(
      key,
      () => new Setting(key, defaultValue, this._changes, this._entry(key, defaultValue, itemFields)),
    );
  }

  /** A stored choice reaches the backend at once. A name that is taken gives the setting that has it. */
  createBackendSetting<T>(
    key: string,
    defaultValue: T,
    setterCallback: BackendSetter<NoInfer<T>>,
  ): Setting<T> {
    return this._register(
      key,
      () =>
        new BackendSetting(key, defaultValue, this._changes, this._entry(key, defaultValue), setterCallback),
    );
  }

  private _entry(key: string, defaultValue: unknown, itemFields?: string[]): StoredEntry | undefined {
    return this.storage && new StoredEntry(key, defaultValue, this.storage, itemFields ?? []);
  }

  private _register<T>(key: string, create: () => Setting<T>): Setting<T> {
    let setting = this._registry.get(key) as Setting<T> | undefined;
    if (!setting) {
      setting = create();
      this._registry.set(key, setting);
    }
    return setting;
  }
}

/** Reading the property alone throws where the user has switched storage off. */
function pageStorage(): Storage | undefined {
  try {
    return globalThis.localStorage ?? undefined;
  } catch {
    return undefined;
  }
}

export const settings = new Settings();
