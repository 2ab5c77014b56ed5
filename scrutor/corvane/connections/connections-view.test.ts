import { beforeEach, describe, expect, test } from 'vitest';
import { startModels, type TestBackend } from '../../network/testing.ts';
import { click, column, nextFrame, rowTexts, scroller, showList, summary } from '../testing.ts';
import type { ConnectionEntry } from './connection-entry.ts';
import { ConnectionsView } from './connections-view.ts';

let backend: TestBackend;

beforeEach(() => {
  backend = startModels();
  showList(new ConnectionsView());
});

async function push(connections: unknown): Promise<void> {
  backend.report('Network.corvaneConnectionsSnapshot', { snapshot: { timestamp: 1, connections } });
  await nextFrame();
}

describe('connections', () => {
  test('shows whatever the fields hold, and nothing where they are absent', async () => {
    const connection: ConnectionEntry = {
      type: 'tcp6',
      statecode: '10',
      laddress: '::1',
      lport: 80,
      raddress: { toString: 1 },
      rport: 0,
      uid: 10_007,
      namespace: 'org.shop',
    };
    await push([{ ...connection, namespaces: ['org.shop', 'org.till'] }, { namespaces: [] }]);
    expect(rowTexts()).toEqual([
      ['tcp6', 'LISTEN', '::1', '80', '{"toString":1}', '0', '', '10007', 'org.shop ...'],
      ['', 'UNKNOWN', '', '', '', '', '', '', ''],
    ]);
    const titles = [...document.querySelectorAll<HTMLElement>('.process-column > div')].map(
      ({ title }) => title,
    );
    expect(titles.slice(-2)).toEqual(['org.shop ❘ org.till ❘ ', '']);
  });

  test('drops what is no snapshot, and skips what is no connection', async () => {
    await push([{ lport: 1 }, null, 'text', { lport: 2 }]);
    expect(column(3)).toEqual(['1', '2']);
    for (const snapshot of [undefined, null, 'text', {}, { connections: {} }]) {
      backend.report('Network.corvaneConnectionsSnapshot', { snapshot });
    }
    await nextFrame();
    expect(column(3)).toEqual(['1', '2']);
    expect(summary()).toMatch(/^2 connections ❘ Last update:\w{3} \w{3} \d\d \d{4} \d\d:\d\d:\d\d GMT/);

    await push([]);
    expect(rowTexts()).toEqual([]);
    expect(summary()).toBe('No connections. Maybe Corvane web is not active.');
  });

  test('narrows down to the states that are chosen, and counts all', async () => {
    await push([1, '10', 2, 3, 7, 127, 12].map(statecode => ({ statecode })));
    const all = ['ESTABLISHED', 'LISTEN', 'SYN_SENT', 'SYN_RECV', 'CLOSE', 'CLOSED', 'UNKNOWN'];
    const clicks: [string, boolean, string[]][] = [
      ['LISTEN', false, ['LISTEN']],
      ['LISTEN', false, ['LISTEN']],
      ['CLOSING', true, ['LISTEN', 'CLOSE', 'CLOSED']],
      ['LISTEN', true, ['CLOSE', 'CLOSED']],
      ['CLOSING', true, []],
      ['HANDSHAKE', true, ['SYN_SENT', 'SYN_RECV']],
      ['All', true, all],
      ['ESTABLISHED', true, ['ESTABLISHED']],
      ['All', false, all],
    ];
    for (const [chip, ctrlKey, states] of clicks) {
      click(chip, { ctrlKey });
      await nextFrame();
      expect(column(1), `after a click on ${chip}`).toEqual(states);
      expect(summary()).toContain('7 connections');
    }
  });

  test('keeps its order and its place from one snapshot to the next', async () => {
    const ports = Array.from({ length: 500 }, (_, index) => ({ lport: index % 2 ? index : String(index) }));
    await push(ports);
    click('Local Port');
    click('Local Port');
    scroller().scrollTop = 4100;
    await push(ports.toReversed());
    expect(scroller().scrollTop).toBe(4100);
    expect(column(3)).toContain('399');
    const shown = column(3).map(Number);
    expect(shown).toEqual(shown.toSorted((a, b) => b - a));

    // Others have come above, and the first in view has gone.
    const gone = Number(ports.at(-101)!.lport);
    await push([...ports.filter(({ lport }) => Number(lport) !== gone), { lport: 501 }, { lport: 502 }]);
    expect(scroller().scrollTop).toBe(4100 + 41);
    scroller().scrollTop = 0;
    await nextFrame();
    await push([...ports, { lport: 503 }]);
    expect([scroller().scrollTop, column(3)[0]]).toEqual([0, '503']);
  });

  test('asks the phone to start and to stop, and says why it does not', async () => {
    click('Autorefresh connections');
    expect(backend.sent('Network.corvaneStartSendingConnSnapshots')).toMatchObject([
      { params: { interval: '1000' } },
    ]);
    backend.answer('Network.corvaneStartSendingConnSnapshots', 'Not <b>allowed</b>');
    expect(summary()).toBe('Not <b>allowed</b>');
    click('Autorefresh connections');
    expect(backend.sent('Network.corvaneStopSendingConnSnapshots')).toHaveLength(1);
    await push([{}]);
    expect(summary()).toContain('1 connections');
  });
});
