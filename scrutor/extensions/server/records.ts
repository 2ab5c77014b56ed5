import type { TextRange } from '../../foundation/text/text-range.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { ContentProvider } from '../../network/content-provider.ts';
import { resourceForURL } from '../../network/page/url-display.ts';
import { oneOf } from '../../protocol/foreign.ts';
import type { ConsoleMessage } from '../../runtime/console/console-message.ts';
import type { SourcesPanel } from '../../sources/sources-panel.ts';
import { ConsoleSeverity, type ResourceRecord } from '../messages.ts';

export function resourceRecord(provider: ContentProvider): ResourceRecord {
  return { url: provider.contentURL(), type: provider.contentType().name() };
}

/** What an extension means by the address. The source file comes first: it has the user's changes. */
export function contentProviderFor(url: string): ContentProvider | undefined {
  return Velsor.workspace.uiSourceCodeForOriginURL(url) ?? resourceForURL(url);
}

export function consoleMessageRecord({ level, message, url, line }: ConsoleMessage) {
  return {
    ...(level && { severity: consoleSeverityOf(level) ?? ConsoleSeverity.Log }),
    text: message,
    ...(url && { url }),
    ...(line && { line }),
  };
}

export function consoleSeverityOf(value: unknown): ConsoleSeverity | undefined {
  return oneOf(value, Object.values(ConsoleSeverity));
}

/**
 * The file is that of the Sources panel, whichever view the range was selected in. Positions are those in the text that
 * the extension can read, also while the file is pretty-printed.
 */
export function sourceSelectionRecord(range: TextRange) {
  const panel = Velsor.panels?.get('sources') as SourcesPanel | undefined;
  const file = panel?.currentUISourceCode();
  const plain = (line: number, column: number) =>
    file?.formatterMapping().formattedToOriginal(line, column) ?? [line, column];
  const [startLine, startColumn] = plain(range.startLine, range.startColumn);
  const [endLine, endColumn] = plain(range.endLine, range.endColumn);
  const url = file?.uri();
  return { startLine, startColumn, endLine, endColumn, ...(url && { url }) };
}
