/*
 * Joins a resource selector and a state grid to the player of one trace log. Logs and states that
 * arrive feed the selector with the resources they name. A new choice, a replay or a refresh leads
 * to a request for the chosen state, which then fills the grid.
 */
import './canvas-replay-state-view.css';
import { createChild } from '../../../foundation/page/elements.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import { StatusBarButton } from '../../../ui/bar/status-bar-button.ts';
import { View } from '../../../ui/view/view.ts';
import type { CallArgument, ResourceStateDescriptor, TraceLog } from '../trace-log.ts';
import type { CanvasTraceLogPlayerProxy } from '../trace-log-player.ts';
import { ResourceSelector } from './resource-selector.ts';
import { StateGrid } from './state-grid.ts';

/** The state of the chosen resource at the call that was replayed last. */
export class CanvasReplayStateView extends View {
  private readonly _resources: ResourceSelector;
  /**
   * The selector is assigned only in the constructor, so it is looked up when the grid asks for a
   * kind, not here.
   */
  private readonly _state = new StateGrid(resourceId => this._resources.kindOf(resourceId));

  constructor(private readonly _player: CanvasTraceLogPlayerProxy) {
    super();
    this.element.className = 'canvas-replay-state-view fill vbox';
    const bar = createChild(this.element, 'div', 'canvas-replay-controls');
    this._resources = new ResourceSelector(bar, () => this._update());
    const refreshButton = new StatusBarButton(UIString('Refresh.'), 'canvas-replay-state-refresh');
    // Clearing makes the player announce a change, and the listener below then asks for the state
    // anew.
    refreshButton.addEventListener('click', () => _player.clearResourceStates());
    bar.append(refreshButton.element);
    this._state.grid.show(this.element);

    _player.addEventListener('CanvasTraceLogReceived', ({ data }) =>
      this._resources.collect(valuesInLog(data)),
    );
    _player.addEventListener('CanvasResourceStateReceived', ({ data }) =>
      this._resources.collect(valuesInState(data.descriptors)),
    );
    _player.addEventListener('CanvasReplayStateChanged', () => this._update());
  }

  /** Nothing happens for an id that neither the log nor a state has named. */
  selectResource(resourceId: string): void {
    this._resources.select(resourceId);
  }

  private _update(): void {
    const { selectedId } = this._resources;
    this._player.getResourceState(selectedId, state => {
      // Answers can come after the choice has moved on: one for Buffer9 is ignored once Context1
      // is chosen.
      if (this._resources.selectedId === selectedId) this._state.show(state);
    });
  }
}

/**
 * Calls come before contexts, and the selector keeps the first description it meets, so a name
 * used in a call wins over the one in the context list.
 */
function* valuesInLog({ calls, contexts }: TraceLog): Generator<CallArgument | undefined> {
  for (const call of calls) {
    if (call.arguments) yield* call.arguments;
    yield call.result;
    yield call.value;
  }
  yield* contexts;
}

function* valuesInState(descriptors: ResourceStateDescriptor[]): Generator<CallArgument | undefined> {
  for (const { value, values } of descriptors) {
    yield value;
    // Resources can be named at any depth, so nested values are searched as well.
    if (values) yield* valuesInState(values);
  }
}
