/*
 * Runs the profiler commands through a test window and holds the returned profile against the
 * clock, against itself and against the script sources. The first test follows a whole recording
 * from setting the interval to a second stop that is refused; the other one expects even the start
 * to be refused.
 */
import { expect, test } from 'vitest';
import type { CPUProfile, CPUProfileNode } from '../../../scrutor/profiles/model/cpu-profile.ts';
import { openShop, startPhone, TestWindow } from '../../testing.ts';

function nodesOf(node: CPUProfileNode): CPUProfileNode[] {
  return [node, ...node.children.flatMap(nodesOf)];
}

test('a profile lasts as long as its recording, and its functions stand where it says', async () => {
  const window = await openShop();
  await window.ask('Debugger.enable');
  // The command takes microseconds: 100 of them are 0.1 ms, so each ms of the recording gives ten
  // samples.
  await window.ask('Profiler.setSamplingInterval', { interval: 100 });
  const before = performance.now();
  await window.ask('Profiler.start');
  await new Promise(resolve => setTimeout(resolve, 150));
  const { profile } = await window.ask<{ profile: Required<CPUProfile> }>('Profiler.stop');

  // The profile gives its times in seconds, the test counts in ms.
  const duration = (profile.endTime - profile.startTime) * 1000;
  expect(duration).toBeGreaterThan(140);
  expect(duration).toBeLessThan(performance.now() - before + 2);
  // Ten samples to the ms: 1500 samples stand for 150 ms. With 0 digits the two may differ by less
  // than 0.5.
  expect(profile.samples.length / 10).toBeCloseTo(duration, 0);

  const nodes = nodesOf(profile.head as CPUProfileNode);
  for (const { id, hitCount } of nodes)
    expect(profile.samples.filter(hit => hit === id)).toHaveLength(hitCount);
  // A function that calls itself has the same callUID in caller and callee, so this looks for
  // recursion in the tree.
  expect(nodes.some(node => node.children.some(child => child.callUID === node.callUID))).toBe(true);
  for (const { functionName, scriptId, lineNumber, columnNumber } of nodes.filter(node => node.url)) {
    const { scriptSource } = await window.ask<{ scriptSource: string }>('Debugger.getScriptSource', {
      scriptId,
    });
    // The profile counts lines and columns from 1, the split source from 0, hence the subtractions
    // below.
    const head = `function ${functionName}(`;
    expect(
      scriptSource.split('\n')[lineNumber - 1].slice(columnNumber - 1, columnNumber - 1 + head.length),
    ).toBe(head);
  }
  await expect(window.ask('Profiler.stop')).rejects.toThrow('No profile is being recorded');
});

test('behind the proxy there is nothing to profile', async () => {
  const window = await TestWindow.open(await startPhone());
  await expect(window.ask('Profiler.start')).rejects.toThrow('no such data');
});
