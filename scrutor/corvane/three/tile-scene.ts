import { Easing, Group, Tween } from '@tweenjs/tween.js';
import { Object3D, PerspectiveCamera, Scene, Vector3 } from 'three';
import { TrackballControls } from 'three/addons/controls/TrackballControls.js';
import { CSS3DObject, CSS3DRenderer } from 'three/addons/renderers/CSS3DRenderer.js';
import { wantsLessMotion } from '../../ui/view/style-animation.ts';
import { type LayoutName, placeOf } from './layouts.ts';

/** Milliseconds that a tile flies at least. Some take up to twice as long. */
const flightTime = 1000;

/** Tiles come from anywhere in a cube around the origin with edges of twice this length. */
const startDistance = 2000;

/** A larger sphere keeps the tiles apart. */
const sphereRadius = (count: number) => (count > 400 ? 2000 : 1000);

/** A tile that is no farther from its place has arrived. */
const roundingError = 1e-6;

/** From the middle of a tile to the end of its glow, whichever way it is turned. */
const tileRadius = 135;

/** Pixels that the pointer may move during a click. */
const clickTolerance = 5;

/**
 * Tiles in space, which fly to their places in one of the layouts and can be turned by dragging. Frames are
 * drawn only while something moves and the scene is on screen.
 */
export class TileScene {
  private readonly _camera = new PerspectiveCamera(75, 1, 1, 5000);
  private readonly _scene = new Scene();
  private readonly _renderer = new CSS3DRenderer();
  private readonly _control: TrackballControls;
  private readonly _tweens = new Group();
  /** By place. */
  private readonly _tileObjects: CSS3DObject[] = [];
  private _selectedLayout: LayoutName = 'Table';
  /** Follows the number of tiles from the first arrival on. */
  private _sphereRadius = sphereRadius(0);
  /** Only one rearrangement of the sphere for new tiles runs at a time. */
  private _canUpdateSphere = true;
  /** New tiles came while it ran: the next one places them. */
  private _haveUnplacedItems = false;

  private _isRunning = false;
  private _frameRequest = 0;
  /** Something has changed since the last frame was drawn. */
  private _isStale = false;

  constructor(private readonly _container: HTMLElement) {
    this._camera.position.z = 1800;
    const { domElement } = this._renderer;
    domElement.classList.add('fill');
    _container.append(domElement);
    this._control = new TrackballControls(this._camera, domElement);
    this._control.rotateSpeed = 0.5;
    // Else the scene turns on for a while after a drag.
    this._control.staticMoving = wantsLessMotion();
    // It listens to the whole window, where people type these letters.
    this._control.keys = ['', '', ''];
    this._control.addEventListener('change', () => this._redraw());
    this._control.addEventListener('start', () => this._requestFrame());
    domElement.addEventListener('pointermove', ({ buttons }) => {
      if (buttons) this._requestFrame();
    });
    captureOnlyDrags(domElement);
    this.resize();
  }

  /** On screen from now on. */
  start(): void {
    this._isRunning = true;
    this._requestFrame();
  }

  /** Movements go on without being seen: the next `start` shows how far they have got. */
  stop(): void {
    this._isRunning = false;
    cancelAnimationFrame(this._frameRequest);
    this._frameRequest = 0;
  }

  resize(): void {
    const { clientWidth, clientHeight } = this._container;
    if (!clientWidth || !clientHeight) return;
    // The middle of an odd size lies within a pixel. Safari rounds that, and tiles would stand beside their places.
    const width = clientWidth + (clientWidth % 2);
    const height = clientHeight + (clientHeight % 2);
    this._camera.aspect = width / height;
    this._camera.updateProjectionMatrix();
    this._renderer.setSize(width, height);
    this._control.handleResize();
    this._redraw();
  }

  /** The tile appears somewhere, in place of the one that stood there, and waits to be sent to its place. */
  setTile(place: number, element: HTMLElement): void {
    const object = new CSS3DObject(element);
    const coordinate = () => (Math.random() * 2 - 1) * startDistance;
    object.position.set(coordinate(), coordinate(), coordinate());
    this._tileObjects[place]?.removeFromParent();
    this._tileObjects[place] = object;
    this._scene.add(object);
  }

  /** Sends every tile from where it is to its place in the layout. */
  arrange(layout: LayoutName): void {
    this._selectedLayout = layout;
    this._tweens.removeAll();
    this._canUpdateSphere = true;
    this._haveUnplacedItems = false;
    this._transformAll();
  }

  /** Sends new tiles to their places. In the sphere all others make room for them. */
  placeTiles(places: readonly number[]): void {
    this._sphereRadius = sphereRadius(this._tileObjects.length);
    if (this._selectedLayout !== 'Sphere') this._transform(places);
    else if (this._canUpdateSphere) this._updateSphere();
    else this._haveUnplacedItems = true;
  }

  private _updateSphere(): void {
    this._canUpdateSphere = false;
    this._haveUnplacedItems = false;
    this._transformAll(() => {
      if (this._haveUnplacedItems) this._updateSphere();
      else this._canUpdateSphere = true;
    });
  }

  private _transformAll(onEnd?: () => void): void {
    this._transform(this._tileObjects.keys(), onEnd);
  }

  private _transform(places: Iterable<number>, onEnd?: () => void): void {
    if (wantsLessMotion()) {
      for (const place of places) this._putInPlace(place);
      this._redraw();
      onEnd?.();
      return;
    }
    for (const place of places) this._sendToPlace(place);
    // Outlasts all flights, so that their ends are drawn too.
    this._tween({}, {}, 2 * flightTime, onEnd).onUpdate(() => this._redraw());
    this._requestFrame();
  }

  private _putInPlace(place: number): void {
    const { position, rotation } = this._targetOf(place);
    this._tileObjects[place].position.copy(position);
    this._tileObjects[place].rotation.copy(rotation);
  }

  private _sendToPlace(place: number): void {
    const { position, rotation } = this._tileObjects[place];
    const target = this._targetOf(place);
    const duration = () => flightTime * (1 + Math.random());
    for (const [from, { x, y, z }] of [
      [position, target.position],
      [rotation, target.rotation],
    ]) {
      const way = Math.abs(x - from.x) + Math.abs(y - from.y) + Math.abs(z - from.z);
      if (way > roundingError) this._tween(from, { x, y, z }, duration());
    }
  }

  private _targetOf(place: number): Object3D {
    const { x, y, z, facing } = placeOf(
      this._selectedLayout,
      place,
      this._tileObjects.length,
      this._sphereRadius,
    );
    const target = new Object3D();
    target.position.set(x, y, z);
    if (facing) target.lookAt(facing.x, facing.y, facing.z);
    return target;
  }

  private _tween(object: object, target: object, duration: number, onEnd?: () => void): Tween {
    const tween = new Tween(object, this._tweens).to(target, duration).easing(Easing.Exponential.InOut);
    tween.onComplete(() => {
      tween.remove();
      onEnd?.();
    });
    return tween.start();
  }

  private _redraw(): void {
    this._isStale = true;
    this._requestFrame();
  }

  private _requestFrame(): void {
    if (this._isRunning) this._frameRequest ||= requestAnimationFrame(() => this._animate());
  }

  /** A frame in which nothing has moved is the last one. */
  private _animate(): void {
    this._frameRequest = 0;
    this._tweens.update();
    this._control.update();
    if (!this._isStale) return;
    this._isStale = false;
    this._camera.updateMatrixWorld();
    this._leaveOutUnseen();
    this._renderer.render(this._scene, this._camera);
    this._requestFrame();
  }

  /** Every tile in the page costs time in every frame, also one beside or behind the viewer. */
  private _leaveOutUnseen(): void {
    const { matrixWorldInverse, projectionMatrix } = this._camera;
    // How much wider and higher the view becomes with every step away from the viewer, to each side.
    const widening = 1 / projectionMatrix.elements[0];
    const heightening = 1 / projectionMatrix.elements[5];
    const point = new Vector3();
    for (const object of this._tileObjects) {
      const { x, y, z } = point.copy(object.position).applyMatrix4(matrixWorldInverse);
      const isWithin = (offset: number, growth: number) =>
        Math.abs(offset) + z * growth < tileRadius * Math.hypot(1, growth);
      object.visible = z < tileRadius && isWithin(x, widening) && isWithin(y, heightening);
    }
  }
}

/**
 * The control captures the pointer as soon as it is pressed, and the click would then miss what lies under it.
 * So it is given back, until the press turns out to be a drag: that one clicks on nothing.
 */
function captureOnlyDrags(element: HTMLElement): void {
  let start: PointerEvent | undefined;
  element.addEventListener('pointerdown', event => {
    element.releasePointerCapture(event.pointerId);
    start = event;
  });
  element.addEventListener('pointermove', event => {
    if (event.pointerId !== start?.pointerId || !event.buttons) return;
    if (Math.hypot(event.clientX - start.clientX, event.clientY - start.clientY) <= clickTolerance) return;
    element.setPointerCapture(event.pointerId);
    start = undefined;
  });
}
