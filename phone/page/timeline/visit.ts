/*
 * Turns a frame number into the browser work of that frame. A round is a fixed script of 180
 * frames, and the position in it decides which tasks and drawing steps come out. Nothing is kept
 * between calls, so whatever spans several frames, such as a timer, a request or a chain of
 * animation frames, is tied together by ids worked out from the number alone. The caller therefore
 * has to count up by one, without gaps.
 */
import { products } from '../../recording/catalogue.ts';
import { placeInApp } from '../../recording/home-page/scripts.ts';
import {
  type Area,
  call,
  decode,
  dispatch,
  inCart,
  inHome,
  layout,
  paint,
  restyle,
  type Work,
} from './work.ts';

/** The elements that take part. */
export type Areas = Record<'body' | 'products' | 'card' | 'picture' | 'badge', Area>;

/** What is done for one frame: tasks of their own, then the one that draws it. */
export interface FrameWork {
  tasks: Work[][];
  drawing: Work[];
}

/** Frames of one round. */
const visitLength = 180;

const { id: productId, slug } = products[0];
const pictureURL = `https://img.shop.test/p/${productId}/${slug}.png`;

const listener = inHome('shop.onClick');
const addToCart = inCart('addToCart', 'function addToCart');
const [hover, animate, scroll, loadPicture, sort] = ['step12', 'step48', 'step96', 'step412', 'step730'].map(
  placeInApp,
);

/**
 * A visitor puts a bag into the cart, watches the badge bounce and scrolls on, again and again. `frame` counts
 * on through the rounds, and gives timers, callbacks and requests their ids.
 */
export function visit(frame: number, areas: Areas): FrameWork {
  // Frame 365 gives position 5 in round 3, as 365 % 180 = 5 and (365 - 5) / 180 + 1 = 3.
  const at = frame % visitLength;
  const round = (frame - at) / visitLength + 1;
  const work: FrameWork = { tasks: [], drawing: [] };
  const during = (first: number, last: number) => at >= first && at <= last;

  if (during(0, 1) || during(8, 30) || during(160, 175)) {
    work.tasks.push(...Array.from({ length: 3 }, () => [dispatch('mousemove', call(hover, 0.4))]));
    work.drawing.push(paint(areas.card, 1.5));
  }
  if (at === 2) work.tasks.push([click(round)]);
  if (at === 3) {
    // Fires the timer that the click installed one frame earlier; both take the round as its id.
    work.tasks.push([addToCartLater(round, areas)]);
    work.drawing.push(paint(areas.body, 5));
  }
  if (at === 6) work.tasks.push(...answer(round));
  if (at === 7) work.drawing.push(paint(areas.card, 3, [decode(pictureURL, areas.picture, 6)]));

  // Requests the next frame by its number, so the first bounce, at 40, fires the callback asked
  // for here.
  if (at === 39) work.tasks.push([dispatch('transitionend', call(animate, 0.5, [requestFrame(frame + 1)]))]);
  // The bounce at 85 requests no further frame, which ends the chain.
  if (during(40, 85)) work.drawing.push(...bounce(frame, at < 85, areas));

  if (during(100, 150)) {
    work.tasks.push([
      dispatch('scroll', call(scroll, 1.5, [], { nodes: 6, jsEventListeners: at % 5 ? 0 : 1 })),
    ]);
    // At 118 the paint alone takes 42 ms, more than two pictures of 16.7 ms. The player then skips
    // pictures, but the position still moves on by one.
    work.drawing.push({ type: 'ScrollLayer', takes: 0.6 }, paint(areas.body, at === 118 ? 42 : 3));
  }
  if (at === 135) {
    work.tasks.push([
      dispatch('change', call(sort, 34, [restyleLater([sort])], { documents: 1, nodes: 240 })),
    ]);
    // Frame 135 scrolls as well, so its drawing is already filled; styles and layout go to the
    // front because they have to precede the paint. With 1300 of 2560 objects dirty, the layout no
    // longer counts as partial.
    work.drawing.unshift(restyle(900), layout(areas.body, 1300));
  }
  if (at === 92 || at === 155) work.tasks.push([{ type: 'GCEvent', takes: 7 }]);

  if (work.drawing.length) work.drawing.push({ type: 'CompositeLayers', takes: 0.8 });
  return work;
}

function click(timerId: number): Work {
  const install: Work = {
    type: 'TimerInstall',
    data: { timerId, timeout: 0, singleShot: true },
    stack: [inCart('onClick', 'setTimeout'), listener],
  };
  return dispatch(
    'click',
    call(listener, 1.2, [restyleLater([inCart('onClick', 'button.classList'), listener]), install]),
  );
}

/** The slow part: it reads a size right after it has written a text. */
function addToCartLater(round: number, areas: Areas): Work {
  const sum = [inCart('addToCart', 'totalOf(cart.lines)')];
  const write = [inCart('addToCart', 'badge.textContent')];
  const reserve = [inCart('reserve', 'line.product.inStock = left'), inCart('addToCart', 'reserve(line)')];
  const steps: Work[] = [
    { type: 'Time', data: { message: 'cart' }, stack: sum },
    restyle(420, write),
    layout(areas.products, 1100, write),
    { type: 'TimeEnd', data: { message: 'cart' }, stack: write },
    { type: 'TimeStamp', data: { message: 'In the cart' }, stack: reserve },
    {
      type: 'ResourceSendRequest',
      data: { requestId: requestIdOf(round), url: pictureURL, requestMethod: 'GET' },
      stack: [loadPicture, ...reserve],
    },
  ];
  // Its own 18 ms, about 3.1 for the styles and 18.8 for the layout add up to some 40 ms, longer
  // than two pictures of the screen.
  const children = [call(addToCart, 18, steps, { nodes: 30, jsEventListeners: 2 })];
  return { type: 'TimerFire', data: { timerId: round }, takes: 0.1, children };
}

function answer(round: number): Work[][] {
  const requestId = requestIdOf(round);
  return [
    [
      {
        type: 'ResourceReceiveResponse',
        data: { requestId, statusCode: 200, mimeType: 'image/png' },
        takes: 0.4,
      },
    ],
    [{ type: 'ResourceReceivedData', data: { requestId, encodedDataLength: 1460 }, takes: 1.6 }],
    [{ type: 'ResourceFinish', data: { requestId } }, dispatch('load', call(loadPicture, 0.8))],
  ];
}

/**
 * The request of frame 3 and its answers in frame 6 belong together through this id, so it must
 * depend on the round alone.
 */
function requestIdOf(round: number): string {
  return `visit.${round}`;
}

function bounce(id: number, goesOn: boolean, { badge }: Areas): Work[] {
  const steps = [restyleLater([animate]), ...(goesOn ? [requestFrame(id + 1)] : [])];
  return [
    { type: 'FireAnimationFrame', data: { id }, takes: 0.1, children: [call(animate, 3, steps)] },
    restyle(4),
    layout(badge, 60),
    paint(badge, 2),
  ];
}

function requestFrame(id: number): Work {
  return { type: 'RequestAnimationFrame', data: { id }, stack: [animate] };
}

function restyleLater(stack: Work['stack']): Work {
  return { type: 'ScheduleStyleRecalculation', stack };
}
