import { createChild } from '../../foundation/page/elements.ts';
import { keyOfIdentifier } from '../../foundation/page/keys.ts';
import { experimentsSettings } from '../../foundation/settings/experiments.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { NetworkAgent } from '../../protocol/agents.ts';
import { isForwardedKey } from '../messages.ts';
import type { ExtensionPages } from '../server/extension-pages.ts';
import type { Handlers } from '../server/extension-request.ts';
import { ExtensionStatus } from '../server/extension-status.ts';
import { Fields } from '../server/fields.ts';
import { ExtensionView } from '../views/extension-view.ts';

/** What HTTP allows as the name of a header. */
const httpToken = /^[\w!#$%&'*+.^`|~-]+$/;

/**
 * Reloads and request headers of the inspected page; style sheets and keys of the front-end itself. Headers and user
 * agent stay as an extension has set them while one of its pages is there: afterwards nobody could withdraw them.
 */
export function inspectedPageHandlers(pages: ExtensionPages) {
  /** By origin and lower-case name, as they were written. A header that was withdrawn keeps its place. */
  const extraHeaders = new Map<string, Map<string, [name: string, value: unknown]>>();
  const sendHeaders = () => {
    // Of two extensions that set one header, the one that came later wins.
    const all = new Map(
      [...extraHeaders.values()]
        .flatMap(ofOrigin => [...ofOrigin])
        .filter(([, [, value]]) => typeof value === 'string'),
    );
    const headers = Object.fromEntries(all.values());
    NetworkAgent.setExtraHTTPHeaders(headers, logFailure('the request headers could not be changed'));
  };
  /** The origin that has set the user agent last, unless it is as the user has it. */
  let userAgentOwner: string | undefined;
  const sendUserAgent = (userAgent = Velsor.overridesSupport.userAgentInForce()) =>
    NetworkAgent.setUserAgentOverride(userAgent, logFailure('the user agent could not be changed'));

  return {
    _onReload(request) {
      const options = new Fields(request.optional('options', 'object') ?? {});
      const userAgent = options.optional('userAgent', 'string');
      const ignoreCache = options.flag('ignoreCache');
      const script = options.optional('injectedScript', 'string');
      const preprocessor = options.optional('preprocessingScript', 'string');
      sendUserAgent(userAgent);
      userAgentOwner = userAgent === undefined ? undefined : request.origin;
      pages.whenAllGone(request.origin, sendUserAgent, () => {
        if (userAgentOwner === request.origin) sendUserAgent();
      });
      // The script may end in a line comment.
      const onLoad = script ? `(function(){${script}\n})()` : undefined;
      Velsor.resourceTreeModel.reloadPage(ignoreCache, onLoad, preprocessor);
      return ExtensionStatus.OK();
    },

    _onAddRequestHeaders(request) {
      request.required('extensionId', 'string');
      const headers = Object.entries(request.required('headers', 'object'));
      for (const [name, value] of headers) {
        if (!httpToken.test(name)) return ExtensionStatus.E_BADARG('headers', name);
        if (typeof value === 'string' && /[\r\n]/.test(value)) return ExtensionStatus.E_BADARG(name, value);
      }
      const own = extraHeaders.get(request.origin) ?? new Map();
      extraHeaders.set(request.origin, own);
      for (const header of headers) own.set(header[0].toLowerCase(), header);
      sendHeaders();
      pages.whenAllGone(request.origin, extraHeaders, () => {
        own.clear();
        sendHeaders();
      });
      return undefined;
    },

    _onApplyStyleSheet(request) {
      const text = request.required('styleSheet', 'string');
      if (experimentsSettings.applyCustomStylesheet.isEnabled())
        createChild(document.head, 'style').textContent = text;
    },

    _onForwardKeyboardEvent(request) {
      const type = request.required('eventType', 'string');
      const identifier = request.required('keyIdentifier', 'string');
      const init = {
        location: request.optional('location', 'number'),
        ctrlKey: request.flag('ctrlKey'),
        altKey: request.flag('altKey'),
        shiftKey: request.flag('shiftKey'),
        metaKey: request.flag('metaKey'),
      };
      if ((type !== 'keydown' && type !== 'keypress') || !isForwardedKey(identifier, init)) return;
      const key = keyOfIdentifier(identifier, init.shiftKey);
      const event = new KeyboardEvent(type, { ...init, ...key, bubbles: true, cancelable: true });
      // Only there can the user have pressed it. Panels leave alone what such a page may have done with the key itself.
      ExtensionView.frameWithFocus(request.origin)?.dispatchEvent(event);
    },
  } satisfies Partial<Handlers>;
}

/** For the reply to an order of which the extension hears nothing. */
function logFailure(failure: string) {
  return (error: string | null) => {
    if (error) ExtensionStatus.E_FAILED(`${failure}: ${error}`);
  };
}
