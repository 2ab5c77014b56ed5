import { Piece } from '../foundation/piece.ts';
import { safely } from '../foundation/safely.ts';
import { sanitizeHref } from '../host/links.ts';
import { listOf, recordOf, textOf } from '../protocol/foreign.ts';
import type { ExtensionService } from './server/extension-service.ts';

declare module '../foundation/velsor.ts' {
  interface VelsorNamespace {
    extensionServer: ExtensionServer;
  }
}

export interface ExtensionDescriptor {
  startPage: string;
  /** May be empty. */
  name: string;
}

/** A global of hosts that have extensions. It answers, when it likes, through `ScrutorFrontendAPI.addExtensions`. */
interface ExtensionRegistry {
  getExtensionsAsync(): void;
}

/**
 * The door for extensions: it knows whose pages may come in. An extension is an origin that the host has named,
 * and may read the traffic and run scripts in the inspected page; nobody else gets an answer. All that serves
 * them is fetched when the first is added.
 */
export class ExtensionServer {
  /** What the host knows the inspected page by; pages of origins that are added afterwards are told. */
  inspectedTabId: unknown;

  /** By origin, the name of the first extension that came from there. */
  private readonly _registeredExtensions = new Map<string, string>();
  /** There is a list only until the models are there. */
  private _pendingExtensions: ExtensionDescriptor[] | undefined = [];
  private _service: ExtensionService | undefined;
  private readonly _servicePiece = new Piece(async () => {
    const { ExtensionService } = await import('./server/extension-service.ts');
    this._service = new ExtensionService();
    return this._service;
  });

  constructor() {
    window.addEventListener('message', event => this._onWindowMessage(event));
    const addExtension = (startPage: string, name: string) => this.addExtensions([{ startPage, name }]);
    Object.assign(window, { addExtension });
  }

  /** Needs the models, and the tabs of the main window. */
  initExtensions(): void {
    const pending = this._pendingExtensions ?? [];
    this._pendingExtensions = undefined;
    this.addExtensions(pending);
    const host = globalThis as { ScrutorExtensionRegistry?: ExtensionRegistry };
    // Start-up goes on without the extensions of a host that fails.
    safely(() => host.ScrutorExtensionRegistry?.getExtensionsAsync());
  }

  addExtensions(descriptors: ExtensionDescriptor[]): void {
    for (const given of listOf(descriptors)) {
      const { startPage, name } = recordOf<ExtensionDescriptor>(given);
      const descriptor = { startPage: textOf(startPage), name: textOf(name) };
      if (this._pendingExtensions) this._pendingExtensions.push(descriptor);
      else this._setUp(descriptor);
    }
  }

  hasExtensions(): boolean {
    return this._registeredExtensions.size > 0;
  }

  hasSubscribers(topic: string): boolean {
    return this._service?.subscriptions.hasSubscribers(topic) ?? false;
  }

  private _setUp(descriptor: ExtensionDescriptor): void {
    const { startPage, name } = descriptor;
    const origin = originOf(startPage);
    if (!origin) {
      console.error(`Skipping extension with invalid URL: ${startPage}`);
      return;
    }
    const fail = (error: unknown) => console.error(`Failed to initialize extension ${startPage}:${error}`);
    const start = (service: ExtensionService) => {
      try {
        if (!this._registeredExtensions.has(origin)) {
          service.injectAPI(origin, descriptor, this.inspectedTabId);
          this._registeredExtensions.set(origin, name);
        }
        service.loadStartPage(startPage);
      } catch (error) {
        fail(error);
      }
    };
    this._servicePiece.use(start, () => fail('the server could not be loaded'));
  }

  private _onWindowMessage({ data, origin, ports: [port] }: MessageEvent): void {
    if (data !== 'registerExtension' || !port) return;
    const name = this._registeredExtensions.get(origin);
    if (name !== undefined) this._service!.accept(port, { origin, name });
    else if (origin !== location.origin) console.error(`Ignoring unauthorized client request from ${origin}`);
  }
}

/** As the browser will report it of the page's messages. None for an address that no frame may load. */
function originOf(page: string): string | undefined {
  if (!sanitizeHref(page) || !URL.canParse(page)) return undefined;
  const { origin } = new URL(page);
  // A scheme of the host's own has an origin for the host only.
  return origin === 'null' ? /([^:]+:\/\/[^/]*)\//.exec(page)?.[1] : origin;
}
