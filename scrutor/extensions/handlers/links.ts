import { Velsor } from '../../foundation/velsor.ts';
import { numberOf } from '../../protocol/foreign.ts';
import type { LinkRecord } from '../../ui/link/handler-registry.ts';
import { linkifyResourceAsNode } from '../../ui/link/links.ts';
import { Events } from '../messages.ts';
import type { ExtensionPort, RegisteredExtension } from '../server/extension-port.ts';
import type { Handlers } from '../server/extension-request.ts';
import { ExtensionStatus } from '../server/extension-status.ts';
import { contentProviderFor, resourceRecord } from '../server/records.ts';

/** Links that an extension has the front-end open, and those that it opens for the front-end. */
export function linkHandlers() {
  /** By origin, the name under which it opens links, and the pages that do. The one that came last gets them. */
  const handlers = new Map<string, { name: string; ports: ExtensionPort[] }>();

  const withdraw = (port: ExtensionPort) => {
    const { origin } = port.extension;
    const own = handlers.get(origin);
    if (!own) return;
    own.ports = own.ports.filter(other => other !== port);
    if (own.ports.length) return;
    handlers.delete(origin);
    Velsor.openAnchorLocationRegistry.unregisterHandler(own.name);
  };

  return {
    _onOpenResource(request) {
      const url = request.required('url', 'string');
      const lineNumber = numberOf(request.optional('lineNumber', 'number'), undefined);
      const link = linkifyResourceAsNode(url, lineNumber);
      return Velsor.showAnchorLocation(link) ? ExtensionStatus.OK() : ExtensionStatus.E_NOTFOUND(url);
    },

    _onSetOpenResourceHandler(request) {
      const { port, origin } = request;
      if (!request.flag('handlerPresent')) {
        withdraw(port);
        return;
      }
      const own = handlers.get(origin) ?? { name: freeNameFor(port.extension), ports: [] };
      own.ports = [...own.ports.filter(other => other !== port), port];
      handlers.set(origin, own);
      Velsor.openAnchorLocationRegistry.registerHandler(own.name, link => offerLink(own.ports.at(-1)!, link));
      port.whenGone(() => withdraw(port));
    },
  } satisfies Partial<Handlers>;
}

function freeNameFor({ name, origin }: RegisteredExtension): string {
  const isFree = name && !Velsor.openAnchorLocationRegistry.handlerNames.includes(name);
  return isFree ? name : `Extension ${origin}`;
}

/** False for an address that the inspected page has not loaded. */
function offerLink(port: ExtensionPort, { url, lineNumber }: LinkRecord): boolean {
  const provider = contentProviderFor(url);
  if (!provider) return false;
  port.post({
    command: Events.OpenResource,
    resource: resourceRecord(provider),
    ...(lineNumber !== undefined && { lineNumber: lineNumber + 1 }),
  });
  return true;
}
