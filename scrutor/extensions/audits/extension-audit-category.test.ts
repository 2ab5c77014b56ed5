import { beforeEach, expect, test, vi } from 'vitest';
import { AuditsPanel } from '../../audits/audits-panel.ts';
import { AuditResultView } from '../../audits/results/audit-result-view.ts';
import { AuditCategoryResult } from '../../audits/results/audit-results.ts';
import { Piece } from '../../foundation/piece.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { TestBackend } from '../../network/testing.ts';
import { PanelDescriptor } from '../../shell/panel-descriptor.ts';
import { ProgressIndicator } from '../../ui/bar/progress-indicator.ts';
import { pageHasGone } from '../messages.ts';
import type { ExtensionService } from '../server/extension-service.ts';
import { origins, RawPage, startService } from '../testing.ts';

let backend: TestBackend;
let service: ExtensionService;
let page: RawPage;
let panel: AuditsPanel;

beforeEach(() => {
  ({ backend, service } = startService());
  page = new RawPage(service);
  panel = new AuditsPanel();
  Velsor.scrutorView.addPanel(
    new PanelDescriptor(
      'audits',
      'Audits',
      Piece.of(() => panel),
    ),
  );
});

async function addCategory(resultCount?: number): Promise<void> {
  page.post({ command: 'addAuditCategory', id: 'mine', displayName: 'Mine', resultCount });
  await page.send('subscribe', { type: 'audit-started-mine' });
}

async function startRun() {
  const result = new AuditCategoryResult('Mine');
  const progress = new ProgressIndicator();
  const worked = vi.spyOn(progress, 'setWorked');
  const done = vi.fn();
  panel.getCategory('mine')!.run([], found => result.addRuleResult(found!), done, progress);
  const resultId = (await page.notified('audit-started-mine')).at(-1)?.[0] as string;
  const add = async (fields: object = {}, sender = page) =>
    (await sender.ask('addAuditResult', { resultId, displayName: 'Name', description: 'Text', ...fields }))
      .code;
  return { result, progress, done, resultId, add, fractions: () => worked.mock.calls.map(([part]) => part) };
}

test('a run ends with the announced count of results', async () => {
  await addCategory(2);
  const { add, done, fractions } = await startRun();
  expect([await add(), fractions(), done.mock.calls.length]).toEqual(['OK', [0.5], 0]);
  expect([await add(), await add(), done.mock.calls.length]).toEqual(['OK', 'E_NOTFOUND', 1]);
});

test('without a count, or with 0, a run goes by what the extension reports', async () => {
  await addCategory(0);
  const { add, done, fractions, resultId } = await startRun();
  await add();
  for (const progress of [0.25, 1.5, -0.2, Number.NaN])
    await page.send('updateAuditProgress', { resultId, progress });
  expect([fractions(), done.mock.calls.length]).toEqual([[0.25, 1, 0, 0], 0]);
  for (let time = 0; time < 2; time++) await page.send('stopAuditCategoryRun', { resultId });
  expect(done).toHaveBeenCalledOnce();
});

test('"Stop" ends a run', async () => {
  await addCategory();
  const stopped = await startRun();
  stopped.progress.cancel();
  expect([await stopped.add(), stopped.result.ruleResults]).toEqual(['E_NOTFOUND', []]);
});

test('a run that fails, loses a result, has no listener or no page any more ends, and says that it is not whole', async () => {
  await addCategory();
  const end = async ({ done, result }: Awaited<ReturnType<typeof startRun>>) => {
    await expect.poll(() => done.mock.calls.length).toBe(1);
    return result.ruleResults.map(({ value }) => value);
  };
  const failed = await startRun();
  await page.send('stopAuditCategoryRun', { resultId: failed.resultId, hasFailed: true });
  expect(await end(failed)).toEqual(['This audit was not finished']);

  const refused = await startRun();
  expect([await refused.add({ displayName: undefined }), await refused.add()]).toEqual([
    'E_BADARGTYPE',
    'OK',
  ]);
  await page.send('stopAuditCategoryRun', { resultId: refused.resultId });
  expect(await end(refused)).toEqual(['Name', 'This audit was not finished']);

  const left = await startRun();
  await left.add();
  await page.send('unsubscribe', { type: 'audit-started-mine' });
  expect(await end(await startRun())).toEqual(['This audit was not finished']);
  page.post(pageHasGone);
  expect(await end(left)).toEqual(['Name', 'This audit was not finished']);
  expect(panel.getCategory('mine')).toBeUndefined();
});

test('category and run are their origin’s, and a run takes no id from another', async () => {
  await addCategory();
  const other = new RawPage(service, origins[1]);
  const [builtIn] = panel.categoriesById.keys();
  for (const id of ['mine', builtIn])
    expect(await other.status('addAuditCategory', { id, displayName: '' })).toEqual(['E_EXISTS', id]);
  const { add, resultId } = await startRun();
  expect(await add({}, other)).toBe('E_NOTFOUND');
  expect(await other.status('stopAuditCategoryRun', { resultId })).toEqual(['E_NOTFOUND', resultId]);

  const nextId = resultId.replace(/\d+$/, number => String(Number(number) + 1));
  await other.send('createPanel', { id: nextId, title: '' });
  expect(await (await startRun()).add()).toBe('OK');
  expect(await other.status('createStatusBarButton', { panel: nextId, id: 'button' })).toEqual(['OK']);
});

test('details are shown with what the page answers; a bad value costs only itself, a bad tree its result', async () => {
  await addCategory();
  const { add, result } = await startRun();
  const loop = { contents: [], children: [] as object[] };
  loop.children.push(loop);
  expect([await add({ details: loop }), await add({ details: { contents: [], children: [7] } })]).toEqual([
    'E_BADARG',
    'E_BADARGTYPE',
  ]);

  const object = (...values: unknown[]) => ({ type: 'object', arguments: values });
  const contents = ['See ', object('cart', 'Cart'), object('broken', 'Broken'), object(7), { type: 'none' }];
  const code = 'img {\n  width: 10px;\n}';
  const snippet = { contents: [{ type: 'snippet', arguments: [code] }] };
  await add({ details: { contents: ['Top'], expanded: true, children: [{ contents }, snippet] } });
  expect(backend.sent('Runtime.evaluate')[0].params).toMatchObject({
    includeCommandLineAPI: false,
    returnByValue: false,
  });
  for (const wasThrown of [false, true])
    backend.answer('Runtime.evaluate', { result: { type: 'object', objectId: 'cart' }, wasThrown });

  const view = new AuditResultView([result]);
  view.show(Velsor.scrutorView.element);
  view.element.querySelector<HTMLElement>('.audit-result')!.click();
  const rows = [...view.element.querySelectorAll('.audit-row')].map(row => row.textContent);
  expect(rows).toEqual(['Name', 'Text', 'Top', 'See Cart(invalid value)(invalid value)', code]);
  // With its lines, as they were written, also when it is copied.
  getSelection()!.selectAllChildren(view.element.querySelector('.audit-row .source-code')!);
  expect(String(getSelection())).toBe(code);
});
