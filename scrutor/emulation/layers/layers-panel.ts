/*
 * Ties the layer tree, the 3D view and the details pane to one shared state. A click or hover in
 * either of the first two arrives as an event, `_selectLayer` or `_hoverLayer` stores the layer,
 * and the views are then told of it. The model runs between `wasShown` and `willHide`, and after
 * its reports a stored layer that is no longer known is let go. A snapshot request from the 3D
 * view opens the profiler tab, which sends its pictures back to that same 3D view.
 */
import './layers-panel.css';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { TreePanel } from '../../shell/tree-panel.ts';
import { SplitView } from '../../ui/view/split-view.ts';
import { TabbedPane } from '../../ui/view/tabs/tabbed-pane.ts';
import { LayerDetailsView } from './layer-details-view.ts';
import { LayerTree } from './layer-tree.ts';
import { Layers3DView } from './layers-3d-view.ts';
import type { Layer } from './model/layer.ts';
import { LayerTreeModel } from './model/layer-tree-model.ts';
import { PaintProfilerView } from './paint-profiler-view.ts';

/**
 * The page's composited layers as a tree and in space. One layer is selected and one hovered, in all views alike,
 * and their nodes are highlighted on the page. The backend reports layers only while the panel is shown.
 */
export class LayersPanel extends TreePanel {
  static readonly DetailsViewTabs = { Details: 'details', Profiler: 'profiler' } as const;

  private readonly _model = new LayerTreeModel();
  private readonly _layerTree: LayerTree;
  private readonly _layers3DView: Layers3DView;
  private readonly _tabbedPane = new TabbedPane();
  private readonly _layerDetailsView: LayerDetailsView;
  private readonly _paintProfilerView: PaintProfilerView;
  private _currentlySelectedLayer: Layer | null = null;
  private _currentlyHoveredLayer: Layer | null = null;

  constructor() {
    super('layers');
    // Comes before the rest: the sidebar element, the tree and the split view are used below with
    // `!`, so they have to exist by then.
    this.createSidebarViewWithTree();
    this.sidebarElement!.classList.add('outline-disclosure');
    this.sidebarTreeElement!.classList.replace('sidebar-tree', 'layer-tree');
    // Before the views listen: they are to rebuild without the layers that have gone.
    this._model.addEventListener('LayerTreeChanged', this._onLayerTreeUpdated, this);

    this._layerTree = new LayerTree(this._model, this.sidebarTree!);
    this._layerTree.addEventListener('LayerSelected', ({ data }) => this._selectLayer(data));
    this._layerTree.addEventListener('LayerHovered', ({ data }) => this._hoverLayer(data));

    const rightSplitView = new SplitView(false, 'layerDetailsSplitView');
    rightSplitView.show(this.splitView!.mainElement);
    this._layers3DView = new Layers3DView(this._model);
    this._layers3DView.show(rightSplitView.firstElement());
    this._layers3DView.addEventListener('LayerSelected', ({ data }) => {
      this._selectLayer(data);
      // The picture has no keys; those of the tree go on from here.
      this.focus();
    });
    this._layers3DView.addEventListener('LayerHovered', ({ data }) => this._hoverLayer(data));
    this._layers3DView.addEventListener('LayerSnapshotRequested', ({ data }) => this._profileLayer(data));

    const { Details, Profiler } = LayersPanel.DetailsViewTabs;
    this._tabbedPane.element.classList.add('fill');
    this._tabbedPane.show(rightSplitView.secondElement());
    this._layerDetailsView = new LayerDetailsView(this._model);
    this._tabbedPane.appendTab(Details, UIString('Details'), this._layerDetailsView);
    // The profiler draws its replayed pictures through the 3D view, so that view has to be built
    // before this line.
    this._paintProfilerView = new PaintProfilerView(this._layers3DView);
    this._tabbedPane.appendTab(Profiler, UIString('Profiler'), this._paintProfilerView);
  }

  override wasShown(): void {
    this.sidebarTreeElement!.focus();
    this._model.enable();
  }

  override willHide(): void {
    // A panel that is left by a key does not hear the pointer leave.
    this._hoverLayer(null);
    this._model.disable();
  }

  private _onLayerTreeUpdated(): void {
    // Looked up by id, since the model keeps a layer's object while its id stays listed. With b
    // selected, a report of r and b leaves the selection alone, and one of r by itself clears it.
    // A report without a list clears nothing, because the model then still finds its former
    // layers.
    const hasGone = (layer: Layer | null) => layer && !this._model.layerById(layer.id());
    if (hasGone(this._currentlySelectedLayer)) this._selectLayer(null);
    if (hasGone(this._currentlyHoveredLayer)) this._hoverLayer(null);
  }

  private _selectLayer(layer: Layer | null): void {
    if (layer === this._currentlySelectedLayer) return;
    // Stored before the views are told: if one of them answers with an event for the same layer,
    // the check above ends it there instead of going round again.
    this._currentlySelectedLayer = layer;
    // A layer without a node of its own stands for the nearest ancestor that has one. Without a
    // layer, or without such an ancestor, the highlight is taken away.
    const nodeId = layer?.nodeIdForSelfOrAncestor();
    if (nodeId) Velsor.domAgent.highlightDOMNodeForTwoSeconds(nodeId);
    else Velsor.domAgent.hideDOMNodeHighlight();
    this._layerTree.selectLayer(layer);
    this._layers3DView.selectLayer(layer);
    this._layerDetailsView.setLayer(layer);
  }

  /**
   * Works like `_selectLayer`, except that the details view is not told, as it follows the
   * selection alone.
   */
  private _hoverLayer(layer: Layer | null): void {
    if (layer === this._currentlyHoveredLayer) return;
    this._currentlyHoveredLayer = layer;
    const nodeId = layer?.nodeIdForSelfOrAncestor();
    if (nodeId) Velsor.domAgent.highlightDOMNode(nodeId);
    else Velsor.domAgent.hideDOMNodeHighlight();
    this._layerTree.hoverLayer(layer);
    this._layers3DView.hoverLayer(layer);
  }

  private _profileLayer(layer: Layer): void {
    // The tab is opened first because `profile` fits its canvas to the chart's element at once.
    this._tabbedPane.selectTab(LayersPanel.DetailsViewTabs.Profiler);
    this._paintProfilerView.profile(layer);
  }
}
