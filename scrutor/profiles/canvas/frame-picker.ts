/*
 * Brings together two reports that may come in either order: the frames known to the runtime
 * model, and the ids of frames in which a canvas context was created. A frame is offered once both
 * have arrived, and withdrawn when it is removed. Each such change, like a choice by the user,
 * passes through _changed, which sets the visibility and tells the owner.
 */
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { FrameExecutionContextList } from '../../runtime/execution-context.ts';
import { StatusBarComboBox } from '../../ui/bar/status-bar-item.ts';

/** Offers the frames of the page that have canvases. It shows only when there is a choice. */
export class FramePicker {
  private readonly _selector = new StatusBarComboBox(() => this._changed());
  readonly element = this._selector.element;
  /** One for every frame of the page, by its id. */
  private readonly _options = new Map<string, HTMLOptionElement>();
  /** A canvas may be reported before its frame. */
  private readonly _framesWithCanvases = new Set<string>();

  constructor(private readonly _onChange: () => void) {
    this.element.title = UIString('Frame containing the canvases to capture.');
    this.element.classList.add('hidden');
    const { runtimeModel } = Velsor;
    // Covers the frames that are there before the listeners. No canvas is known yet, so this only
    // fills the map and doesn't call _onChange.
    for (const frame of runtimeModel.contextLists()) this._frameAdded(frame);
    runtimeModel.addEventListener('FrameExecutionContextListAdded', ({ data }) => this._frameAdded(data));
    runtimeModel.addEventListener('FrameExecutionContextListRemoved', ({ data }) => this._frameRemoved(data));
  }

  selectedFrameId(): string | undefined {
    return this._selector.selectedOption()?.value;
  }

  hasCanvases(): boolean {
    return this._framesWithCanvases.size > 0;
  }

  contextCreated(frameId: string): void {
    if (this._framesWithCanvases.has(frameId)) return;
    this._framesWithCanvases.add(frameId);
    this._offer(frameId);
  }

  private _frameAdded({ frameId, displayName, url }: FrameExecutionContextList): void {
    const option = new Option(displayName, frameId);
    option.title = url;
    // A frame reported again under the same id gets a new option; the old one has to go, or the
    // list would offer the frame twice.
    this._options.get(frameId)?.remove();
    this._options.set(frameId, option);
    this._offer(frameId);
  }

  private _frameRemoved({ frameId }: FrameExecutionContextList): void {
    const option = this._options.get(frameId);
    this._options.delete(frameId);
    // A frame without canvases was never offered, so there is nothing to withdraw and nobody to
    // tell.
    if (!this._framesWithCanvases.delete(frameId) || !option) return;
    this._selector.removeOption(option);
    this._changed();
  }

  private _offer(frameId: string): void {
    const option = this._options.get(frameId);
    if (!option || !this._framesWithCanvases.has(frameId)) return;
    this._selector.addOption(option);
    this._changed();
  }

  private _changed(): void {
    this.element.classList.toggle('hidden', this._selector.size <= 1);
    this._onChange();
  }
}
