import { onTestFinished, vi } from 'vitest';
import { OverridesSupport } from '../emulation/model/overrides-support.ts';
import { settings } from '../foundation/settings/settings.ts';
import { Velsor } from '../foundation/velsor.ts';
import type { TestBackend } from '../network/testing.ts';
import { startWindow } from '../sources/testing.ts';
import { TimelineManager } from '../timeline/model/timeline-manager.ts';
import { HandlerRegistry } from '../ui/link/handler-registry.ts';
import type { ScrutorExtensionAPI } from './api/injected-api.ts';
import type { ServerMessage, StatusRecord } from './messages.ts';
import { ExtensionService } from './server/extension-service.ts';
import { buildExtensionAPIInjectedScript } from './server/injected-script.ts';

/** Origins that no frame can load, so that tests ask nobody. */
export const origins = ['ext://first', 'ext://second'] as const;

/** A new main window with the tabs "other" and "sources", over a page that has loaded, and a service for it. */
export function startService(): { backend: TestBackend; service: ExtensionService } {
  const backend = startWindow();
  Velsor.isInspectingDevice = () => false;
  Velsor.overridesSupport ??= new OverridesSupport();
  Velsor.timelineManager = new TimelineManager();
  Velsor.openAnchorLocationRegistry = new HandlerRegistry(settings.createSetting('test-handler', ''));
  Velsor.openAnchorLocationRegistry.registerHandler('auto', () => false);
  backend.commands.length = 0;
  spyOnLog('log');
  return { backend, service: new ExtensionService() };
}

/** Keeps that level of the browser's log quiet for this test. */
export function spyOnLog(level: 'log' | 'warn' | 'error') {
  const spy = vi.spyOn(console, level).mockImplementation(() => {});
  onTestFinished(() => spy.mockRestore());
  return spy;
}

/** A page that writes its messages itself, as one would that means harm. */
export class RawPage {
  /** All but the replies that were waited for. */
  readonly heard: ServerMessage[] = [];
  private readonly _port: MessagePort;
  private readonly _waiting = new Map<number, (result: unknown) => void>();
  private _lastRequestId = 0;

  constructor(service: ExtensionService, origin: string = origins[0], name = 'First') {
    const { port1, port2 } = new MessageChannel();
    this._port = port1;
    port1.onmessage = ({ data }) => {
      if (this._waiting.has(data.requestId)) this._waiting.get(data.requestId)!(data.result);
      else this.heard.push(data);
    };
    service.accept(port2, { origin, name });
  }

  post(message: unknown, transfer: Transferable[] = []): void {
    this._port.postMessage(message, transfer);
  }

  ask<Result = StatusRecord>(command: unknown, fields: object = {}): Promise<Result> {
    const requestId = ++this._lastRequestId;
    this.post({ command, requestId, ...fields });
    return new Promise(resolve => this._waiting.set(requestId, resolve as (result: unknown) => void));
  }

  /** The code of the answer, followed by its details. */
  async status(command: string, fields: object = {}): Promise<unknown[]> {
    const { code, details } = await this.ask(command, fields);
    return [code, ...details];
  }

  /** For a request whose answer comes later, or never: waits until the server has dealt with it. */
  async send(command: string, fields: object = {}): Promise<void> {
    this.post({ command, ...fields });
    await this.settle();
  }

  /** Waits until all that was sent has been dealt with, and all that was posted to this page has come. */
  async settle(): Promise<void> {
    await this.ask('getPageResources');
  }

  /** The values of the notifications of that topic so far. */
  async notified(topic: string): Promise<unknown[][]> {
    await this.settle();
    return this.heard.flatMap(message =>
      'arguments' in message && message.command === `notify-${topic}` ? [message.arguments] : [],
    );
  }
}

/** Runs the text that a host is given, as in a frame whose parent hands the port to `accept`. */
export function runInjectedScript(accept: (port: MessagePort) => void, tabId?: unknown) {
  const text = buildExtensionAPIInjectedScript(
    { startPage: `${origins[0]}/start.html`, name: 'First' },
    tabId,
  );
  const pageDocument = document.implementation.createHTMLDocument();
  const pageWindow = Object.assign(new EventTarget(), {
    velsor: undefined as unknown as ScrutorExtensionAPI,
    parent: {
      frames: ['first frame', 'second frame'],
      postMessage: vi.fn((_data: string, _origin: string, [port]: MessagePort[]) => accept(port)),
    },
  });
  const run = new Function('window', 'document', 'location', `return ${text}`);
  const returned: unknown = run(pageWindow, pageDocument, { hostname: 'first' })('7');
  return { velsor: pageWindow.velsor, pageWindow, pageDocument, returned };
}
