/*
 * Plays a debugged page through a scripted phone: it announces one long script, pauses in it, and
 * answers every F10 with a pause 400 lines further down. The time runs from sending that pause
 * until the page has painted the new execution line. It is read on a clock common to both
 * processes. The delay between two commands of the same step serves as the baseline, and medians
 * of all steps go into the row.
 */
import { ScriptedPhone } from '../../tests/scripted-phone.ts';
import type { Row, Stage } from '../scene.ts';
import { median } from '../timing.ts';

const lineCount = 10_000;
const frameCount = 30;
const steps = 21;

/** Steps through an open file, each to a line that was out of view, with a deep stack. */
export default async function step({ browser }: Stage): Promise<Row[]> {
  const phone = new ScriptedPhone();
  const lines = Array.from(
    { length: lineCount },
    (_, line) => `const value${line} = compute(items[${line}], "text");`,
  );
  phone.reply('Debugger.getScriptSource', { result: { scriptSource: lines.join('\n') } });
  await phone.start();
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  try {
    await page.goto(`${phone.address}scrutor.html?page=1`);
    await phone.command('Scrutor.enable');
    const script = { scriptId: '1', url: 'http://shop.test/app.js', startLine: 0, endLine: lineCount };
    phone.push({ method: 'Debugger.scriptParsed', params: script });
    phone.push(pausedAt(0));
    // The first pause opens the file and is not timed.
    await page.waitForSelector('.cm-execution-line');

    const times: number[] = [];
    const roundTrips: number[] = [];
    for (let step = 1; step <= steps; step++) {
      const line = step * 400;
      // Set before the key is pressed, and anew for each step, because the reply has to resolve
      // the promise of its own step.
      const isAsked = new Promise<number>(resolve =>
        phone.reply('Debugger.stepOver', () => {
          resolve(now());
          return { result: {} };
        }),
      );
      // A step is sent on the reply to this command, so the two arrive one round trip apart.
      let overlayTime = 0;
      phone.reply('Debugger.setOverlayMessage', () => {
        overlayTime = now();
        return { result: {} };
      });
      await page.keyboard.press('F10');
      roundTrips.push((await isAsked) - overlayTime);
      phone.push({ method: 'Debugger.resumed' });
      const watch = await page.evaluateHandle(watchForLine, `value${line} `);
      const start = now();
      phone.push(pausedAt(line));
      // The time was taken in the page, so the way back of this result does not count.
      times.push((await watch.evaluate(({ time }) => time)) - start);
      await page.waitForTimeout(200);
    }
    const time = median(times);
    return [
      {
        what: 'A pause with 30 frames in 10,000 lines, until line and call stack are painted',
        measured: `${time.toFixed()} ms`,
        baseline: `${median(roundTrips).toFixed(1)} ms for the round trip of a command`,
        promise: 'within 50 ms',
        kept: time <= 50,
      },
    ];
  } finally {
    await page.close();
    await phone.stop();
  }
}

function pausedAt(line: number) {
  const callFrames = Array.from({ length: frameCount }, (_, depth) => ({
    callFrameId: String(depth),
    functionName: `function${depth}`,
    location: { scriptId: '1', lineNumber: line + depth, columnNumber: 0 },
    scopeChain: ['local', 'closure', 'global'].map(type => ({
      type,
      object: { type: 'object', objectId: type },
    })),
  }));
  return { method: 'Debugger.paused', params: { callFrames, reason: 'other' } };
}

/** Runs in the page: the time of day at the end of the first frame with the execution line on this text. */
function watchForLine(text: string) {
  // Returned inside an object, since evaluateHandle would wait for a bare promise and the pause
  // could never be sent.
  const time = new Promise<number>(resolve => {
    const observer = new MutationObserver(() => {
      if (!document.querySelector('.cm-line.cm-execution-line')?.textContent?.includes(text)) return;
      observer.disconnect();
      // A frame callback runs before its frame is painted; the timer set in it fires after that.
      requestAnimationFrame(() => setTimeout(() => resolve(performance.timeOrigin + performance.now())));
    });
    observer.observe(document.body, { childList: true, subtree: true, attributes: true });
  });
  return { time };
}

/** Page and phone share the machine's clock. */
function now(): number {
  // performance.now() counts from the start of its own process or page. Adding timeOrigin puts
  // both on one scale, so that they can be subtracted.
  return performance.timeOrigin + performance.now();
}
