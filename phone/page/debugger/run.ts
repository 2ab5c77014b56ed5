import { products } from '../../recording/catalogue.ts';
import { PageError, PageObject } from '../runtime/values.ts';

export type Variables = Record<string, unknown>;

/** A function of `cart.js` at one of its statements. */
export interface Activation {
  functionName: string;
  /** The statement's first words, which find it in the script, also after an edit. */
  at: string;
  locals: Variables;
}

/** A place where the run can pause. */
export interface Stop {
  /** The innermost first. */
  stack: Activation[];
  /** The values of `openCart`, which all other functions see. */
  closure: Variables;
  /** The run pauses here only for whoever wants exceptions. */
  thrown?: PageError;
}

/** One stop, as what has changed since the stop before. A row that names a function enters it. */
interface Row {
  enters?: string;
  /** So many functions have returned. */
  leaves?: number;
  at: string;
  locals?: Variables;
  closure?: Variables;
  thrown?: PageError;
}

const product = { id: products[0].id, name: products[0].name, price: 80, inStock: 1 };
const line = { product, quantity: 2 };
const emptyCart = { lines: [], total: 0, coupon: 'WELCOME10' };
const cart = { ...emptyCart, lines: [line] };

const opened: Variables = {
  badge: new PageObject('HTMLSpanElement', { id: 'cart', textContent: 'Your cart is empty' }),
  currency: 'EUR',
  vatRate: 0.25,
  cart: emptyCart,
  discounts: { WELCOME10: 0.1, SPRING: 0.15 },
  freeShippingFrom: 150,
};

const rows: Row[] = [
  {
    enters: 'addToCart',
    at: 'const line =',
    locals: { product, quantity: 2, line: undefined, count: undefined },
  },
  { at: 'cart.lines.push(', locals: { line } },
  { at: 'const count =', closure: { cart } },
  { at: 'cart.total = totalOf(', locals: { count: 1 } },
  { enters: 'totalOf', at: 'let sum =', locals: { lines: cart.lines, sum: undefined, discount: undefined } },
  { at: 'sum += priceOf(', locals: { sum: 0, line } },
  { enters: 'priceOf', at: 'const net =', locals: { line, net: undefined } },
  { at: 'return net *', locals: { net: 160 } },
  { leaves: 1, at: 'const discount =', locals: { sum: 200 } },
  { at: 'return Math.round(', locals: { discount: 0.1 } },
  { leaves: 1, at: 'badge.textContent =', closure: { cart: { ...cart, total: 180 } } },
  {
    at: 'reserve(line);',
    closure: {
      badge: new PageObject('HTMLSpanElement', { id: 'cart', textContent: '1 in the cart: 180 EUR' }),
    },
  },
  { enters: 'reserve', at: 'const left =', locals: { line, left: undefined } },
  { at: 'throw new', locals: { left: -1 } },
  { at: 'throw new', thrown: new PageError('RangeError', `Only 1 left of ${product.name}`) },
];

/** The one thing that the page ever does: somebody puts two bags into the cart, of which one is left. */
export const run: readonly Stop[] = stopsOf(rows);

/** The call that has set the timer for the run. */
export const scheduler: Stop = {
  stack: [
    {
      functionName: 'onClick',
      at: 'setTimeout(',
      locals: { button: new PageObject('HTMLButtonElement', { className: 'add added' }), product },
    },
  ],
  closure: opened,
};

/** The functions that `openCart` holds. */
export const closureFunctions = ['addToCart', 'totalOf', 'priceOf', 'reserve'];

function stopsOf(changes: Row[]): Stop[] {
  let stack: Activation[] = [];
  let closure = opened;
  return changes.map(({ enters, leaves = 0, at, locals, thrown, ...row }) => {
    const [top, ...callers] = enters
      ? [{ functionName: enters, at, locals: {} }, ...stack]
      : stack.slice(leaves);
    stack = [{ ...top, at, locals: { ...top.locals, ...locals } }, ...callers];
    closure = { ...closure, ...row.closure };
    return { stack, closure, thrown };
  });
}
