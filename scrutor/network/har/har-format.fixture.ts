/** What a reader of the format relies on: the kind of every member that must be there. */
type Shape = { [member: string]: 'string' | 'number' | 'boolean' | 'date' | Shape | [Shape] };
const pair: Shape = { name: 'string', value: 'string' };
const archive: Shape = {
  log: {
    version: 'string',
    creator: { name: 'string', version: 'string' },
    pages: [{ startedDateTime: 'date', id: 'string', title: 'string', pageTimings: {} }],
    entries: [
      {
        startedDateTime: 'date',
        time: 'number',
        request: {
          method: 'string',
          url: 'string',
          httpVersion: 'string',
          cookies: [pair],
          headers: [pair],
          queryString: [pair],
          headersSize: 'number',
          bodySize: 'number',
        },
        response: {
          status: 'number',
          statusText: 'string',
          httpVersion: 'string',
          cookies: [pair],
          headers: [pair],
          content: { size: 'number', mimeType: 'string' },
          redirectURL: 'string',
          headersSize: 'number',
          bodySize: 'number',
        },
        cache: {},
        timings: { send: 'number', wait: 'number', receive: 'number' },
      },
    ],
  },
};

/** Where an archive breaks HAR 1.2: the paths of members that are absent or of another kind. */
export function harFaults(har: unknown): string[] {
  return faultsOf(har, archive);
}

function faultsOf(value: unknown, shape: Shape[string] | Shape, path = ''): string[] {
  if (Array.isArray(shape)) {
    if (!Array.isArray(value)) return [path];
    return value.flatMap((item, index) => faultsOf(item, shape[0], `${path}[${index}]`));
  }
  if (shape === 'date') return Number.isNaN(Date.parse(String(value))) ? [path] : [];
  if (typeof shape === 'string') return typeof value === shape ? [] : [path];
  if (typeof value !== 'object' || !value) return [path];
  const record = value as Record<string, unknown>;
  return Object.entries(shape).flatMap(([name, member]) => faultsOf(record[name], member, `${path}.${name}`));
}
