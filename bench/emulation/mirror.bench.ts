/*
 * Streams prepared screen frames into the built window and measures how many are drawn, how busy
 * the thread is, what stays in memory and how late a burst is shown. The pace and the messages
 * come from this process, while keepTally wraps functions of the page so that it notes arrivals,
 * drawings and closings there. The order matters: the bare canvas runs before the wrapping, the
 * tally begins before the mirror is toggled, and the hidden mirror is measured last. Both sides
 * use the time since 1970, which lets their moments be subtracted.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { boxes } from '../../phone/page/screen/boxes.ts';
import { Picture } from '../../phone/page/screen/picture.ts';
import type { BareBrowser } from '../bare-browser.ts';
import { taskTime } from '../page-meters.ts';
import { type Row, timeRow } from '../scene.ts';
import { type Sender, withPage } from '../traffic/bare-window.ts';

/** What the page notes of the pictures that it decodes and draws. */
interface Tally {
  /**
   * Different pictures, however often each is drawn.
   */
  drawn: number;
  /** Decoded and not closed. */
  open: number;
  /**
   * In pixels of the picture itself; it tells timeBurst whether the last frame has been drawn.
   */
  lastHeight: number;
  /** When the last frame has come from the socket, and when the last was drawn, in milliseconds since 1970. */
  arrivalTime: number;
  lastTime: number;
}

/**
 * Exists only in the page, where keepTally creates it. The functions given to evaluate are sent as
 * source text and find it there as a global.
 */
declare const tally: Tally;

const framesPerSecond = 30;
const seconds = 60;
const bareSeconds = 15;
const viewport = { x: 0, y: 0, width: 360, height: 640 };
const frameHeight = 1024;

/** The shop's screen while it is scrolled, in the built window. */
export default function mirror(): Promise<Row[]> {
  // One second of scrolling, which the streams repeat: the frames begin at 0, 14, 28 and so on up
  // to 406.
  const frames = Array.from({ length: framesPerSecond }, (_, index) => frameAt(14 * index, frameHeight));
  return withPage('scrutor.html?page=3', async (browser, send, phone) => {
    phone.reply('Page.startScreencast', { result: {} });
    await browser.send('Performance.enable');
    const bare = await busyShare(browser, () =>
      browser.evaluate(drawOnBareCanvas, { frames, count: bareSeconds * framesPerSecond }),
    );
    await browser.evaluate(keepTally);
    await toggleMirror(browser);
    await phone.command('Page.stopScreencast');

    // Made in advance, so that encoding does not disturb the pace of the stream.
    const messages = frames.map(messageOf);
    // Two seconds of warming up, so that what is set up once counts neither as growth nor as busy
    // time.
    await stream(send, messages, 2);
    const before = { drawn: (await browser.evaluate(() => tally)).drawn, heap: await heapSize(browser) };
    const busy = await busyShare(browser, () => stream(send, messages, seconds));
    const { drawn, open } = await browser.evaluate(() => tally);
    // A minute has 1800 frames, so at least 1620 have to be drawn for 90 %.
    const drawnShare = (100 * (drawn - before.drawn)) / (seconds * framesPerSecond);
    const growth = ((await heapSize(browser)) - before.heap) / 2 ** 20;
    const burst = await timeBurst(browser, send, messages);

    await toggleMirror(browser);
    const drawnWhenHidden = (await browser.evaluate(() => tally)).drawn;
    // Only its arrival is used, as the time that the messages need without any drawing.
    const unseenBurst = await timeBurst(browser, send, messages);
    const hidden = (await browser.evaluate(() => tally)).drawn - drawnWhenHidden;
    return [
      {
        what: 'Frames of 1024 px, 30 a second for a minute: drawn',
        measured: `${drawnShare.toFixed()} %`,
        baseline: '',
        promise: 'at least 90 %',
        kept: drawnShare >= 90,
      },
      {
        what: 'The thread is busy',
        measured: `${busy.toFixed()} %`,
        baseline: `${bare.toFixed()} % on a bare canvas`,
        promise: 'twice that, plus 10 points',
        kept: busy <= 2 * bare + 10,
      },
      {
        what: 'Growth of the heap, and pictures held',
        measured: `${growth.toFixed(1)} MB, ${open}`,
        baseline: '',
        promise: 'flat',
        kept: growth < 1 && open <= 1,
      },
      timeRow(
        'From the end of a burst of 100 frames until the last is drawn',
        burst.drawn,
        200,
        `${unseenBurst.arrived} ms until it has come to a hidden mirror`,
      ),
      {
        what: 'Frames drawn while hidden',
        measured: String(hidden),
        baseline: '',
        promise: 'none',
        kept: !hidden,
      },
    ];
  });
}

function frameAt(y: number, height: number): string {
  const strokes = boxes.flatMap(box => box.strokes);
  return new Picture(strokes, { ...viewport, y }, height / viewport.height).jpeg(80).toString('base64');
}

/**
 * The method has to stay the first key, because keepTally knows a frame by how its text begins.
 */
function messageOf(data: string): string {
  const metadata = { deviceScaleFactor: 2, pageScaleFactor: 1, viewport };
  return JSON.stringify({ method: 'Page.screencastFrame', params: { data, metadata } });
}

function toggleMirror(browser: BareBrowser): Promise<void> {
  return browser.evaluate(() => document.querySelector<HTMLElement>('.screencast-status-bar-item')!.click());
}

/** Returns when the last frame has had its time. */
async function stream(send: Sender, messages: string[], seconds: number): Promise<void> {
  const start = performance.now();
  for (let index = 0; index < seconds * framesPerSecond; index++) {
    await send([messages[index % messages.length]]);
    // Each frame is due by the start of the stream and not by the frame before, so delays do not
    // add up: the 30th ends at 1000 ms even if the 10th was late. When behind, it does not wait.
    await pause(Math.max(0, start + (1000 * (index + 1)) / framesPerSecond - performance.now()));
  }
}

/** The last frame is known by its height. */
async function timeBurst(browser: BareBrowser, send: Sender, messages: string[]) {
  const burst = Array.from({ length: 99 }, (_, index) => messages[index % messages.length]);
  // The frame that ends the burst is one pixel lower than the others, 1023 instead of 1024.
  await send([...burst, messageOf(frameAt(0, frameHeight - 1))]);
  // Date.now and not performance.now, whose origin differs between this process and the page.
  const end = Date.now();
  await pause(2000);
  const { lastHeight, arrivalTime, lastTime } = await browser.evaluate(() => tally);
  // If the last frame has not been drawn within the two seconds, the result is Infinity, and its
  // row cannot be kept.
  return { arrived: arrivalTime - end, drawn: lastHeight === frameHeight - 1 ? lastTime - end : Infinity };
}

/** In percent. */
async function busyShare(browser: BareBrowser, work: () => Promise<void>): Promise<number> {
  const before = await taskTime(browser);
  await work();
  const after = await taskTime(browser);
  // Both differences cover the same span, so 0.9 s of tasks within 15 s are 6 %.
  return (100 * (after.task - before.task)) / (after.time - before.time);
}

async function heapSize(browser: BareBrowser): Promise<number> {
  // Without this, garbage that has not been collected yet would look like growth.
  await browser.send('HeapProfiler.collectGarbage');
  return (await browser.send<{ usedSize: number }>('Runtime.getHeapUsage')).usedSize;
}

/** Runs in the page, on a canvas as large as the mirror's. */
async function drawOnBareCanvas({ frames, count }: { frames: string[]; count: number }): Promise<void> {
  // The function travels as source text, so it can use none of this module's constants and has its
  // sizes written out.
  const canvas = Object.assign(document.createElement('canvas'), { width: 356, height: 633 });
  canvas.style.position = 'fixed';
  document.body.append(canvas);
  const start = performance.now();
  for (let index = 0; index < count; index++) {
    const characters = atob(frames[index % frames.length]);
    const bytes = new Uint8Array(characters.length);
    for (let at = 0; at < bytes.length; at++) bytes[at] = characters.charCodeAt(at);
    const image = await createImageBitmap(new Blob([bytes]));
    canvas.getContext('2d')!.drawImage(image, 0, 0, canvas.width, canvas.height);
    image.close();
    // There are as many frames as are shown in a second, so their number serves as the rate: the
    // first is due to end after 33 ms and the 30th after 1000 ms.
    const due = start + (1000 * (index + 1)) / frames.length;
    await new Promise(resolve => setTimeout(resolve, due - performance.now()));
  }
  canvas.remove();
}

/** Runs in the page. */
function keepTally(): void {
  Object.assign(window, { tally: { drawn: 0, open: 0, lastHeight: 0, arrivalTime: 0, lastTime: 0 } });
  // Notes the time before parsing, so that arrival does not include the work on the message.
  JSON.parse = new Proxy(JSON.parse, {
    apply(parse, _self, values: [string]) {
      if (values[0].startsWith('{"method":"Page.screencastFrame"')) tally.arrivalTime = Date.now();
      return Reflect.apply(parse, JSON, values);
    },
  });
  // Held weakly, so that the tally itself does not keep pictures in memory.
  const seen = new WeakSet<ImageBitmap>();
  const context = CanvasRenderingContext2D.prototype;
  context.drawImage = new Proxy(context.drawImage, {
    apply(draw, self, values: [ImageBitmap]) {
      Reflect.apply(draw, self, values);
      // A picture may be drawn again, for instance when the mirror repaints; only the first time
      // counts.
      if (seen.has(values[0])) return;
      seen.add(values[0]);
      tally.drawn++;
      tally.open++;
      // Has to be read while the picture is open, since a closed bitmap reports a height of 0.
      tally.lastHeight = values[0].height;
      tally.lastTime = Date.now();
    },
  });
  // Balances the count that the first drawing raised, so open returns to 0 when each drawn picture
  // has been closed once.
  ImageBitmap.prototype.close = new Proxy(ImageBitmap.prototype.close, {
    apply(close, self) {
      tally.open--;
      Reflect.apply(close, self, []);
    },
  });
}
