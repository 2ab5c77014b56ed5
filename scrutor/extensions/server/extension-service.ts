/*
 * Connects the ports of extension pages with the handlers that do the work. The constructor
 * gathers the handlers of all areas into one map and hands them the state they share: client
 * objects, subscriptions, pages and request ids. An accepted port passes each message to
 * `_dispatch`, which wraps it in a request, looks up its handler and lets the request send the
 * answer. Events of the front-end go the other way, through the subscriptions.
 */
import { createChild } from '../../foundation/page/elements.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import { isRecord } from '../../protocol/foreign.ts';
import type { ExtensionDescriptor } from '../extension-server.ts';
import { auditHandlers } from '../handlers/audits.ts';
import { consoleHandlers } from '../handlers/console.ts';
import { contentHandlers } from '../handlers/content.ts';
import { evaluationHandlers } from '../handlers/evaluation.ts';
import { inspectedPageHandlers } from '../handlers/inspected-page.ts';
import { linkHandlers } from '../handlers/links.ts';
import { panelHandlers } from '../handlers/panels.ts';
import { sidebarHandlers } from '../handlers/sidebars.ts';
import { Commands, Events } from '../messages.ts';
import { ClientObjects } from './client-objects.ts';
import { ExtensionPages } from './extension-pages.ts';
import { ExtensionPort, type RegisteredExtension } from './extension-port.ts';
import { ExtensionRequest, type Handler, type Handlers } from './extension-request.ts';
import { ExtensionStatus } from './extension-status.ts';
import { buildExtensionAPIInjectedScript } from './injected-script.ts';
import { RequestIds } from './request-ids.ts';
import { Subscriptions } from './subscriptions.ts';
import { topicSources } from './topic-sources.ts';

/** What lies behind the `ExtensionServer`: it starts extensions, and carries out what their pages ask for. */
export class ExtensionService {
  /**
   * The topic sources and the content handlers must have the same instance. It has to stand before
   * `subscriptions`, as fields are initialized in their order.
   */
  private readonly _requestIds = new RequestIds();
  private readonly _pages = new ExtensionPages();
  readonly subscriptions = new Subscriptions(topicSources(this._requestIds));
  /** By command. */
  private readonly _handlers = new Map<unknown, Handler>();

  constructor() {
    const { subscriptions } = this;
    const objects = new ClientObjects();
    const handlers: Handlers = {
      _onSubscribe: request => subscriptions.subscribe(request.required('type', 'string'), request.port),
      _onUnsubscribe: request => subscriptions.unsubscribe(request.required('type', 'string'), request.port),
      ...panelHandlers(objects, subscriptions),
      ...sidebarHandlers(objects, subscriptions),
      ...evaluationHandlers(),
      ...inspectedPageHandlers(this._pages),
      ...linkHandlers(),
      ...consoleHandlers(),
      ...contentHandlers(this._requestIds),
      ...auditHandlers(objects, subscriptions),
    };
    // "Subscribe", for example, puts `_onSubscribe` under the command "subscribe". A map has no
    // inherited members that a page could name as a command.
    for (const name of Object.keys(Commands) as (keyof typeof Commands)[])
      this._handlers.set(Commands[name], handlers[`_on${name}`]);

    Velsor.resourceTreeModel.addEventListener('InspectedURLChanged', ({ data: url }) => {
      // Comes first, so that the ids have expired before any page hears of the new address.
      this._requestIds.expire();
      subscriptions.post(Events.InspectedURLChanged, url);
    });
  }

  injectAPI(origin: string, descriptor: ExtensionDescriptor, tabId: unknown): void {
    ScrutorFrontendHost.setInjectedScriptForOrigin(
      origin,
      buildExtensionAPIInjectedScript(descriptor, tabId),
    );
  }

  /**
   * The front-end becomes the parent window of the page, which is where the page posts its
   * "registerExtension".
   */
  loadStartPage(url: string): void {
    createChild(document.body, 'iframe', 'hidden').src = url;
  }

  /** For a port whose origin has been checked. */
  accept(port: MessagePort, extension: RegisteredExtension): void {
    // The origin given here is the one that every request on this port acts for, whatever its
    // messages say.
    this._pages.add(new ExtensionPort(port, extension, (message, from) => this._dispatch(message, from)));
  }

  private _dispatch(message: unknown, port: ExtensionPort): void {
    if (!isRecord(message)) return;
    const request = new ExtensionRequest(message, port);
    const handler = this._handlers.get(message.command);
    // The lookup's failure is returned within `run` too, so an unknown command is answered in the
    // same way as a handler's result or refusal.
    request.run(() => (handler ? handler(request) : ExtensionStatus.E_NOTSUPPORTED(message.command)));
  }
}
