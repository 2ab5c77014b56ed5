export const appSource = minified(900);
export const vendorSource = minified(4000);
export const tagSource = 'window.metrics = [];\n';
export const reviewsSource = 'parent.postMessage({ height: document.body.scrollHeight }, "*");\n';

function minified(functions: number): string {
  const lines = Array.from(
    { length: functions },
    (_, index) =>
      `function step${index}(cart,item){if(!item)return cart;cart.total+=item.price*${index};return cart}`,
  );
  return `"use strict";${lines.join('')}\n`;
}
