/*
 * Measures in the page how a source frame copes with about 5,000,000 characters of script. One
 * root view holds the frames: showFrame first puts up a tiny script, then the big one, and times
 * both until they are painted. The big frame is then scrolled to its end and searched, and the
 * same LongestTask object is read after opening, scrolling and searching. Errors are thrown if the
 * end of the text or the matches are missing, so a frame that skipped its work gives no figures.
 */
import '../../scrutor/ui/theme.css';
import '../../scrutor/ui/base.css';
import type { ContentProvider } from '../../scrutor/network/content-provider.ts';
import { resourceTypes } from '../../scrutor/network/resource-type.ts';
import { ResourceSourceFrame } from '../../scrutor/source-view/frame/resource-source-frame.ts';
import { View } from '../../scrutor/ui/view/view.ts';
import { LongestTask } from '../longest-task.ts';

const statement = 'function t(e,n){if(null==e)return[];const r=e.map((e=>e.id));return r.concat(n||"x")}';
const size = 5_000_000;

/** A script as it comes from a bundler, on one line or on that many. */
function script(lines: number): string {
  // Each line leaves room for its line break: 1,000 lines get 4,999 characters and a break each,
  // and the last break is cut off, which makes 4,999,999 in all.
  const line = statement.repeat(Math.ceil(size / lines / statement.length)).slice(0, size / lines - 1);
  return `${line}\n`.repeat(lines).slice(0, -1);
}

/** Times in ms: until text is on screen, and the longest task of each of the three steps. */
export async function openScrollAndSearch(lines: number) {
  const text = script(lines);
  const root = new View();
  root.markAsRoot();
  root.element.className = 'fill';
  root.show(document.body);
  const { time: shortText } = await showFrame(root, 'var a;');

  const tasks = new LongestTask();
  const { frame, time: firstText } = await showFrame(root, text);
  await quiet();
  const opening = tasks.take();

  const scroller = frame.element.querySelector('.cm-scroller')!;
  for (let step = 1; step <= 20; step++) {
    // The height is read again at each step, as it may change while lines are drawn. The browser
    // stops step 20 at the lowest position there is.
    scroller.scrollTop = (scroller.scrollHeight * step) / 20;
    await nextFrame();
  }
  await quiet();
  const scrolling = tasks.take();
  const isAtEnd = frame.element.querySelector('.cm-content')!.textContent.endsWith(text.slice(-40));
  if (!isAtEnd) throw new Error('The end of the text is not there');

  let matches = 0;
  frame.performSearch('e', true, (_frame, count) => {
    matches = count;
  });
  await quiet();
  const searching = tasks.take();
  // The statement has 7 of these letters in 85 characters, which makes some 411,000 matches in the
  // whole text, well above the 250,000 asked for.
  if (matches < size / 20) throw new Error(`Only ${matches} matches`);
  tasks.stop();
  root.detach();
  return { shortText, firstText, opening, scrolling, searching };
}

async function showFrame(root: View, text: string) {
  const provider: ContentProvider = {
    contentURL: () => 'https://shop.example/app.min.js',
    contentType: () => resourceTypes.Script,
    requestContent: callback => callback(text),
    searchInContent: () => {},
  };
  // The frame before goes first, outside the measured time.
  root.detachChildViews();
  const start = performance.now();
  const frame = new ResourceSourceFrame(provider);
  frame.setHighlighterType('text/javascript');
  frame.show(root.element);
  await nextFrame();
  // An animation frame callback runs before the browser paints, so the timer carries the
  // measurement past that frame.
  await new Promise(resolve => setTimeout(resolve));
  return { frame, time: performance.now() - start };
}

function nextFrame(): Promise<unknown> {
  return new Promise(requestAnimationFrame);
}

/** Long enough for work that was put off. */
function quiet(): Promise<unknown> {
  return new Promise(resolve => setTimeout(resolve, 400));
}
