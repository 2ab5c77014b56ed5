/** The path of a file in its project. */
export function joinPath(parentPath: string, name: string): string {
  return parentPath ? `${parentPath}/${name}` : name;
}

export function splitPath(path: string): [parentPath: string, name: string] {
  const slash = path.lastIndexOf('/');
  return [path.slice(0, Math.max(slash, 0)), path.slice(slash + 1)];
}

/** In small letters; empty for a name without a dot. */
export function extensionOf(name: string): string {
  const dot = name.lastIndexOf('.');
  return dot < 0 ? '' : name.slice(dot + 1).toLowerCase();
}

/**
 * The paths in which every file query finds a match. A query is the source of a regular expression: texts with ".*" between
 * them. They are looked for one after the other, since as a whole the expression takes minutes for a name of some KB.
 */
export function pathsMatching(
  paths: readonly string[],
  fileQueries: readonly string[],
  caseSensitive: boolean,
): string[] {
  const flags = caseSensitive ? 'g' : 'gi';
  const queries = fileQueries.map(source => source.split('.*').map(text => new RegExp(text, flags)));
  return paths.filter(path => queries.every(texts => holdsInOrder(path, texts)));
}

function holdsInOrder(path: string, texts: readonly RegExp[]): boolean {
  let end = 0;
  return texts.every(text => {
    text.lastIndex = end;
    const isThere = text.test(path);
    end = text.lastIndex;
    return isThere;
  });
}
