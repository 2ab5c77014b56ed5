const clock = String.raw`(?<time>\d\d?:\d\d:\d\d)`;

const forms = [
  // "Sun, 06 Nov 1994 08:49:37 GMT" and "Sunday, 06-Nov-94 08:49:37 GMT"
  String.raw`(?<day>\d\d?)[ -](?<month>[a-z]{3})[ -](?<year>\d{4}|\d\d) ${clock}`,
  // "Sun Nov  6 08:49:37 1994"
  String.raw`(?<month>[a-z]{3}) +(?<day>\d\d?) ${clock} (?<year>\d{4})`,
].map(form => new RegExp(String.raw`^\s*(?:[a-z]+,? +)?${form}(?: +(?<zone>[a-z]{2,3}|[+-]\d{4}))?`, 'i'));

/**
 * Milliseconds since 1970, or none for a text that has none of HTTP's three forms. `Date.parse` alone would read
 * "0" as the year 2000, and a time without a zone as the viewer's own.
 */
export function parseHTTPDate(text: string | undefined): number | undefined {
  if (!text) return undefined;
  const parts = (forms[0].exec(text) ?? forms[1].exec(text))?.groups;
  if (!parts) return undefined;
  const { day, month, year, time, zone = 'GMT' } = parts;
  const moment = Date.parse(`${day} ${month} ${year} ${time} ${zone}`);
  return Number.isNaN(moment) ? undefined : moment;
}
