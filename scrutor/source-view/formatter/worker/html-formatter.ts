import { createTokenizer } from '../../editor/language/tokenizer.ts';
import { formatScript, formatStyleSheet } from './format-code.ts';
import type { FormattedContent } from './messages.ts';

/** Formats the scripts and style sheets of a document and leaves its markup as it is. */
export class HTMLFormatter {
  private _text = '';
  private _content = '';
  private _mapping: FormattedContent['mapping'] = { original: [0], formatted: [0] };
  /** What is before it has been written. */
  private _position = 0;

  constructor(private readonly _indentString: string) {}

  format(text: string): FormattedContent {
    this._text = text;
    let isOpening = false;
    createTokenizer('text/html')(withPlainTags(text), ({ text, type, offset }) => {
      if (type !== 'xml-tag') return;
      if (text === '<script' || text === '<style') {
        isOpening = true;
      } else if (text === '>' && isOpening) {
        isOpening = false;
        this._startBody(offset + 1);
      } else if (text === '</script') {
        this._endBody(offset, formatScript);
      } else if (text === '</style') {
        this._endBody(offset, formatStyleSheet);
      }
    });
    this._content += text.slice(this._position);
    return { content: this._content, mapping: this._mapping };
  }

  private _startBody(offset: number): void {
    this._content += `${this._text.slice(this._position, offset)}\n`;
    this._resumeAt(offset);
  }

  private _endBody(offset: number, format: typeof formatScript): void {
    const body = this._text.slice(this._position, offset);
    if (!body) return;
    this._content += format(body, this._mapping, this._position, this._content.length, this._indentString);
    this._resumeAt(offset);
  }

  private _resumeAt(offset: number): void {
    this._position = offset;
    this._mapping.original.push(offset);
    this._mapping.formatted.push(this._content.length);
  }
}

/**
 * The grammar sees the ends of scripts and style sheets in small letters and without blanks only. Whatever is
 * before and after them keeps its place.
 */
function withPlainTags(text: string): string {
  const isTag = /<\/?(?:script|style)\b/gi;
  return text.replace(isTag, tag => tag.toLowerCase()).replace(/(<\/(?:script|style))(\s+)>/g, '$1>$2');
}
