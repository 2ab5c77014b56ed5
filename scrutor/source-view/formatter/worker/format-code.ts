import type { FormatterMappingPayload } from '../../../workspace/formatter-source-mapping.ts';
import { CSSFormattedContentBuilder } from './css-content-builder.ts';
import { CSSFormatter } from './css-formatter.ts';
import { JavaScriptFormattedContentBuilder } from './javascript/javascript-content-builder.ts';
import { JavaScriptFormatter } from './javascript/javascript-formatter.ts';

/**
 * Formats code that begins at the one offset of a document and at the other of its formatted text. The mapping
 * grows with it. Code that cannot be formatted comes back as it is and leaves the mapping alone.
 */
type FormatCode = (
  text: string,
  mapping: FormatterMappingPayload,
  originalOffset: number,
  formattedOffset: number,
  indentString: string,
) => string;

export const formatScript = guarded((text, ...target) => {
  const builder = new JavaScriptFormattedContentBuilder(text, ...target);
  new JavaScriptFormatter(text, builder).format();
  return builder.content();
});

export const formatStyleSheet = guarded((text, ...target) => {
  const builder = new CSSFormattedContentBuilder(text, ...target);
  new CSSFormatter(text, builder).format();
  return builder.content();
});

function guarded(format: FormatCode): FormatCode {
  return (text, mapping, ...rest) => {
    const { length } = mapping.original;
    try {
      return format(text, mapping, ...rest);
    } catch {
      mapping.original.length = mapping.formatted.length = length;
      return text;
    }
  };
}
