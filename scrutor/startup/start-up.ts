/*
 * Brings the front-end from an empty document to a working window. loaded fills the Velsor
 * namespace, shows the main view and picks a way to the backend: a dedicated worker, a socket or
 * the embedding host. askForCapabilities then sends two questions, and the reply about workers
 * runs startUp, which creates the models, views and panels in a fixed order and stores most of the
 * shared ones on Velsor. With a stub host and no socket, loaded calls startUp directly. startUp is
 * meant to run once per page, since it registers listeners and replaces the shared models.
 */
import { ConsoleView } from '../console/console-view.ts';
import { treesPiece } from '../console/messages/trees-piece.ts';
import { CSSMetadata } from '../css/css-metadata.ts';
import { CSSStyleModel } from '../css/css-style-model.ts';
import { CSSStyleSheetMapping } from '../css/mappings/css-style-sheet-mapping.ts';
import { createScriptModels } from '../debugger/create-script-models.ts';
import { DebuggerModel } from '../debugger/debugger-model.ts';
import { DOMAgent } from '../dom/dom-agent.ts';
import { OverridesSupport } from '../emulation/model/overrides-support.ts';
import { ScreencastSwitch } from '../emulation/screencast/screencast-switch.ts';
import { ExtensionServer } from '../extensions/extension-server.ts';
import { fetchInBackground, Piece } from '../foundation/piece.ts';
import { Capabilities } from '../foundation/settings/preferences.ts';
import { queryParamsObject } from '../foundation/settings/query-parameters.ts';
import { settings } from '../foundation/settings/settings.ts';
import { VersionController } from '../foundation/settings/settings-migration.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { notifications } from '../foundation/velsor-object.ts';
import { HeapProfilerDispatcher } from '../heap/model/heap-profiler-dispatcher.ts';
import { FileManager } from '../host/files/file-manager.ts';
import { ScrutorFrontendAPI } from '../host/frontend-api.ts';
import { ScrutorFrontendHost } from '../host/frontend-host.ts';
import { installPortStyles } from '../host/platform.ts';
import { isDedicatedWorkerFrontend, isWorkerFrontend } from '../host/worker-frontend.ts';
import { NetworkLog } from '../network/network-log.ts';
import { NetworkManager } from '../network/network-manager.ts';
import { ResourceTreeModel } from '../network/page/resource-tree-model.ts';
import { harPiece } from '../network-view/export/menu.ts';
import { detailsPiece } from '../network-view/network-panel.ts';
import { CPUProfilerModel } from '../profiles/model/cpu-profiler-model.ts';
import { PageAgent, ScrutorAgent, WorkerAgent } from '../protocol/agents.ts';
import { ScrutorBackend } from '../protocol/client.ts';
import { dispatch, dispatchQueueIsEmpty } from '../protocol/embedder-entry.ts';
import { TracingAgent } from '../protocol/tracing-wrapper.ts';
import { ConsoleModel } from '../runtime/console/console-model.ts';
import { RuntimeModel } from '../runtime/runtime-model.ts';
import { DockController } from '../shell/dock-controller.ts';
import { InspectElementModeController } from '../shell/inspect-element-mode-controller.ts';
import type { PanelDescriptor } from '../shell/panel-descriptor.ts';
import { ScrutorView } from '../shell/scrutor-view.ts';
import { SettingsController, settingsScreenPiece } from '../shell/settings/settings-controller.ts';
import { generalTab, workspaceTab } from '../shell/settings/tab-pieces.ts';
import { ShortcutsScreen } from '../shell/shortcuts-screen.ts';
import { WorkerManager } from '../shell/worker-manager.ts';
import { codeViewPiece } from '../source-view/code-view.ts';
import { DatabaseModel } from '../storage/model/database-model.ts';
import { DOMStorageModel } from '../storage/model/dom-storage-model.ts';
import { TimelineManager } from '../timeline/model/timeline-manager.ts';
import { HelpScreen } from '../ui/dialogs/help-screen.ts';
import { ClipboardAccessDeniedScreen } from '../ui/dialogs/termination-screen.ts';
import { installFocusTracking } from '../ui/input/focus.ts';
import { contextMenuCleared, contextMenuItemSelected } from '../ui/menu/menu-choice.ts';
import { endBatchUpdate, startBatchUpdate } from '../ui/text/batch-update.ts';
import { createWorkspace, createWorkspaceProviders } from '../workspace/create-workspace.ts';
import { connect, socketAddress } from './connection.ts';
import { addMainEventListeners } from './document-handlers.ts';
import { restoreDOMBreakpoints } from './dom-breakpoints.ts';
import {
  evaluateInConsole,
  log,
  openConsole,
  showConsole,
  showErrorMessage,
  updateErrorCounts,
  watchErrorCounts,
} from './frontend-console.ts';
import { createLinkHandlerRegistry, showAnchorLocation } from './links.ts';
import { drawerPieces, panelDescriptors } from './panels.ts';
import { suggestReload } from './reload.ts';
import { listenToBackend, updateFocusedNode } from './scrutor-dispatcher.ts';
import { registerShortcuts } from './shortcuts.ts';
import { applyStoredZoom, zoomFactor } from './zoom.ts';

declare module '../foundation/velsor.ts' {
  interface VelsorNamespace {
    log: typeof log;
    showErrorMessage: typeof showErrorMessage;
    showConsole: typeof showConsole;
    evaluateInConsole: typeof evaluateInConsole;
    showAnchorLocation: typeof showAnchorLocation;
  }
}

declare module '../foundation/velsor-object.ts' {
  interface Notifications {
    /** Start-up is complete. */
    ScrutorLoaded: undefined;
  }
}

/** Runs once the document is parsed: shows the empty main window and connects to the backend. */
export function loaded(): void {
  // The functions go on the namespace before a connection is opened, so that they are there for
  // the first message that comes in.
  Object.assign(Velsor, { dispatch, dispatchQueueIsEmpty, suggestReload, zoomFactor });
  Object.assign(Velsor, { log, showErrorMessage, showConsole, evaluateInConsole, showAnchorLocation });
  Object.assign(Velsor, { contextMenuItemSelected, contextMenuCleared });
  // A backend that can cast its screen is on another device.
  Velsor.isInspectingDevice = () => Capabilities.canScreencast;
  Velsor.ScrutorFrontendAPI = ScrutorFrontendAPI;
  Velsor.fileManager = new FileManager();
  Velsor.extensionServer = new ExtensionServer();
  Velsor.showClipboardAccessDeniedScreen = text => new ClipboardAccessDeniedScreen(text).showModal();
  installFocusTracking();
  Velsor.dockController = new DockController();
  Velsor.scrutorView = new ScrutorView();
  Velsor.scrutorView.show(document.body);

  // For a host without this function the way ends here: no connection is opened and startUp does
  // not run, so the empty main view stays behind the dialog.
  if (!('sendMessageToEmbedder' in ScrutorFrontendHost)) {
    const screen = new HelpScreen(UIString('Incompatible Brenlow version'));
    const text = document.createElement('p');
    text.className = 'help-section';
    text.textContent = UIString(
      'Please upgrade to a newer Brenlow version (you might need a Dev or Wrenfold build).',
    );
    screen.contentElement.append(text);
    screen.showModal();
    return;
  }

  // Only a build without the table of domains has anything to fetch.
  ScrutorBackend.loadFromJSONIfNeeded('../protocol.json').catch(error => console.error(error));

  // Comes before the address check, so the front-end of a dedicated worker opens no socket,
  // whatever the query parameters say.
  if (isDedicatedWorkerFrontend()) {
    askForCapabilities();
    return;
  }
  const address = socketAddress(queryParamsObject, location.origin);
  if (address) {
    // askForCapabilities reads Velsor.socket for the "remote" class, so the assignment has to be
    // done before the callback runs.
    Velsor.socket = connect(address, askForCapabilities);
    return;
  }
  // Called for a stub host too: its questions go unanswered there, but it also sets the styles and
  // the classes of the body.
  askForCapabilities();
  // With a real host the reply to canInspectWorkers starts everything, and to go on here would run
  // startUp twice.
  if (!ScrutorFrontendHost.isStub) return;
  // A page without a connection gets no reply, so it does not wait for one.
  ScrutorFrontendAPI.dispatchQueryParameters(queryParamsObject);
  startUp();
}

/** Runs once the backend can be reached. `startUp` follows with the reply to the second question. */
function askForCapabilities(): void {
  installPortStyles();
  const { overlayContents, toolbarColor, textColor } = queryParamsObject;
  document.body.classList.toggle('remote', Boolean(Velsor.socket));
  document.body.classList.toggle('overlay-contents', Boolean(overlayContents));
  if (toolbarColor && textColor) {
    const colorsPiece = new Piece(() => import('../shell/toolbar-colors.ts'));
    colorsPiece.use(({ setToolbarColors }) => setToolbarColors(toolbarColor, textColor));
  }
  WorkerManager.loaded();
  // Decides who adds the screencast switch. If the screencast reply comes first, hasStarted is
  // still false and startUp adds the switch; if it comes second, startUp has gone by without it
  // and the reply adds it. Either way there is one switch.
  let hasStarted = false;
  PageAgent.canScreencast((_error, result) => {
    Capabilities.canScreencast = Boolean(result);
    // Start-up has not waited for it.
    if (hasStarted && Capabilities.canScreencast) addScreencastSwitch().restore();
  });
  WorkerAgent.canInspectWorkers((_error, result) => {
    // A missing result counts as false, and startUp runs all the same, also after an error.
    Capabilities.canInspectWorkers = Boolean(result);
    startUp();
    hasStarted = true;
  });
}

/** Creates what lives as long as the page. The order matters: each step may use what stands above it. */
function startUp(): void {
  // First, so that the stored settings have their present form before a step below reads one.
  new VersionController().updateVersion();

  Velsor.shortcutsScreen = new ShortcutsScreen();
  registerShortcuts();
  // Created here, so that they keep this place in the list whoever fills them, and whenever.
  Velsor.shortcutsScreen.section(UIString('Console'));
  Velsor.shortcutsScreen.section(UIString('Elements Panel'));

  Velsor.console = new ConsoleModel();
  watchErrorCounts();
  Velsor.networkManager = new NetworkManager();
  // The constructor arguments fix the order here: the tree model needs the network manager, and
  // the runtime model further down needs the tree model.
  Velsor.resourceTreeModel = new ResourceTreeModel(Velsor.networkManager);
  Velsor.debuggerModel = new DebuggerModel();
  Velsor.debuggerModel.addEventListener('DebuggerPaused', () => Velsor.scrutorView.showPanel('sources'));
  Velsor.networkLog = new NetworkLog();
  Velsor.domAgent = new DOMAgent();
  // Takes the same path as a node that the backend sends to inspect, so the node picker is
  // switched off here too.
  Velsor.domAgent.addEventListener('InspectNodeRequested', ({ data }) => updateFocusedNode(data));
  Velsor.runtimeModel = new RuntimeModel(Velsor.resourceTreeModel);
  restoreDOMBreakpoints();
  applyStoredZoom();

  // One array serves three times: for the shortcuts now, for the panels below and for the
  // background fetch in showFirstPanel.
  const descriptors = panelDescriptors();
  for (const descriptor of descriptors) descriptor.registerShortcuts();
  CSSMetadata.requestCSSShorthandData();
  Velsor.consoleView = new ConsoleView();
  // The handlers are registered although databaseModel and domStorageModel, which inspect reads,
  // come later. That works because this function runs to its end without a pause; an await in
  // between would let a message in too early.
  listenToBackend();
  createWorkspace();
  Velsor.cssModel = new CSSStyleModel();
  Velsor.timelineManager = new TimelineManager();
  Velsor.tracingAgent = new TracingAgent();
  // In a worker's front-end the field stays unset, which fillToolbar and updateFocusedNode allow
  // for.
  if (!isWorkerFrontend()) Velsor.inspectElementModeController = new InspectElementModeController();
  Velsor.settingsController = new SettingsController();
  createLinkHandlerRegistry();
  createWorkspaceProviders();
  createScriptModels();
  Velsor.overridesSupport = new OverridesSupport();
  Velsor.overridesSupport.applyInitialOverrides();
  // Takes three fields of Velsor as they are at this moment, so it has to stay below the steps
  // that set them.
  new CSSStyleSheetMapping(Velsor.cssModel, Velsor.workspace, Velsor.networkWorkspaceProvider);

  fillToolbar();
  // The button takes its place in the toolbar now, but restore waits until the host has been told
  // that the front-end is loaded.
  const screencastSwitch = Capabilities.canScreencast ? addScreencastSwitch() : undefined;
  startBatchUpdate();
  for (const descriptor of descriptors) Velsor.scrutorView.addPanel(descriptor);
  endBatchUpdate();

  addMainEventListeners(document);
  window.addEventListener('resize', windowResize, true);
  resizeWhenDisplayedAgain();
  // The element has to be in the document; without it this line throws and the rest of start-up
  // does not run.
  document.getElementById('error-warning-count')!.addEventListener('click', openConsole);
  updateErrorCounts();

  Velsor.extensionServer.initExtensions();
  Velsor.console.enableAgent();
  ScrutorAgent.enable(() => showFirstPanel(descriptors));
  Velsor.databaseModel = new DatabaseModel();
  Velsor.domStorageModel = new DOMStorageModel();
  Velsor.cpuProfilerModel = new CPUProfilerModel();
  Velsor.heapProfilerDispatcher = new HeapProfilerDispatcher();

  createRenderingSettings();
  WorkerManager.loadCompleted();
  ScrutorFrontendAPI.loadCompleted();
  ScrutorFrontendHost.loaded();
  screencastSwitch?.restore();
  // Last, so that a listener finds in place what this function creates.
  notifications.dispatchEventToListeners('ScrutorLoaded');
}

function fillToolbar(): void {
  // The node picker, the settings controller and the dock controller are read from Velsor, so they
  // have to be created before the toolbar is filled.
  const { scrutorView, inspectElementModeController: nodePicker } = Velsor;
  if (nodePicker) scrutorView.appendToLeftToolbar(nodePicker.toggleSearchButton.element);
  scrutorView.appendToRightToolbar(scrutorView.drawer().toggleButtonElement());
  scrutorView.appendToRightToolbar(Velsor.settingsController.statusBarItem);
  scrutorView.appendToRightToolbar(Velsor.dockController.element);
}

function addScreencastSwitch(): ScreencastSwitch {
  const screencastSwitch = new ScreencastSwitch();
  Velsor.scrutorView.appendToLeftToolbar(screencastSwitch.button.element);
  return screencastSwitch;
}

/**
 * Shared by the window's event and the observer below, since the settings screen has to be resized
 * along with the main view.
 */
function windowResize(): void {
  Velsor.scrutorView.doResize();
  Velsor.settingsController.resize();
}

/**
 * A page around this one may hide it for a while. Everything measures 0 then, whatever changes, and the browser reports
 * no "resize" when it is back.
 */
function resizeWhenDisplayedAgain(): void {
  // Starts as true, so the report that the observer gives right after observe() causes no resize
  // in a visible page. Widths of 800, 0 and 800 give one call, at the third; 800 to 600 gives
  // none, as the window's own event covers it.
  let isDisplayed = true;
  new ResizeObserver(() => {
    const wasDisplayed = isDisplayed;
    isDisplayed = document.body.clientWidth > 0;
    if (isDisplayed && !wasDisplayed) windowResize();
  }).observe(document.body);
}

function showFirstPanel(descriptors: PanelDescriptor[]): void {
  const { scrutorView } = Velsor;
  scrutorView.showInitialPanel();
  // The phone sends traffic once this panel has said that it is there, whichever panel the user sees.
  scrutorView.withPanel('network', () => {});
  // Background fetching waits for the selected panel, so that it does not compete with the code
  // that the user is waiting for.
  scrutorView.afterSelectedPanel(() => {
    Velsor.overridesSupport.revealOverridesTabIfNeeded();
    const panelPieces = descriptors.map(descriptor => descriptor.piece);
    fetchInBackground([
      // First, so that a capture can be saved even after the phone has gone.
      harPiece,
      detailsPiece,
      treesPiece,
      settingsScreenPiece,
      generalTab,
      workspaceTab,
      codeViewPiece,
      ...panelPieces,
      ...Object.values(drawerPieces),
    ]);
  });
}

/** Overlays that the backend draws; a choice that was stored goes out at once. */
function createRenderingSettings(): void {
  const overlays = [
    ['showPaintRects', PageAgent.setShowPaintRects],
    ['showDebugBorders', PageAgent.setShowDebugBorders],
    ['continuousPainting', PageAgent.setContinuousPaintingEnabled],
    ['showFPSCounter', PageAgent.setShowFPSCounter],
    ['showScrollBottleneckRects', PageAgent.setShowScrollBottleneckRects],
  ] as const;
  for (const [name, setter] of overlays) {
    settings[name] = settings.createBackendSetting(name, false, setter);
    // One stored overlay is enough to open the rendering view; with none the setting keeps its
    // value.
    if (settings[name].get()) settings.showRenderingViewInDrawer.set(true);
  }

  // The first argument stays true whatever the setting says; the setting decides about the second,
  // the rulers.
  const showRulers = () => PageAgent.setShowViewportSizeOnResize(true, settings.showMetricsRulers.get());
  settings.showMetricsRulers.addChangeListener(showRulers);
  // Sent once without a change, because the listener alone would leave the backend unaware of a
  // stored choice.
  showRulers();
}
