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

/** The paths in which every file query, the source of a regular expression, finds a match. */
export function pathsMatching(
  paths: readonly string[],
  fileQueries: readonly string[],
  caseSensitive: boolean,
): string[] {
  const expressions = fileQueries.map(source => new RegExp(source, caseSensitive ? '' : 'i'));
  return paths.filter(path => expressions.every(expression => expression.test(path)));
}
