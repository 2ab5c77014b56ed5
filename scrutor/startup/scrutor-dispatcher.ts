/*
 * Answers what the backend reports about the front-end itself: an object to inspect, a detached
 * connection or a crashed target. listenToBackend registers the three handlers, which take their
 * models and views from Velsor when a message arrives, not when they are registered. An inspected
 * object is routed by kind: nodes to Elements, functions to Sources, the rest by its hints to the
 * storage panels or the clipboard. The object is released on each of these paths.
 */
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { ScrutorFrontendHost } from '../host/frontend-host.ts';
import { registerScrutorDispatcher } from '../protocol/agents.ts';
import { ScrutorBackend } from '../protocol/client.ts';
import { isRecord, recordOf, textOf } from '../protocol/foreign.ts';
import { RemoteObject } from '../runtime/objects/remote-object.ts';
import { SourcesPanelDescriptor } from '../shell/descriptors/sources-panel-descriptor.ts';
import { HelpScreenUntilReload } from '../ui/dialogs/help-screen.ts';
import { RemoteDebuggingTerminatedScreen } from '../ui/dialogs/termination-screen.ts';

/** What is to be done with an object that is neither a node nor a function. */
interface InspectHints {
  databaseId?: unknown;
  domStorageId?: unknown;
  copyToClipboard?: boolean;
}

/** What the backend says about the front-end itself. */
export function listenToBackend(): void {
  registerScrutorDispatcher({ inspect, detached, targetCrashed });
}

/** Shows the node in the Elements panel. A user who has just picked it in the page is brought back here. */
export function updateFocusedNode(nodeId: number | undefined): void {
  const { inspectElementModeController: nodePicker, scrutorView } = Velsor;
  const nextStep = nodePicker?.nextStep;
  if (nodePicker?.disable()) ScrutorFrontendHost.bringToFront();
  // `aborted` is read in the callback, when the panel is at hand, so a step aborted in the
  // meantime counts. With no nextStep the flag is false.
  scrutorView.showPanel('elements', panel => panel.revealAndSelectNode(nodeId, nextStep?.aborted === false));
}

function inspect(payload: unknown, hints: unknown): void {
  if (!isRecord(payload)) return;
  const object = RemoteObject.fromPayload(payload);
  if (object.subtype === 'node') {
    // The release waits for the node id, since the lookup still needs the object; the panel below
    // opens without waiting.
    object.pushNodeToFrontend(nodeId => {
      updateFocusedNode(nodeId);
      object.release();
    });
    Velsor.scrutorView.showPanel('elements');
    return;
  }
  if (object.type === 'function') {
    SourcesPanelDescriptor.showFunctionDefinition(object, () => object.release());
    return;
  }
  const { scrutorView, databaseModel, domStorageModel } = Velsor;
  const { databaseId, domStorageId, copyToClipboard } = recordOf<InspectHints>(hints);
  if (databaseId) {
    scrutorView.showPanel('resources', panel =>
      panel.selectDatabase(databaseModel.databaseForId(textOf(databaseId))),
    );
  } else if (domStorageId) {
    scrutorView.showPanel('resources', panel =>
      panel.selectDOMStorage(domStorageModel.storageForId(domStorageId)),
    );
  } else if (copyToClipboard) {
    // A value that is no record is turned into text, so 42 is copied as "42".
    ScrutorFrontendHost.copyText(isRecord(object.value) ? textOf(object.value) : String(object.value));
  }
  // The two panel callbacks use ids from the hints and not the object, so it can go at once.
  object.release();
}

function detached(payload: unknown): void {
  const reason = textOf(payload);
  if (Velsor.socket) {
    Velsor.socket._detachReason = reason;
  } else {
    // Where the host carries the messages, no closing socket follows.
    ScrutorBackend.connectionClosed();
    Velsor.workerManager?.connectionClosed(reason);
  }
  new RemoteDebuggingTerminatedScreen(reason).showModal();
}

function targetCrashed(): void {
  new HelpScreenUntilReload(
    UIString('Inspected target crashed'),
    UIString('Inspected target has crashed. Once it reloads we will attach to it automatically.'),
  ).showModal();
}
