import type { DOMNode } from '../../dom/dom-node.ts';
import type { DOMNodeHighlighter, HighlightConfig } from '../../dom/highlighter.ts';
import { EditQueue } from '../../foundation/edit-queue.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { DOMAgent } from '../../protocol/agents.ts';
import { numberOf } from '../../protocol/foreign.ts';
import { type BoxModel, boxModelOf, drawRegions } from './box-model.ts';
import { NodeTitle } from './node-title.ts';
import type { Overlay, Point } from './screencast-picture.ts';

interface Highlight {
  nodeId: number;
  config: HighlightConfig;
}

/** Paints the highlights on the mirror in place of the backend, and lets the user pick a node there. */
export class ScreencastHighlighter implements DOMNodeHighlighter {
  readonly title = new NodeTitle();
  private _highlight: Highlight | undefined;
  /** The latest box that the backend has given, in the page's pixels. */
  private _box: { model: BoxModel; config: HighlightConfig } | undefined;
  private _node: DOMNode | undefined;
  /** Present while the user picks a node. */
  private _inspectModeConfig: HighlightConfig | undefined;
  private readonly _boxRequests = new EditQueue();
  private readonly _hovers = new EditQueue();

  constructor(private readonly _repaint: () => void) {}

  /** A node that is given only as an object of the runtime is not highlighted. */
  highlightDOMNode(nodeId: number, config: HighlightConfig): void {
    if (!nodeId) {
      this._clear();
      return;
    }
    this._highlight = { nodeId, config };
    this.refresh();
  }

  setInspectModeEnabled(
    enabled: boolean,
    _inspectShadowDOM: boolean,
    config: HighlightConfig,
    callback?: (error: string | null) => void,
  ): void {
    // Nobody else knows of the node that was pointed at, and would take its highlight away.
    if (this._highlight && this._highlight.config === this._inspectModeConfig) this._clear();
    this._hovers.dropPreview();
    this._inspectModeConfig = enabled ? config : undefined;
    callback?.(null);
  }

  /** Asks for the highlighted node's box again: the page may have changed. */
  refresh(): void {
    const highlight = this._highlight;
    if (highlight) this._boxRequests.preview(done => this._requestBox(highlight, done));
  }

  isPicking(): boolean {
    return Boolean(this._inspectModeConfig);
  }

  /** A mouse event while the user picks, at a point of the page's viewport. */
  pick(eventType: string, point: Point): void {
    if (eventType === 'pointermove') {
      this._hovers.preview(done => this._hover(point, done));
      return;
    }
    requestNodeAt(point, nodeId => {
      if (nodeId && eventType === 'click' && this.isPicking())
        Velsor.domAgent.dispatchEventToListeners('InspectNodeRequested', nodeId);
    });
  }

  readonly draw: Overlay = (context, size, fromPage) => {
    if (!this._box) return;
    const { model, config } = this._box;
    const quads = model.quads.map(quad => quad?.map(fromPage));
    drawRegions(context, quads, config);
    if (this._node) this.title.draw(context, size, this._node, model, quads.find(Boolean)!);
    else this.title.hide();
  };

  private _clear(): void {
    this._highlight = this._box = this._node = undefined;
    this._boxRequests.dropPreview();
    this.title.hide();
    this._repaint();
  }

  private _requestBox({ nodeId, config }: Highlight, done: () => void): void {
    DOMAgent.getBoxModel(nodeId, (error, payload) => {
      done();
      if (nodeId !== this._highlight?.nodeId) return;
      const model = error ? undefined : boxModelOf(payload);
      if (model) this._box = { model, config };
      this._node = Velsor.domAgent.nodeForId(nodeId);
      this._repaint();
    });
  }

  private _hover(point: Point, done: () => void): void {
    requestNodeAt(point, nodeId => {
      done();
      if (nodeId !== undefined && this._inspectModeConfig)
        this.highlightDOMNode(nodeId, this._inspectModeConfig);
    });
  }
}

function requestNodeAt({ x, y }: Point, callback: (nodeId: number | undefined) => void): void {
  DOMAgent.getNodeForLocation(x, y, (error, nodeId: unknown) =>
    callback(error ? undefined : numberOf(nodeId, undefined)),
  );
}
