import '../../scrutor/ui/theme.css';
import '../../scrutor/ui/base.css';
import '../../scrutor/corvane/three/three-dim-view.css';
import { TileScene } from '../../scrutor/corvane/three/tile-scene.ts';
import { median } from '../timing.ts';

/** Milliseconds spent in each frame that was asked for since the last look. */
let frames: number[] = [];
const request = window.requestAnimationFrame;
window.requestAnimationFrame = callback =>
  request.call(window, time => {
    const start = performance.now();
    callback(time);
    frames.push(performance.now() - start);
  });

/** Sends tiles to the sphere, where all are in view, and counts the frames before and after their arrival. */
export async function fly(count: number) {
  const container = document.createElement('div');
  container.id = 'three-view-container';
  document.body.replaceChildren(container);
  const scene = new TileScene(container);
  for (let place = 0; place < count; place++) {
    const tile = document.createElement('div');
    tile.className = 'request';
    scene.setTile(place, tile);
  }
  scene.start();
  frames = [];
  scene.arrange('Sphere');
  // Twice the time of the longest flight: without a graphics card a single frame may take half a second.
  await pause(4000);
  const flight = median(frames);
  frames = [];
  await pause(1000);
  scene.stop();
  return { median: flight, afterwards: frames.length };
}

const pause = (milliseconds: number) => new Promise(resolve => setTimeout(resolve, milliseconds));
