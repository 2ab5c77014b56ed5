import { products } from '../catalogue.ts';
import {
  appScript,
  cartScript,
  mainSheet,
  reviews,
  reviewsScript,
  reviewsSheet,
  vendorScript,
} from './addresses.ts';
import { inlineSource } from './scripts.ts';

const cards = products.map(
  ({ id, name, slug, price }) =>
    `    <a class="card" href="/en/p/${id}"><img src="https://img.shop.test/p/${id}/${slug}.png" alt=""><b>${name}</b> ${price.amount} €</a>`,
);

export const homeMarkup = `<!doctype html>
<html lang="en">
  <head><title>Bags that last</title>
    <link rel="stylesheet" href="${mainSheet}">
    <script src="${appScript}" defer></script>
    <script src="${vendorScript}" defer></script>
    <script src="${cartScript}" defer></script>
  </head>
  <body>
    <h1>Bags that last</h1>
${cards.join('\n')}
    <iframe name="reviews" src="${reviews}"></iframe>
    <script>${inlineSource}</script>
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
