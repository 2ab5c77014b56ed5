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
const candidates = /[\w$\-+*'=|/\\(){}[\]^%@&#~,:;.!?]+/g;

/** They may stand in an address, but at its end they belong to the sentence around it. */
const notAtTheEnd = `')}[],:;.!?`;

/** The least number of characters in an address after its prefix ("http://", "data:", "www."). */
const minLength = 3;

/** Finds "://" first and looks back from there: read forwards, a long word would be tried at every letter. */
const firstScheme = /:\/\/(?<=([a-z][a-z\d+.-]{2,}):\/\/)/i;

/** Scheme, name and password, host and port: the first number behind the host is no line. */
const authority = /^[a-z][a-z\d+.-]*:\/\/(?:[^/?#@]*@)?(?:\[[^\]/?#]*\]|[^:/?#]*)(?::\d+)?/i;

/** In the order of the text. Takes time in proportion to its length, whatever it holds. */
export function* urlsInText(text: string): Generator<FoundURL> {
  for (const { 0: candidate, index } of text.matchAll(candidates)) {
    let end = candidate.length;
    while (end && notAtTheEnd.includes(candidate[end - 1])) end--;
    const start = findStart(candidate, end - minLength);
    if (start !== undefined) yield describe(candidate.slice(start, end), index + start);
  }
}

/** Where the first address begins whose prefix ends at `lastPrefixEnd` or before. */
function findStart(candidate: string, lastPrefixEnd: number): number | undefined {
  const starts = ['data:', 'www.'].flatMap(prefix => {
    const start = candidate.indexOf(prefix);
    return start >= 0 && start + prefix.length <= lastPrefixEnd ? [start] : [];
  });
  const scheme = firstScheme.exec(candidate);
  if (scheme && scheme.index + scheme[0].length <= lastPrefixEnd)
    starts.push(scheme.index - scheme[1].length);
  return starts.length ? Math.min(...starts) : undefined;
}

function describe(title: string, start: number): FoundURL {
  const url = title.startsWith('www.') ? `http://${title}` : title;
  const afterAuthority = authority.exec(url)?.[0].length ?? 0;
  const place = /:(\d+)(?::(\d+))?$/.exec(url.slice(afterAuthority));
  if (!place) return { start, title, url };
  const found: FoundURL = { start, title, url: url.slice(0, afterAuthority + place.index) };
  found.lineNumber = Number(place[1]) - 1;
  if (place[2]) found.columnNumber = Number(place[2]) - 1;
  return found;
}
