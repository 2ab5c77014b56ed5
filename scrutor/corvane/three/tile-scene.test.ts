/*
 * Runs a tile scene on a faked clock and reads the results back from the transforms of its
 * elements. The scene and the list of tiles are renewed before each test, and `add` keeps the list
 * in step with the places in the scene. Expected times follow from the flights, which last between
 * 1000 and 2000 ms.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TileScene } from './tile-scene.ts';

let scene: TileScene;
let tiles: HTMLElement[];

beforeEach(() => {
  // Of these only a requested frame leaves a pending timer, which is what `isStill` counts.
  vi.useFakeTimers({ toFake: ['performance', 'requestAnimationFrame', 'cancelAnimationFrame'] });
  const container = document.createElement('div');
  // The scene measures its container when it is constructed, and skips the sizing if there is no
  // width or height.
  container.style.cssText = 'position: relative; width: 1000px; height: 1000px';
  document.body.replaceChildren(container);
  scene = new TileScene(container);
  tiles = [];
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Sets the tiles without sending them, so that a test can choose between `arrange` and
 * `placeTiles`.
 */
function add(count: number): number[] {
  const places = Array.from({ length: count }, (_, index) => tiles.length + index);
  for (const place of places) {
    tiles[place] = document.createElement('div');
    scene.setTile(place, tiles[place]);
  }
  return places;
}

/** Where the tiles were drawn last. */
const positions = () =>
  tiles.map(tile => {
    // The leading `translate` centres the element and is not part of its position, so it is cut
    // off.
    const { m41, m42, m43 } = new DOMMatrix(tile.style.transform.replace(/^translate\(.*?\)/, ''));
    return [m41, m42, m43];
  });

/** How many tiles stand on the surface of the sphere. */
const countOnSphere = () =>
  positions().filter(position => Math.abs(Math.hypot(...position) - 1000) < 1e-3).length;

/** No frame is asked for any more. */
const isStill = () => vi.getTimerCount() === 0;

test('new tiles fly alone, those on their way fly on, and nothing runs once all have arrived', () => {
  add(2);
  scene.arrange('Table');
  expect(isStill()).toBe(true);
  scene.start();
  vi.advanceTimersByTime(900);
  scene.placeTiles(add(1));
  // At 2050 ms the first two have had their longest flight of 2000 ms. The third set off at 900,
  // and drawing goes on for it until 2900, so all is still at 3050.
  vi.advanceTimersByTime(1150);
  expect(positions().slice(0, 2)).toEqual([
    [-1540, 1100, 0],
    [-1380, 1100, 0],
  ]);
  expect(isStill()).toBe(false);
  vi.advanceTimersByTime(1000);
  expect(positions()[2]).toEqual([-1220, 1100, 0]);
  expect(isStill()).toBe(true);
});

test('the sphere makes room for all tiles that came during a rearrangement by one more', () => {
  add(5);
  scene.start();
  scene.arrange('Sphere');
  vi.advanceTimersByTime(2100);
  expect(countOnSphere()).toBe(5);

  scene.placeTiles(add(1));
  vi.advanceTimersByTime(500);
  // These come 500 ms into a rearrangement that takes 2000, and wait for its end. One more then
  // serves all three until about 4000 ms: the scene still moves at 3000 and rests at 4100.
  for (let i = 0; i < 3; i++) scene.placeTiles(add(1));
  vi.advanceTimersByTime(2500);
  expect(isStill()).toBe(false);
  vi.advanceTimersByTime(1100);
  expect(countOnSphere()).toBe(9);
  expect(isStill()).toBe(true);

  // Choosing a layout ends a rearrangement before it can say so.
  scene.placeTiles(add(1));
  vi.advanceTimersByTime(500);
  scene.arrange('Grid');
  scene.arrange('Sphere');
  // If the sphere still counted as busy, this tile would stay where it appeared, and the count
  // would be 10.
  scene.placeTiles(add(1));
  vi.advanceTimersByTime(2100);
  expect(countOnSphere()).toBe(11);
});

test('a scene that is not on screen asks for no frames, and is up to date when it comes back', () => {
  add(1);
  scene.start();
  scene.arrange('Table');
  vi.advanceTimersByTime(500);
  scene.stop();
  expect(isStill()).toBe(true);
  vi.advanceTimersByTime(5000);
  scene.start();
  // Time for a single frame. The flight ended during the stop, so that frame shows the tile in its
  // place.
  vi.advanceTimersByTime(20);
  expect(positions()).toEqual([[-1540, 1100, 0]]);
});

test('who wants less motion finds every tile in its place at once', () => {
  vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: true } as MediaQueryList);
  scene.start();
  scene.placeTiles(add(2));
  vi.advanceTimersToNextFrame();
  expect(positions()).toEqual([
    [-1540, 1100, 0],
    [-1380, 1100, 0],
  ]);
  scene.arrange('Sphere');
  // No time passes between the two: without flights a rearrangement ends within the call, so the
  // second tile need not wait.
  for (let i = 0; i < 2; i++) scene.placeTiles(add(1));
  vi.advanceTimersToNextFrame();
  expect(countOnSphere()).toBe(4);
});
