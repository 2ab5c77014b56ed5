/*
 * Supplies the script texts that the recorded pages load: the cart script with its source map and
 * source, read from disk, and the others written or generated here. The files are read while the
 * module loads, so a missing one fails the import. `placeInApp` searches the generated app script
 * for the positions used in stack traces.
 */
import { readFileSync } from 'node:fs';
import type { StackFrame } from '../../traffic/exchange-events.ts';
import { appScript } from './addresses.ts';

/** Written in `cart/` by `tsc --ignoreConfig src/cart.ts --target es2022 --sourceMap --outDir .` */
export const cartSource = cartFile('cart.js');
/** What only a debugger asks for, by its path from the script. */
export const cartMapFiles = new Map(['cart.js.map', 'src/cart.ts'].map(path => [path, cartFile(path)]));

/**
 * `cart.js` is loaded with `defer`, and deferred scripts run before `DOMContentLoaded`; without
 * the wait, `openCart` would not exist yet.
 */
export const inlineSource = `
      addEventListener('DOMContentLoaded', () => {
        const shop = openCart(document.getElementById('cart'), 'EUR', 0.25);
        document.getElementById('products').addEventListener('click', event => shop.onClick(event.target));
      });
    `;

/**
 * Holds `step0` to `step899`, so names given to `placeInApp` must lie in that range.
 */
export const appSource = minified(900);
export const vendorSource = minified(4000);
export const tagSource = 'window.metrics = [];\n';
export const reviewsSource = `parent.postMessage({ height: document.body.scrollHeight }, "*");

function drawRatings(pen, gold, heights, average) {
  const step = 300 / heights.length;
  pen.clearRect(0, 0, 320, 200);
  pen.fillStyle = gold;
  heights.forEach((height, at) => pen.fillRect(20 + at * step, 170 - height, (step * 2) / 3, height));
  pen.fillStyle = "#646c79";
  pen.font = "13px sans-serif";
  pen.textAlign = "center";
  heights.forEach((_, at) => pen.fillText(at + 1 + " ★", 20 + at * step + step / 3, 188));
  pen.setLineDash([4, 3]);
  pen.beginPath();
  pen.moveTo(10, 170 - average);
  pen.lineTo(310, 170 - average);
  pen.stroke();
}
`;

/** Where a statement of one of the minified functions stands, as a stack trace tells it: counted from 1. */
export function placeInApp(functionName: string): StackFrame {
  // The bracket keeps `step41` from matching `step412`. In `step0` the statement starts at index
  // 60, which gives column 61.
  const columnNumber = appSource.indexOf('cart.total', appSource.indexOf(`function ${functionName}(`)) + 1;
  return { functionName, url: appScript, lineNumber: 1, columnNumber };
}

function cartFile(path: string): string {
  // Resolved against this module, not the working directory.
  return readFileSync(new URL(`cart/${path}`, import.meta.url), 'utf8');
}

function minified(functions: number): string {
  const lines = Array.from(
    { length: functions },
    (_, index) =>
      `function step${index}(cart,item){if(!item)return cart;cart.total+=item.price*${index};return cart}`,
  );
  return `"use strict";${lines.join('')}\n`;
}
