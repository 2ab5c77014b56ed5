import { reviewsScript } from '../../recording/home-page/addresses.ts';
import { reviewsSource } from '../../recording/home-page/scripts.ts';
import { Random } from '../../recording/random.ts';
import { PageObject } from '../runtime/values.ts';
import { type Position, positionAt } from '../text-position.ts';

/** Something whose state can be asked for at any call of a log. */
export class Resource extends PageObject {
  constructor(
    className: string,
    readonly id: string,
    members?: Record<string, unknown>,
  ) {
    super(className, members);
  }

  override get description(): string {
    return `${this.className}@${this.id}`;
  }
}

/** A call of one of the context's functions, or a write to one of its properties. */
export interface ChartCall {
  name: string;
  /** The arguments, or the one value that is written. */
  values: unknown[];
  isWrite: boolean;
  endsFrame: boolean;
  url: string;
  position: Position;
}

export const chartSize = { width: 320, height: 200 };
export const goldStops = { top: '#f2c14e', bottom: '#de8433' };

export const context = new Resource('CanvasRenderingContext2D', '1');
export const gold = new Resource('CanvasGradient', '2', { colorStops: goldStops });

/** The foot of the bars, in px from the top. */
const ground = 170;

/** The calls of `drawRatings` in the reviews' script, frame after frame: ten, and two more for each bar. */
export function chartCalls(seed: number, frames: number, bars = 5): ChartCall[] {
  const random = new Random(seed);
  const heights = () => Array.from({ length: bars }, (_, at) => random.between(8, 30 + (120 * at) / bars));
  return Array.from({ length: frames }, () => drawRatings(heights())).flat();
}

function drawRatings(heights: number[]): ChartCall[] {
  const step = 300 / heights.length;
  const average = Math.round(heights.reduce((sum, height) => sum + height) / heights.length);
  return [
    call('clearRect', 0, 0, chartSize.width, chartSize.height),
    write('fillStyle', gold, 'gold'),
    ...heights.map((height, at) => call('fillRect', 20 + at * step, ground - height, (step * 2) / 3, height)),
    write('fillStyle', '#646c79'),
    write('font', '13px sans-serif'),
    write('textAlign', 'center'),
    ...heights.map((_, at) => call('fillText', `${at + 1} ★`, 20 + at * step + step / 3, 188)),
    call('setLineDash', [4, 3]),
    call('beginPath'),
    call('moveTo', 10, ground - average),
    call('lineTo', 310, ground - average),
    { ...call('stroke'), endsFrame: true },
  ];
}

function call(name: string, ...values: unknown[]): ChartCall {
  return { name, values, isWrite: false, ...placeOf(`pen.${name}(`) };
}

function write(name: string, value: unknown, asWritten = JSON.stringify(value)): ChartCall {
  return { name, values: [value], isWrite: true, ...placeOf(`pen.${name} = ${asWritten}`) };
}

function placeOf(statement: string): Pick<ChartCall, 'endsFrame' | 'url' | 'position'> {
  const position = positionAt(reviewsSource, reviewsSource.indexOf(statement));
  return { endsFrame: false, url: reviewsScript, position };
}
