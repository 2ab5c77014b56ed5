/** Start offsets of the occurrences, which do not overlap. */
export function findAll(text: string, needle: string): number[] {
  const offsets: number[] = [];
  if (!needle) return offsets;
  for (let at = text.indexOf(needle); at >= 0; at = text.indexOf(needle, at + needle.length))
    offsets.push(at);
  return offsets;
}

/** What ends a line, wherever lines are counted: as in the editor. */
const lineEnd = /\r\n?|\n/g;

export function linesOf(text: string): string[] {
  return text.split(text.includes('\r') ? lineEnd : '\n');
}

/** The same lines, each ended by a line feed. */
export function withLineFeeds(text: string): string {
  return text.includes('\r') ? text.replace(lineEnd, '\n') : text;
}

/** The offset of the last character of every line end, then the text's length: one entry a line. */
export function lineEndings(text: string): number[] {
  const endings = text.includes('\r')
    ? Array.from(text.matchAll(lineEnd), ({ 0: end, index }) => index + end.length - 1)
    : findAll(text, '\n');
  endings.push(text.length);
  return endings;
}

/** Puts a backslash before every character that occurs in `chars`. */
export function escapeCharacters(text: string, chars: string): string {
  let escaped = '';
  let copied = 0;
  for (let i = 0; i < text.length; i++) {
    if (!chars.includes(text[i])) continue;
    escaped += `${text.slice(copied, i)}\\`;
    copied = i;
  }
  return escaped + text.slice(copied);
}

/** What has a meaning of its own in a regular expression, here or at the backend. */
export const regexSpecialCharacters = '^[]{}()\\.$*+?|-,';

export function escapeForRegExp(text: string): string {
  return escapeCharacters(text, regexSpecialCharacters);
}

export function collapseWhitespace(text: string): string {
  return text.replace(/\s+/g, ' ');
}

/** At most `maxLength` long, with "…" in place of the middle. */
export function trimMiddle(text: string, maxLength: number): string {
  if (text.length <= maxLength) return text;
  const left = Math.floor(maxLength / 2);
  const right = Math.max(maxLength - left - 1, 0);
  return `${text.slice(0, left)}…${text.slice(text.length - right)}`;
}

/** At most `maxLength` long, with "…" in place of the end. */
export function trimEnd(text: string, maxLength: number): string {
  if (text.length <= maxLength) return text;
  return `${text.slice(0, Math.max(maxLength - 1, 0))}…`;
}

/** The address as it is shown: without its scheme, and without the domain when it begins with that. */
export function trimURL(url: string, baseURLDomain?: string): string {
  const rest = url.replace(/^(?:https?|file):\/\//i, '');
  if (!baseURLDomain) return rest;
  const path = rest.slice(baseURLDomain.length);
  const isOnDomain = rest.toLowerCase().startsWith(baseURLDomain.toLowerCase()) && !/^[^/:?#]/.test(path);
  return isOnDomain ? path : rest;
}

/** The first character in upper case, the rest as it is. */
export function toTitleCase(text: string): string {
  return text.slice(0, 1).toUpperCase() + text.slice(1);
}

/** By code units, the order in which files and addresses are listed. */
export function compareTo(text: string, other: string): number {
  if (text > other) return 1;
  return text < other ? -1 : 0;
}

export function removeURLFragment(url: string): string {
  const fragment = url.indexOf('#');
  return fragment < 0 ? url : url.slice(0, fragment);
}

/** Padded with no-break spaces, so that numbers stand in a column where white space collapses. */
export function numberToStringWithSpacesPadding(value: number, symbolsCount: number): string {
  return String(value).padStart(symbolsCount, '\u00a0');
}
