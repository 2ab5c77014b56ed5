import type { Setting, StoredBreakpoint } from '../../foundation/settings/settings.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { Script } from '../script.ts';

/** Before the address of a file, for lines that are counted in its pretty-printed text. */
const prettyPrefix = 'deobfuscated:';

/** Whether the file will be known again. That of a snippet's past run will not. */
export function isStorable({ url }: UISourceCode): boolean {
  return Boolean(url) && !url.startsWith(Script.snippetSourceURLPrefix);
}

/** What the breakpoints of a file are stored under: lines of the pretty-printed text are other lines. */
export function sourceFileIdOf(uri: string, isOfPrettyText: boolean): string {
  return (isOfPrettyText ? prettyPrefix : '') + uri;
}

export function readSourceFileId(id: string): { uri: string; isOfPrettyText: boolean } {
  const isOfPrettyText = id.startsWith(prettyPrefix);
  return { uri: isOfPrettyText ? id.slice(prettyPrefix.length) : id, isOfPrettyText };
}

/** Without those that are no breakpoints. Of two for one line the later one counts. */
export function readBreakpoints(setting: Setting<StoredBreakpoint[]>): StoredBreakpoint[] {
  const items = setting.get().filter(isStoredBreakpoint);
  return [...new Map(items.map(item => [`${item.sourceFileId}:${item.lineNumber}`, item])).values()];
}

function isStoredBreakpoint(item: StoredBreakpoint | null): boolean {
  return (
    typeof item?.sourceFileId === 'string' &&
    Number.isSafeInteger(item.lineNumber) &&
    item.lineNumber >= 0 &&
    typeof item.condition === 'string' &&
    typeof item.enabled === 'boolean'
  );
}
