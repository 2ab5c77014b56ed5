import type { Log } from 'har-format';
import { Velsor } from '../../foundation/velsor.ts';
import { runInSlices } from '../../host/slices.ts';
import type { Body } from '../../network/body/body.ts';
import type { ContentProvider } from '../../network/content-provider.ts';
import { HAREntry } from '../../network/har/har-entry.ts';
import { HARLog } from '../../network/har/har-log.ts';
import { forAllResources, resourceForURL } from '../../network/page/url-display.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import { projectTypes } from '../../workspace/project-delegate.ts';
import { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { ContentRecord, ResourceRecord } from '../messages.ts';
import type { ExtensionRequest, Handlers } from '../server/extension-request.ts';
import { ExtensionStatus, statusOf } from '../server/extension-status.ts';
import { contentProviderFor, resourceRecord } from '../server/records.ts';
import type { RequestIds } from '../server/request-ids.ts';

/** The exchanges of the log and the files of the inspected page. */
export function contentHandlers(requestIds: RequestIds) {
  return {
    _onGetHAR(request) {
      runInSlices(buildArchive(requestIds), log => request.answer(log));
    },

    _onGetRequestContent(request) {
      const id = request.required('id', 'number');
      const exchange = requestIds.requestFor(id);
      if (!exchange) return ExtensionStatus.E_NOTFOUND(id);
      // It may never end, and the page would wait for it with all others.
      const mayComeNever = !exchange.finished && exchange.type !== resourceTypes.WebSocket;
      if (mayComeNever) return ExtensionStatus.E_FAILED('the exchange has not finished');
      return sendContent(request, exchange);
    },

    _onGetPageResources() {
      const records = new Map<string, ResourceRecord>();
      const add = (provider: ContentProvider) => {
        if (!records.has(provider.contentURL())) records.set(provider.contentURL(), resourceRecord(provider));
      };
      for (const file of Velsor.workspace.uiSourceCodesForProjectType(projectTypes.Network)) add(file);
      forAllResources(add);
      return [...records.values()];
    },

    _onGetResourceContent(request) {
      const url = request.required('url', 'string');
      const provider = contentProviderFor(url);
      return provider ? sendContent(request, provider) : ExtensionStatus.E_NOTFOUND(url);
    },

    _onSetResourceContent(request) {
      const url = request.required('url', 'string');
      const content = request.required('content', 'string');
      const commit = request.flag('commit');
      const file = Velsor.workspace.uiSourceCodeForOriginURL(url);
      if (!file?.isEditable()) {
        return file || resourceForURL(url)
          ? ExtensionStatus.E_NOTSUPPORTED('Resource is not editable')
          : ExtensionStatus.E_NOTFOUND(url);
      }
      // The user must be able to go on with a draft, and to save it. A commit is formatted in its turn.
      if (!commit) file.setFormatted(false);
      file.setWorkingCopy(content);
      return commit ? file.commitToPage(error => request.answer(statusOf(error))) : ExtensionStatus.OK();
    },
  } satisfies Partial<Handlers>;
}

/** Of the log as it is when this begins. */
function* buildArchive(requestIds: RequestIds): Generator<void, Log> {
  const requests = [...Velsor.networkLog.requests];
  const log = new HARLog(requests)._buildHead();
  for (const request of requests) {
    log.entries.push(Object.assign(new HAREntry(request).build(), { _requestId: requestIds.idOf(request) }));
    yield;
  }
  return log;
}

/**
 * A source file has no `contentEncoded`: it holds text, however that has come. What is not saved yet belongs to it, lest
 * an extension that changes a part of the text and sets it again drops the rest. That the user has it pretty-printed
 * does not change it.
 */
function sendContent(
  request: ExtensionRequest,
  provider: ContentProvider & Partial<Pick<Body, 'content' | 'contentEncoded'>>,
): void {
  provider.requestContent(shown => {
    // An exchange gives null for an empty body that it has already.
    const content =
      provider instanceof UISourceCode ? provider.presentText() : (shown ?? provider.content ?? null);
    const encoding = content !== null && provider.contentEncoded ? 'base64' : '';
    request.answer({ encoding, content } satisfies ContentRecord);
  });
}
