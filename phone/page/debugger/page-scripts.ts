import * as address from '../../recording/home-page/addresses.ts';
import { homeMarkup } from '../../recording/home-page/markup.ts';
import * as text from '../../recording/home-page/scripts.ts';
import { positionAt } from '../text-position.ts';
import type { ScriptDescription } from './script.ts';

/** What a load of the page parses, in that order. */
export const pageScripts: ScriptDescription[] = [
  {
    url: 'extension://price-watch/content.js',
    source: "for (const price of document.querySelectorAll('.price')) {\n  price.title = 'Watched';\n}\n",
    isContentScript: true,
  },
  {
    url: address.home,
    source: text.inlineSource,
    start: positionAt(homeMarkup, homeMarkup.indexOf(text.inlineSource)),
  },
  { url: address.appScript, source: text.appSource },
  { url: address.vendorScript, source: text.vendorSource },
  { url: address.cartScript, source: text.cartSource },
  { url: address.tagScript, source: text.tagSource },
  { url: '', source: "(function () {\n  metrics.push({ event: 'pageview' });\n})();\n" },
  { url: address.reviewsScript, source: text.reviewsSource },
];
