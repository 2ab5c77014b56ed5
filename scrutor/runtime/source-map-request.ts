import type { NetworkRequest } from '../network/request/network-request.ts';

const headerName = 'X-Source-Map-Request-From';
const headerValue = 'scrutor';

/** Marks the requests that the backend makes when we ask it for a source map. */
export const sourceMapRequestHeaders = { [headerName]: headerValue };

export function hasSourceMapRequestHeader(request: NetworkRequest | undefined): boolean {
  return request?.requestHeaderValue(headerName) === headerValue;
}
