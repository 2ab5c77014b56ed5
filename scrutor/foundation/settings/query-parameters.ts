/** A parameter without "=" is there, without a value. */
export type QueryParameters = Record<string, string | undefined>;

/**
 * Values stay as they were written, percent signs included, and end at a second "=". The record has no
 * prototype, so every name is an ordinary key; ask for presence with `in`.
 */
export function parseQueryParameters(query: string): QueryParameters {
  const parameters: QueryParameters = Object.create(null);
  const text = query.replace(/^\?/, '');
  if (!text) return parameters;
  for (const part of text.split('&')) {
    const [name, value] = part.split('=');
    parameters[name] = value;
  }
  return parameters;
}

/** The parameters of this page's address. */
export const queryParamsObject = parseQueryParameters(location.search);
