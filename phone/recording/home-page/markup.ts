/*
 * Builds the HTML of the home page and of the reviews frame from the product list, the shared
 * addresses and the inline script. Both are finished strings once the module has loaded.
 * `lineInHome` searches the finished home page, so the places that `frames.ts` reports move along
 * when the markup is edited, as long as the texts it looks for stay.
 */
import { products } from '../catalogue.ts';
import {
  appScript,
  cartScript,
  mainSheet,
  printSheet,
  reviews,
  reviewsScript,
  reviewsSheet,
  vendorScript,
} from './addresses.ts';
import { inlineSource } from './scripts.ts';

const cards = products.map(({ id, name, slug, price }, index) => {
  // These fields are what the cart script parses on a click. The JSON sits in a single-quoted
  // attribute, so a name must not hold an apostrophe. Stock grows with the index: a click asks for
  // 2, which the first card, with 1, cannot give and the second just can.
  const data = JSON.stringify({ id, name, price: price.amount, inStock: 1 + index });
  // Cards 0, 5, 10 and so on are on sale.
  return `        <li class="card${index % 5 ? '' : ' sale'}">
          <a href="/en/p/${id}"><img src="https://img.shop.test/p/${id}/${slug}.png" alt=""><b>${name}</b></a>
          <span class="price">${price.amount.toFixed(2)}&nbsp;€</span>
          <button class="add" data-product='${data}'>Add to cart</button>
        </li>`;
});

/** More than a tree of markup shows at once. */
const stockists = Array.from({ length: 1200 }, (_, index) => `<li>Stockist ${index + 1}</li>`);

/**
 * The stockists are joined without line breaks and so make one very long line, while each card
 * takes five lines.
 */
export const homeMarkup = `<!doctype html>
<html lang="en">
  <head>
    <title>Bags that last</title>
    <link rel="stylesheet" href="${mainSheet}">
    <script src="${appScript}" defer></script>
    <link rel="stylesheet" href="${printSheet}" media="print">
    <style>
      header { position: sticky; top: 0 }
      .sale .price { color: #a84234; font-weight: bold }
    </style>
    <script src="${vendorScript}" defer></script>
    <script src="${cartScript}" defer></script>
  </head>
  <body>
    <header>
      <img class="logo" src="https://img.shop.test/c/logo.svg" alt="">
      <h1>Bags that last</h1>
      <nav><a href="/impressum">About us</a> <span id="cart">Your cart is empty</span></nav>
    </header>
    <main>
      <!-- The season's bags, the newest first. -->
      <ul id="products">
${cards.join('\n')}
      </ul>
      <section id="story" style="padding: 16px; color: #3e7080">
        <article>We have been cutting leather since 1974, <em>one hide at a time</em>.</article>
        <div class="column"></div>
        <div class="column"></div>
      </section>
      <iframe name="reviews" src="${reviews}"></iframe>
    </main>
    <script>${inlineSource}</script>
    <footer>
      <h2>Where to find us</h2>
      <ol id="stockists">${stockists.join('')}</ol>
      <style>#stockists { color: dimgray }</style>
    </footer>
  </body>
</html>
`;

export const reviewsMarkup = `<!doctype html>
<title>Reviews</title>
<link rel="stylesheet" href="${reviewsSheet}">
<script src="${reviewsScript}" defer></script>
<p class="stars">★★★★★ “Ten years, and it only got better.”</p>
`;

/** The line of the home page that holds this text, counted from 1. */
export function lineInHome(text: string): number {
  return homeMarkup.slice(0, homeMarkup.indexOf(text)).split('\n').length;
}
