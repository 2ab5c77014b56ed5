import { beforeEach, expect, type MockInstance, onTestFinished, test, vi } from 'vitest';
import { Velsor } from '../foundation/velsor.ts';
import { ScrutorFrontendAPI } from '../host/frontend-api.ts';
import { ScrutorFrontendHost } from '../host/frontend-host.ts';
import { addFile } from '../workspace/testing.ts';
import { ExtensionServer } from './extension-server.ts';
import { spyOnLog, startService } from './testing.ts';

declare function addExtension(page: string, name: string): void;

let inject: MockInstance<typeof ScrutorFrontendHost.setInjectedScriptForOrigin>;
let errors: MockInstance;

beforeEach(() => {
  startService();
  errors = spyOnLog('error');
  inject = vi.spyOn(ScrutorFrontendHost, 'setInjectedScriptForOrigin');
  const listen = vi.spyOn(window, 'addEventListener');
  Velsor.extensionServer = new ExtensionServer();
  const [type, listener] = listen.mock.lastCall!;
  ScrutorFrontendAPI.loadCompleted();
  onTestFinished(() => {
    window.removeEventListener(type, listener);
    for (const frame of startFrames()) frame.remove();
    vi.restoreAllMocks();
    vi.unstubAllGlobals();
  });
});

const startFrames = () => [...document.querySelectorAll<HTMLIFrameElement>('body > iframe')];

async function register(...startPages: string[]): Promise<void> {
  ScrutorFrontendAPI.addExtensions(startPages.map(startPage => ({ startPage, name: '' })));
  await expect.poll(() => startFrames().length).toBeGreaterThan(0);
}

/** Answers with the page's end of the channel. */
function knock(origin: string, data = 'registerExtension'): MessagePort {
  const { port1, port2 } = new MessageChannel();
  window.dispatchEvent(new MessageEvent('message', { data, origin, ports: [port2] }));
  return port1;
}

function ask(port: MessagePort, message: object): Promise<unknown> {
  port.postMessage({ ...message, requestId: 1 });
  return new Promise(resolve => {
    port.onmessage = ({ data }) => resolve(data.result);
  });
}

test('extensions wait for start-up and for the registry; an origin gets the script once', async () => {
  const getExtensionsAsync = () => ScrutorFrontendAPI.addExtensions([{ startPage: 'ext://b/', name: 'B' }]);
  vi.stubGlobal('ScrutorExtensionRegistry', { getExtensionsAsync });
  ScrutorFrontendAPI.setInspectedTabId(17);
  addExtension('ext://a/one.html', 'One');
  addExtension('ext://a/two.html', 'Two');
  expect(Velsor.extensionServer.hasExtensions()).toBe(false);

  Velsor.extensionServer.initExtensions();
  await expect
    .poll(() => startFrames().map(({ src }) => src))
    .toEqual(['ext://a/one.html', 'ext://a/two.html', 'ext://b/']);
  expect(startFrames().some(frame => frame.checkVisibility())).toBe(false);
  expect(inject.mock.calls.map(([origin]) => origin)).toEqual(['ext://a', 'ext://b']);
  expect(inject.mock.calls[0][1]).toContain('"name":"One"};var tabId = 17;');
  expect(Velsor.extensionServer.hasExtensions()).toBe(true);
});

test('the origin is what the browser will report, and a script is no start page', async () => {
  Velsor.extensionServer.initExtensions();
  const invalid = ['javascript://x/%0Aalert(1)', ' java\tscript://x/', 'start.html', 'about:blank'];
  await register(...invalid, 'HTTP://Ext.Invalid:80/start.html', 'http://ext.invalid:81');
  expect(inject.mock.calls.map(([origin]) => origin)).toEqual([
    'http://ext.invalid',
    'http://ext.invalid:81',
  ]);
  expect(errors.mock.calls.flat()).toEqual(
    invalid.map(page => `Skipping extension with invalid URL: ${page}`),
  );
  expect(startFrames()).toHaveLength(2);
});

test('a host that fails costs its extensions, and not the start-up; a bad entry costs no other', async () => {
  const reported = vi.spyOn(window, 'reportError').mockImplementation(() => {});
  const getExtensionsAsync = () => {
    throw new Error('No');
  };
  vi.stubGlobal('ScrutorExtensionRegistry', { getExtensionsAsync });
  Velsor.extensionServer.initExtensions();
  expect(reported).toHaveBeenCalledOnce();
  ScrutorFrontendAPI.addExtensions(null as never);
  ScrutorFrontendAPI.addExtensions([null as never, { startPage: 'ext://a/', name: '' }]);
  await expect.poll(() => startFrames().length).toBe(1);
  expect(errors).toHaveBeenCalledExactlyOnceWith('Skipping extension with invalid URL: ');
});

test('an extension that the host cannot prepare is not let in, and the next one is', async () => {
  Velsor.extensionServer.initExtensions();
  inject.mockImplementationOnce(() => {
    throw new Error('No');
  });
  await register('ext://a/', 'ext://b/');
  knock('ext://a');
  knock(location.origin);
  knock('ext://c', 'something else');
  expect(await ask(knock('ext://b'), { command: 'getConsoleMessages' })).toEqual([]);
  expect(errors.mock.calls.flat()).toEqual([
    'Failed to initialize extension ext://a/:Error: No',
    'Ignoring unauthorized client request from ext://a',
  ]);
});

test('commits count as saved while an extension listens for them', async () => {
  const file = addFile('http://shop.test/cart.js', 'old');
  file.addRevision('new');
  Velsor.extensionServer.initExtensions();
  await register('ext://a/');
  expect(file.hasUnsavedCommittedChanges()).toBe(true);
  knock('ext://a').postMessage({ command: 'subscribe', type: 'resourceContentCommitted' });
  await expect.poll(() => file.hasUnsavedCommittedChanges()).toBe(false);
});
