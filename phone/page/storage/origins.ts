/*
 * Derives, from the recorded addresses, the origins that storage is kept under.
 */
import { home, reviews } from '../../recording/home-page/addresses.ts';

export const shopOrigin = new URL(home).origin;
export const reviewsOrigin = new URL(reviews).origin;
