/*
 * Draws network requests as tiles in a 3D scene, with a bar for choosing the layout and a panel
 * for the details of a clicked tile. When a request finishes, the tile list gives it a place,
 * which is marked as stale. Stale places are drawn in slices while the view is showing, and the
 * scene then sends the new tiles to where the layout wants them. The place is the shared key: the
 * same number finds the tile, its element and its object in the scene. The scene is made at the
 * first showing, so code that may run earlier has to allow for its absence.
 */
import './three-dim-view.css';
import { createChild, createElementWithClass, enableStyleClass } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { VelsorEvent } from '../../foundation/velsor-object.ts';
import { runInSlices } from '../../host/slices.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { NetworkItemView } from '../../network-view/detail/network-item-view.ts';
import { restoreFocusFromElement } from '../../ui/input/focus.ts';
import { awaitedText, EmptyView, keepEmptyText, noTrafficText } from '../../ui/view/empty-view.ts';
import { View } from '../../ui/view/view.ts';
import { type LayoutName, layoutNames } from './layouts.ts';
import { createTileElement, tileId, writeTile } from './tile-element.ts';
import { TileList } from './tile-list.ts';
import { TileScene } from './tile-scene.ts';

/** So many new tiles are sent to their places together, and then the page gets its turn. */
const tilesAtOnce = 50;

/** The requests as tiles in space, and over them the details of the one that was clicked. */
export class ThreeDimView extends View {
  visibleView?: NetworkItemView;
  private _selectedLayout: LayoutName = 'Table';
  /**
   * Stands below `_selectedLayout` because initializers run in order and the bar reads that field;
   * otherwise no item would start as selected.
   */
  private readonly _layoutBar = this._createLayoutBarItems();
  private readonly _sceneContainer = createChild(this.element, 'div');
  private readonly _detailsContainer = createChild(this.element, 'div');
  private readonly _closeButton = createChild(this._detailsContainer, 'button');
  private readonly _emptyView = new EmptyView('');

  /**
   * Has to come before `_stalePlaces`, which is filled from its tiles.
   */
  private readonly _tileList = new TileList(Velsor.networkLog.requests);
  /** Places whose tiles are out of date: all before there is a scene, later those that change out of sight. */
  private readonly _stalePlaces = new Set(this._tileList.tiles.keys());
  /** By place. */
  private readonly _tileElements: HTMLElement[] = [];
  private _scene?: TileScene;
  /** Present while tiles are being drawn. */
  private _cancelDrawing?: () => void;

  constructor() {
    super();
    this.element.id = 'threeDim-container';
    this._sceneContainer.id = 'three-view-container';
    this._sceneContainer.addEventListener('click', event => this._clickOnTile(event));
    this._detailsContainer.id = 'network-item-details-container';
    this._closeButton.id = 'network-item-details-close-button';
    this._closeButton.title = UIString('Close');
    this._closeButton.addEventListener('click', () => this._hideNetworkItemView());
    if (!this._tileList.tiles.length) this._emptyView.show(this.element);
    keepEmptyText(() => (this._emptyView.text = awaitedText(noTrafficText)));
    Velsor.networkManager.addEventListener('RequestFinished', this._requestFinished, this);
  }

  get statusBarItems(): HTMLElement[] {
    return [this._layoutBar];
  }

  /**
   * Each item bears its layout name as a class too, by which `_updateLayoutByClick` finds it
   * again.
   */
  private _createLayoutBarItems(): HTMLElement {
    const bar = createElementWithClass('div', 'scope-bar status-bar-item');
    for (const name of layoutNames) {
      const item = createChild(bar, 'li', name);
      item.textContent = name;
      enableStyleClass(item, 'selected', name === this._selectedLayout);
      item.addEventListener('click', () => this._updateLayoutByClick(name));
    }
    createChild(bar, 'div', 'scope-bar-divider');
    return bar;
  }

  /**
   * Before the first showing the choice is just stored, and `_createScene` picks it up.
   */
  private _updateLayoutByClick(name: LayoutName): void {
    this._selectedLayout = name;
    for (const item of this._layoutBar.querySelectorAll('li'))
      enableStyleClass(item, 'selected', item.classList.contains(name));
    this._scene?.arrange(name);
  }

  override wasShown(): void {
    this._scene ??= this._createScene();
    this._updateTiles(this._scene);
    this._scene.start();
  }

  override willHide(): void {
    // Places not drawn yet stay in `_stalePlaces` for the next `wasShown`. The field must be
    // cleared, since `_updateTiles` takes its presence for a drawing under way and would do
    // nothing.
    this._cancelDrawing?.();
    this._cancelDrawing = undefined;
    this._scene?.stop();
  }

  override onResize(): void {
    this._scene?.resize();
  }

  private _createScene(): TileScene {
    const scene = new TileScene(this._sceneContainer);
    scene.arrange(this._selectedLayout);
    return scene;
  }

  private _requestFinished({ data: request }: VelsorEvent<NetworkRequest>): void {
    const place = this._tileList.requestFinished(request);
    // The request has finished so late that a newer one has taken its place.
    if (place === undefined) return;
    this._stalePlaces.add(place);
    this._emptyView.detach();
    if (this._scene && this.isShowing()) this._updateTiles(this._scene);
  }

  /** At once, but for what would hold up the page. */
  private _updateTiles(scene: TileScene): void {
    // The drawing under way reads the set again in each round and so finds the new places by
    // itself.
    if (this._cancelDrawing) return;
    // If the work ends before `runInSlices` returns, the callback runs ahead of the assignment
    // below. Without this flag the field would then be set for good and block later drawings.
    let isDone = false;
    const cancel = runInSlices(this._drawStaleTiles(scene), () => {
      isDone = true;
      this._cancelDrawing = undefined;
    });
    if (!isDone) this._cancelDrawing = cancel;
  }

  /** Also those that become stale meanwhile. */
  private *_drawStaleTiles(scene: TileScene): Generator<void> {
    while (this._stalePlaces.size) {
      // Takes a copy, as `_drawTile` deletes from the set. With 120 stale places the rounds take
      // 50, 50 and 20, the longest waiting first.
      const newPlaces = [...this._stalePlaces]
        .slice(0, tilesAtOnce)
        .filter(place => this._drawTile(scene, place));
      // In the sphere even an empty list would set all tiles in motion.
      if (newPlaces.length) scene.placeTiles(newPlaces);
      yield;
    }
  }

  /** Whether it is a new tile, which is not in its place yet. */
  private _drawTile(scene: TileScene, place: number): boolean {
    this._stalePlaces.delete(place);
    const tile = this._tileList.tiles[place];
    // The id is the running number. If it is unchanged, the place still belongs to the same
    // request, and rewriting the element leaves its position and flight alone. If request 2000 has
    // taken place 0 from request 0, the ids differ and a new tile is made.
    if (this._tileElements[place]?.id === tileId(tile)) {
      writeTile(this._tileElements[place], tile);
      return false;
    }
    this._tileElements[place] = createTileElement(tile);
    scene.setTile(place, this._tileElements[place]);
    return true;
  }

  private _clickOnTile({ target }: MouseEvent): void {
    // The click may hit a child of the tile, hence `contains`. A click beside the tiles gives -1
    // and leaves open details as they are.
    const place = this._tileElements.findIndex(element => element.contains(target as Node));
    if (place >= 0) this._showRequest(this._tileList.tiles[place].request);
  }

  private _showRequest(request: NetworkRequest): void {
    this.visibleView?.detach();
    this.visibleView = new NetworkItemView(request);
    // `replace` does nothing when the old class is absent, so the names below must match those on
    // the element.
    const { classList } = this.visibleView.element;
    // Stands over the scene instead of filling a pane.
    classList.replace('tabbed-pane', 'three-view-tabbed-pane');
    classList.replace('network-item-view', 'three-network-item-view');
    this._closeButton.className = 'visible';
    this.visibleView.show(this._detailsContainer);
  }

  private _hideNetworkItemView(): void {
    // Comes before the detaching, because an element that is taken out of the page loses the
    // focus.
    restoreFocusFromElement(this._detailsContainer);
    this.visibleView?.detach();
    this.visibleView = undefined;
    this._closeButton.className = '';
  }
}
