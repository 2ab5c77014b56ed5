/*
 * Checks how rules run and report: without a page, with a page that gives useless answers, after
 * an exception, after a cancellation and over a long log. The built-in categories are run whole,
 * while small generator rules bring about the cases that need exact control over when an answer
 * comes.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { ProgressIndicator } from '../ui/bar/progress-indicator.ts';
import { loadPage, startWorkspace } from '../workspace/testing.ts';
import { AuditRule, type RuleSteps } from './audit-rule.ts';
import { AuditCategories } from './rules/audit-categories.ts';
import { answerOf, answersOf } from './steps.ts';
import { exchanges, runRule } from './testing.ts';

/**
 * The generator function given to the constructor becomes the `doRun` of the object, so each test
 * writes its rule's steps in place.
 */
class TestRule extends AuditRule {
  constructor(protected readonly doRun: () => RuleSteps) {
    super('test', 'Test');
  }
}

/** Runs both built-in categories over no traffic. */
function runAll() {
  // Passes on the children alone, so a rule without a report and a result without findings look
  // the same here.
  const report = vi.fn();
  const done = vi.fn();
  for (const Category of Object.values(AuditCategories))
    new Category().run([], result => report(result?.children), done, new ProgressIndicator());
  return { report, done };
}

test('without a page every rule reports at once, and nothing is sent', () => {
  const backend = startWorkspace();
  // Drops what starting the workspace has sent; what is listed later comes from the rules.
  backend.commands.length = 0;
  const { report, done } = runAll();
  expect([report.mock.calls.length, done.mock.calls.length, backend.commands]).toEqual([14, 2, []]);
});

test.for<string | object>(['Refused', {}])(
  'a page that answers everything with %j has no findings',
  async reply => {
    const backend = startWorkspace();
    loadPage(backend);
    backend.commands.length = 0;
    const { report, done } = runAll();
    // A reply can lead a rule to its next question, so each poll answers whatever is waiting by
    // then, until both categories are done.
    await expect
      .poll(() => {
        while (backend.commands.length) backend.answer(backend.commands[0].method, reply);
        return done;
      })
      .toHaveBeenCalledTimes(2);
    expect(report.mock.calls).toEqual(Array(14).fill([undefined]));
  },
);

test('an exception, also one after a reply, is logged and counts as no finding', async () => {
  const log = vi.spyOn(window, 'reportError').mockImplementation(() => {});
  onTestFinished(() => log.mockRestore());
  const error = new Error('Broken');
  // The timer puts the exception after a wait, outside the call that started the rule.
  const rule = new TestRule(function* () {
    yield* answerOf(answered => setTimeout(answered));
    throw error;
  });
  expect(await runRule(rule)).toBeUndefined();
  expect(log.mock.calls).toEqual([[error]]);
});

test('a cancelled rule asks no further question and never reports', () => {
  const waiting: ((answer: number) => void)[] = [];
  const rule = new TestRule(function* () {
    // At most two questions are open at once. The late answers below would make room for the
    // third, which would then show as a third entry in `waiting`.
    yield* answersOf<number, number>([1, 2, 3], (_, answered) => waiting.push(answered), 2);
    return undefined;
  });
  const progress = new ProgressIndicator();
  const report = vi.fn();
  rule.run([], report, progress);
  progress.cancel();
  for (const answered of waiting) answered(0);
  expect([waiting.length, report.mock.calls]).toEqual([2, []]);
});

test('a long log is not touched within the call that starts the run', async () => {
  startWorkspace();
  // 5000 requests are well over the 1000 up to which a rule starts within the call itself.
  const requests = exchanges(5000, index => `http://a.test/${index}`);
  const counts: number[] = [];
  await new Promise<void>(resolve => {
    new AuditCategories.NetworkUtilization().run(
      requests,
      result => result && counts.push(result.violationCount),
      resolve,
      new ProgressIndicator(),
    );
    expect(counts).toEqual([]);
  });
  // Results that count nothing are filtered out; the three that remain each count all 5000
  // requests.
  expect(counts.filter(Boolean)).toEqual([5000, 5000, 5000]);
});
