/** An address found in a text. Line and column count from 0. */
export interface FoundURL {
  start: number;
  /** As it is written. */
  title: string;
  /** What it leads to: with a scheme, without the line and column. */
  url: string;
  lineNumber?: number;
  columnNumber?: number;
}

/** No address reaches over another character. */
const candidates = /[\p{L}\p{M}\p{N}_$\-+*'=|/\\(){}[\]^%@&#~,:;.!?]+/gu;

/** They may stand in an address, but at its end they belong to the sentence around it. */
const notAtTheEnd = `')}[],:;.!?`;

/** The least number of characters in an address after its prefix ("http://", "data:", "www."). */
const minLength = 3;

/** Finds "://" first and looks back from there: read forwards, a long word would be tried at every letter. */
const firstScheme = /:\/\/(?<=([a-z][a-z\d+.-]{2,}):\/\/)/i;

/** The end of a word is none of these prefixes. */
const firstShortPrefix = /(?:data:|www\.)(?<![\p{L}\p{M}\p{N}](?:data:|www\.))/u;

/** Scheme, name and password, host and port: the first number behind the host is no line. */
const authority = /^[a-z][a-z\d+.-]*:\/\/(?:[^/?#@]*@)?(?:\[[^\]/?#]*\]|[^:/?#]*)(?::\d+)?/i;

/**
 * In the order of the text. Takes time in proportion to its length, whatever it holds. Numbers at the end of a query
 * may be a part of it, such as a time: they are a line and column only if the address before them is known.
 */
export function* urlsInText(text: string, isKnown: (url: string) => boolean): Generator<FoundURL> {
  for (const { 0: candidate, index } of text.matchAll(candidates)) {
    let end = candidate.length;
    while (end && notAtTheEnd.includes(candidate[end - 1])) end--;
    const start = findStart(candidate, end - minLength);
    if (start !== undefined) yield describe(candidate.slice(start, end), index + start, isKnown);
  }
}

/** Where the first address begins whose prefix ends at `lastPrefixEnd` or before. */
function findStart(candidate: string, lastPrefixEnd: number): number | undefined {
  const starts: number[] = [];
  const prefix = firstShortPrefix.exec(candidate);
  if (prefix && prefix.index + prefix[0].length <= lastPrefixEnd) starts.push(prefix.index);
  const scheme = firstScheme.exec(candidate);
  if (scheme && scheme.index + scheme[0].length <= lastPrefixEnd)
    starts.push(scheme.index - scheme[1].length);
  return starts.length ? Math.min(...starts) : undefined;
}

function describe(title: string, start: number, isKnown: (url: string) => boolean): FoundURL {
  const url = title.startsWith('www.') ? `http://${title}` : title;
  const afterAuthority = authority.exec(url)?.[0].length ?? 0;
  for (const ending of [/:(\d+):(\d+)$/, /:(\d+)$/]) {
    const place = ending.exec(url.slice(afterAuthority));
    if (!place) continue;
    const address = url.slice(0, afterAuthority + place.index);
    if (/[?#]/.test(address) && !isKnown(address)) continue;
    const found: FoundURL = { start, title, url: address, lineNumber: Number(place[1]) - 1 };
    if (place[2]) found.columnNumber = Number(place[2]) - 1;
    return found;
  }
  return { start, title, url };
}
