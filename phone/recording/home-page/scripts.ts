import { readFileSync } from 'node:fs';
import type { StackFrame } from '../../traffic/exchange-events.ts';
import { appScript } from './addresses.ts';

/** Written in `cart/` by `tsc --ignoreConfig src/cart.ts --target es2022 --sourceMap --outDir .` */
export const cartSource = cartFile('cart.js');
/** What only a debugger asks for, by its path from the script. */
export const cartMapFiles = new Map(['cart.js.map', 'src/cart.ts'].map(path => [path, cartFile(path)]));

export const inlineSource = `
      addEventListener('DOMContentLoaded', () => {
        const shop = openCart(document.getElementById('cart'), 'EUR', 0.25);
        document.getElementById('products').addEventListener('click', event => shop.onClick(event.target));
      });
    `;

export const appSource = minified(900);
export const vendorSource = minified(4000);
export const tagSource = 'window.metrics = [];\n';
export const reviewsSource = 'parent.postMessage({ height: document.body.scrollHeight }, "*");\n';

/** Where a statement of one of the minified functions stands, as a stack trace tells it: counted from 1. */
export function placeInApp(functionName: string): StackFrame {
  const columnNumber = appSource.indexOf('cart.total', appSource.indexOf(`function ${functionName}(`)) + 1;
  return { functionName, url: appScript, lineNumber: 1, columnNumber };
}

function cartFile(path: string): string {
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
