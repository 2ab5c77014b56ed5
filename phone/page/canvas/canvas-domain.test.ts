/*
 * Checks canvas captures through a window's protocol commands: what a trace log holds, what a
 * replay shows, and when logs vanish. `capture` opens the shop page and enables the canvas domain
 * before it starts a log, and its `read` fetches that log in full or in part.
 */
import { expect, test } from 'vitest';
import type { ResourceState, TraceLog } from '../../../scrutor/profiles/canvas/trace-log.ts';
import { openShop, startPhone, TestWindow, until } from '../../testing.ts';
import { textAt } from '../frames/resources.ts';

async function capture(method: string) {
  const window = await openShop();
  await window.ask('Canvas.enable');
  const id = await window.ask<{ traceLogId: string }>(method);
  const read = async (range = {}) =>
    (await window.ask<{ traceLog: TraceLog }>('Canvas.getTraceLog', { ...id, ...range })).traceLog;
  return { window, id, read };
}

test('a capture sees two frames, with calls at their real places, and lives until it is stopped', async () => {
  const { window, id, read } = await capture('Canvas.startCapturing');
  // Polls with no calls in the reply, until two frames of 20 calls have been recorded.
  await expect
    .poll(() => read({ maxLength: 0 }))
    .toMatchObject({ calls: [], alive: true, totalAvailableCalls: 40 });
  await window.ask('Canvas.stopCapturing', id);
  // Reading starts at the last call of the first frame, so the frame ends at 19 and 39 appear as
  // indexes 0 and 20.
  const { calls, alive } = await read({ startOffset: 19 });
  expect(alive).toBe(false);
  expect(calls.flatMap((call, index) => (call.isFrameEndCall ? [index] : []))).toEqual([0, 20]);
  for (const { functionName, property, sourceURL, lineNumber, columnNumber } of calls) {
    const line = textAt(sourceURL!)!.split('\n')[lineNumber - 1];
    // Lines and columns count from 1, hence the subtractions; the source text at that place must
    // begin with the recorded call or property.
    expect(line.slice(columnNumber - 1)).toMatch(new RegExp(`^pen\\.${functionName ?? property}`));
  }
});

test('a replay gives the state and the picture up to its call, until the page loads again', async () => {
  const { window, id, read } = await capture('Canvas.captureFrame');
  const replay = async (stepNo: number) => {
    const reply = await window.ask<{ resourceState: ResourceState }>('Canvas.replayTraceLog', {
      ...id,
      stepNo,
    });
    const { descriptors, imageURL } = reply.resourceState;
    const fillStyle = descriptors.find(({ name }) => name === 'fillStyle')!.value!.description;
    // Counts the shapes in the picture, which shows how much had been drawn by that step.
    return [fillStyle, decodeURIComponent(imageURL!).match(/<(rect|text|path)/g)?.length];
  };
  // Steps count from 0, so 19 is the last call of a 20-call frame and 20 is refused.
  expect(await replay(19)).toEqual(['#646c79', 11]);
  expect(await replay(3)).toEqual(['CanvasGradient@2', 2]);
  await expect(replay(20)).rejects.toThrow('No call');

  await window.ask('Page.reload');
  // One context came with the first load and the second comes with the reload, so two events mean
  // that the new page is running.
  await until(() => expect(window.heard('Canvas.contextCreated')).toHaveLength(2));
  expect(window.heard('Canvas.traceLogsRemoved')).toHaveLength(1);
  await expect(read()).rejects.toThrow('No trace log');
});

test('live traffic has no canvases', async () => {
  const window = await TestWindow.open(await startPhone());
  await expect(window.ask('Canvas.enable')).rejects.toThrow('no such data');
});
