import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Velsor } from '../foundation/velsor.ts';
import { useMessages } from './embedder.ts';
import { TempFile } from './files/temp-file.ts';
import {
  ScrutorFrontendHost,
  type ScrutorFrontendHostAPI,
  ScrutorFrontendHostStub,
} from './frontend-host.ts';

afterEach(() => {
  vi.restoreAllMocks();
  document.body.replaceChildren();
});

// Tests in other files may use the one clipboard at the same moment.
test("copying puts exactly the text on the clipboard, and leaves the user's own copying alone", {
  retry: 2,
}, async () => {
  const text = 'GET / HTTP/1.1\n\n<b>ä</b>  ';
  const button = document.createElement('button');
  button.textContent = 'Copy';
  button.onclick = () => ScrutorFrontendHost.copyText(text);
  const field = document.createElement('textarea');
  document.body.append(button, field);
  const pageCopy = vi.fn();
  document.addEventListener('copy', pageCopy);

  await userEvent.click(button);
  expect(pageCopy).not.toHaveBeenCalled();
  await userEvent.click(field);
  await userEvent.keyboard('{Control>}v{/Control}');
  expect(field.value).toBe(text);

  field.value = 'own';
  field.select();
  await userEvent.keyboard('{Control>}c{/Control}{End}{Control>}v{/Control}');
  expect(pageCopy).toHaveBeenCalledOnce();
  expect(field.value).toBe('ownown');
  document.removeEventListener('copy', pageCopy);
});

test('a refused copy is shown', () => {
  const refused = vi.fn();
  Velsor.showClipboardAccessDeniedScreen = refused;
  vi.spyOn(document, 'execCommand').mockReturnValueOnce(false);
  ScrutorFrontendHost.copyText('a');
  expect(refused).toHaveBeenCalledOnce();
});

test('an embedder gets messages and acknowledges them', () => {
  const messages: unknown[] = [];
  const provided: ScrutorFrontendHostAPI = new ScrutorFrontendHostStub();
  provided.sendMessageToEmbedder = message => messages.push(JSON.parse(message));
  const host = useMessages(provided);
  host.save('a', 'text', true);
  const acknowledged = vi.fn();
  (host.indexPath as (...args: unknown[]) => void)(1, '/a', acknowledged);
  expect(messages).toEqual([
    { id: 1, method: 'save', params: ['a', 'text', true] },
    { id: 2, method: 'indexPath', params: [1, '/a'] },
  ]);
  for (const id of [1, 2, 2]) host.embedderMessageAck(id, 'no');
  expect(acknowledged.mock.calls).toEqual([['no']]);
});

test('a temporary file gives back what was written, or nothing', async () => {
  const file = new TempFile();
  const read = () => new Promise<string | undefined>(resolve => file.read(resolve));
  expect(await read()).toBeUndefined();
  file.write('{"ä":1}');
  expect(await read()).toBe('{"ä":1}');
});
