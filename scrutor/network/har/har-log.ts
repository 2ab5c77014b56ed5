import type { Creator, Log, Page } from 'har-format';
import { Velsor } from '../../foundation/velsor.ts';
import type { PageLoad } from '../network-log.ts';
import type { NetworkRequest } from '../request/network-request.ts';
import { HAREntry, harDate } from './har-entry.ts';

/** An HTTP archive (HAR 1.2) of the requests, without their bodies. */
export class HARLog {
  constructor(private readonly _requests: readonly NetworkRequest[]) {}

  /** Entry i belongs to request i. */
  build(): Log {
    return { ...this._buildHead(), entries: this._requests.map(request => new HAREntry(request).build()) };
  }

  /** All but the entries, which a long archive gets one after the other. */
  _buildHead(): Log {
    return { version: '1.2', creator: creator(), pages: this._buildPages(), entries: [] };
  }

  private _buildPages(): Page[] {
    const pageLoads = new Set<PageLoad>();
    for (const request of this._requests) {
      const pageLoad = Velsor.networkLog.pageLoadForRequest(request);
      if (pageLoad) pageLoads.add(pageLoad);
    }
    return [...pageLoads].map(convertPage);
  }
}

/** The browser's engine is the first product that its user-agent text names after the platform. */
function creator(): Creator {
  const version = /^[^(]*\([^)]*\) [^\s/]+\/(\S+)/.exec(navigator.userAgent)?.[1];
  return { name: 'Velsor', version: version ?? 'n/a' };
}

function convertPage({ id, url, startTime, contentLoadTime, loadTime }: PageLoad): Page {
  const sinceStart = (time = -1) =>
    time === -1 || startTime === -1 ? -1 : HAREntry._toMilliseconds(time - startTime);
  return {
    startedDateTime: harDate(startTime * 1000),
    id: `page_${id}`,
    title: url,
    pageTimings: { onContentLoad: sinceStart(contentLoadTime), onLoad: sinceStart(loadTime) },
  };
}
