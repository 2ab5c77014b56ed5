/*
 * Chooses by MIME type how a text is formatted; whatever is neither HTML nor CSS is taken for a
 * script.
 */
import { formatScript, formatStyleSheet } from './format-code.ts';
import { HTMLFormatter } from './html-formatter.ts';
import type { FormatParams, FormattedContent } from './messages.ts';

/** Always has an answer: a text that cannot be formatted is its own. */
export function format({ mimeType, content, indentString }: FormatParams): FormattedContent {
  const indent = indentString || '    ';
  if (mimeType === 'text/html') {
    try {
      return new HTMLFormatter(indent).format(content);
    } catch {
      // Scripts and style sheets inside catch their own failures; this is for the markup, whose
      // half-filled mapping is dropped.
      return { content, mapping: { original: [0], formatted: [0] } };
    }
  }
  const mapping = { original: [0], formatted: [0] };
  const formatCode = mimeType === 'text/css' ? formatStyleSheet : formatScript;
  return { content: formatCode(content, mapping, 0, 0, indent), mapping };
}
