import { appScript, cartScript } from '../../recording/home-page/addresses.ts';
import { type Commands, type Domain, refuse } from '../domain.ts';
import type { ShopPage } from '../shop-page.ts';
import { generateCPUProfile, type Routine } from './cpu-profile.ts';

/** A long recording is sampled more coarsely, so that its reply stays at some hundred KB. */
const maxSampleCount = 200_000;

/** Where the page's scripts have spent their time: made up at the stop, for as long as the recording has lasted. */
export class ProfilerDomain implements Domain {
  /** In ms. */
  #samplingInterval = 1;
  #startTime: number | undefined;
  #profileCount = 0;

  readonly commands: Commands = {
    'Profiler.setSamplingInterval': ({ interval }) => {
      if (!(interval > 0)) refuse('The interval has to be above 0');
      if (this.#startTime !== undefined) refuse('The interval cannot change during a recording');
      this.#samplingInterval = interval / 1000;
    },
    'Profiler.start': () => {
      this.#startTime ??= this.page.now();
    },
    'Profiler.stop': () => {
      const startTime = this.#startTime ?? refuse('No profile is being recorded');
      this.#startTime = undefined;
      const duration = (this.page.now() - startTime) * 1000;
      const samplingInterval = Math.max(this.#samplingInterval, duration / maxSampleCount);
      const size = { startTime, duration, samplingInterval };
      return { profile: generateCPUProfile(++this.#profileCount, this.#tasks(), size) };
    },
  };

  constructor(private readonly page: ShopPage) {}

  /** A visitor fills the cart and thinks again, and the list of products is drawn anew. */
  #tasks(): Routine[] {
    const cart = this.#routinesOf(cartScript);
    const priceOf = { ...cart('priceOf', [1, 5]), deoptReason: 'Optimized too many times' };
    const totalOf = cart(
      'totalOf',
      [1, 3],
      [priceOf, 1],
      [priceOf, 0.8],
      [cart('shippingCost', [0, 2]), 0.5],
    );
    const addToCart = cart('addToCart', [1, 4], [totalOf, 1], [cart('reserve', [1, 6]), 1]);

    const app = this.#routinesOf(appScript);
    const walk = app('step7', [1, 2], [app('step12', [1, 3]), 0.6]);
    walk.calls!.push([walk, 0.75]);
    const draw = app('step1', [1, 3], [app('step3', [2, 6], [walk, 1]), 1], [app('step40', [2, 9]), 0.7]);

    const idle: Routine = { functionName: '(idle)', work: [5, 30] };
    const program: Routine = { functionName: '(program)', work: [1, 6] };
    const removeFromCart = cart('removeFromCart', [1, 4], [totalOf, 1]);
    return [cart('onClick', [1, 4]), program, addToCart, draw, idle, removeFromCart, program, draw, idle];
  }

  /** In the middle of a reload the script is not there, and its functions have an address but no place. */
  #routinesOf(url: string) {
    const script = this.page.debugger.scriptAt(url);
    return (
      functionName: string,
      work: Routine['work'],
      ...calls: NonNullable<Routine['calls']>
    ): Routine => {
      const place = script?.locationOf(`function ${functionName}(`);
      return {
        functionName,
        url,
        scriptId: place?.scriptId,
        lineNumber: place && place.lineNumber + 1,
        columnNumber: place && place.columnNumber + 1,
        work,
        calls,
      };
    };
  }
}
