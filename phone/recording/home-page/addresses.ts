export const home = 'https://shop.test/en/';
export const assets = 'https://cdn.shop.test/assets';
export const mainSheet = `${assets}/main.css`;
export const printSheet = `${assets}/print.css`;
export const appScript = `${assets}/app.8f3a.js`;
export const vendorScript = `${assets}/vendor.js`;
export const cartScript = `${assets}/cart.js`;
export const tagScript = 'https://metrics.example/tag.js?site=shop';

/** The home page shows what customers say in a frame of another origin. */
export const reviews = 'https://reviews.example/widget?shop=bags';
export const reviewsSheet = 'https://reviews.example/widget.css';
export const reviewsScript = 'https://reviews.example/widget.js';
