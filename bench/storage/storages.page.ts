/*
 * Fills the storage panel with large replies and times it from the text of a reply to the next
 * frame. Each function first leads the panel to the point where it sends its request, because the
 * reply is built with the id of that request. Afterwards one sorts the table by two columns, and
 * the other sends a stream of updates while long tasks are watched.
 */
import '../../scrutor/ui/theme.css';
import { nextFrame } from '../../scrutor/grids/table/testing.ts';
import { ScrutorBackend } from '../../scrutor/protocol/client.ts';
import { origin, TestPanel } from '../../scrutor/storage/testing.ts';
import { LongestTask } from '../longest-task.ts';

const rowCount = 20_000;
const itemCount = 10_000;

export async function largeTable(where: 'view' | 'console') {
  const shown = new TestPanel();
  const { element } = shown.panel;
  shown.backend.report('Database.addDatabase', { database: { id: '1', name: 'db' } });
  shown.choose('Web SQL', 'db');
  if (where === 'console') {
    const prompt = element.querySelector('.database-query-prompt')!;
    prompt.textContent = 'SELECT * FROM t';
    // Enter sends the query. The event has to bubble to reach a listener on an element around the
    // prompt.
    prompt.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  } else {
    // The row of the table exists only once the names have been answered, so it is chosen last.
    shown.row('Web SQL', 'db').expand();
    shown.backend.answer('Database.getDatabaseTableNames', { tableNames: ['t'] });
    shown.choose('Web SQL', 'db', 't');
  }
  const columnNames = [...'abcdefghij'];
  // One flat list, row after row. As the ten columns are an even number, each column keeps its
  // kind: the first row starts with 0 and "text 7919", so a holds numbers and b texts.
  const values = Array.from({ length: rowCount * columnNames.length }, (_, index) => {
    const number = (index * 7919) % 100_003;
    return index % 2 ? `text ${number}` : number;
  });
  const times = await timeReply(shown, 'Database.executeSQL', { columnNames, values });
  const [numbers, texts] = element.querySelectorAll('th');
  // The clicks follow each other, so the second sorts a table that the first has already painted.
  const sorted = Math.max(
    await timeUntilFrame(() => numbers.click()),
    await timeUntilFrame(() => texts.click()),
  );
  return { ...times, sorted };
}

export async function largeStorage() {
  const shown = new TestPanel();
  shown.choose('Local Storage', origin);
  // Item 3 gets ten characters 500,000 times, which makes the 5 MB.
  const entries = Array.from({ length: itemCount }, (_, index) => [
    `key ${index}`,
    index === 3 ? 'long text '.repeat(500_000) : `value ${index}`,
  ]);
  const times = await timeReply(shown, 'DOMStorage.getDOMStorageItems', { entries });

  // For three seconds, all over the list, in the bunches that a slow link makes of them.
  await nextFrame();
  const tasks = new LongestTask();
  const storageId = { securityOrigin: origin, isLocalStorage: true };
  for (let update = 0; update < 600; update++) {
    const key = `key ${(update * 7919) % itemCount}`;
    shown.backend.report('DOMStorage.domStorageItemUpdated', {
      storageId,
      key,
      newValue: `update ${update}`,
    });
    // Ten updates and then 50 ms: 60 pauses for 600 updates, or 200 a second.
    if (update % 10 === 9) await new Promise(resolve => setTimeout(resolve, 50));
  }
  return { ...times, longestTask: tasks.take() };
}

async function timeReply({ backend }: TestPanel, method: string, result: object) {
  // Throws if the panel has not sent such a request yet.
  const text = JSON.stringify({ id: backend.sent(method)[0].id, result });
  await nextFrame();
  const start = performance.now();
  JSON.parse(text);
  const parsed = performance.now() - start;
  return { parsed, painted: await timeUntilFrame(() => ScrutorBackend.dispatch(text)) };
}

/**
 * Waits for a frame first, so that work left from before does not count towards the step.
 */
async function timeUntilFrame(step: () => void): Promise<number> {
  await nextFrame();
  const start = performance.now();
  step();
  await nextFrame();
  return performance.now() - start;
}
