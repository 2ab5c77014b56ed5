import { createElementWithClass } from '../../foundation/page/elements.ts';
import { isWebAddress, sanitizeHref } from '../../host/links.ts';
import { isRecord, numberOf } from '../../protocol/foreign.ts';
import { linkifyResourceAsNode } from '../../ui/link/links.ts';

/** What a line of a report shows. */
export type AuditValue = string | number | boolean | Node | DeferredValue | FormatterRecord | AuditValue[];

/** Called when its line is shown. */
export type DeferredValue = () => Node | string;

/** A piece of a line as plain data, in which form extensions send theirs. */
export interface FormatterRecord {
  type: string;
  arguments: unknown[];
}

/** Formatters by the type of their records. The arguments are foreign. */
export type FormatterTable<This> = Readonly<Record<string, (this: This, ...args: unknown[]) => Node>>;

export class AuditFormatters {
  static readonly Registry: FormatterTable<void> = {
    text: text => document.createTextNode(String(text)),

    snippet(text) {
      const block = createElementWithClass('div', 'source-code');
      block.textContent = String(text ?? '');
      return block;
    },

    concat(...values) {
      const span = document.createElement('span');
      for (const value of values) span.append(auditFormatters.apply(value));
      return span;
    },

    url(address, displayText, allowExternalNavigation) {
      const url = String(address ?? '');
      const link = document.createElement('a');
      const href = sanitizeHref(url);
      if (href) link.href = href;
      link.title = url;
      link.textContent = String(displayText || url);
      if (allowExternalNavigation && isWebAddress(url)) {
        link.target = '_blank';
        link.rel = 'noopener';
      }
      return link;
    },

    resourceLink: (url, line) =>
      linkifyResourceAsNode(String(url ?? ''), numberOf(line, undefined), 'console-message-url'),
  };

  /** The node that shows an `AuditValue`. Throws for anything else. */
  apply(value: unknown): Node {
    const { Registry } = AuditFormatters;
    if (['string', 'number', 'boolean'].includes(typeof value)) return Registry.text.call(undefined, value);
    if (value instanceof Node) return value;
    if (typeof value === 'function') return this.apply(value());
    if (Array.isArray(value)) return Registry.concat.apply(undefined, value);
    if (isRecordOf(Registry, value)) return Registry[value.type].apply(undefined, value.arguments);
    throw new Error(`Invalid value or formatter: ${typeof value}${JSON.stringify(value)}`);
  }

  /** Makes nodes of the records that this table knows, now; all else is left, unchecked, for `apply`. */
  partiallyApply<This>(formatters: FormatterTable<This>, thisArgument: This, value: unknown): AuditValue {
    if (Array.isArray(value)) return value.map(part => this.partiallyApply(formatters, thisArgument, part));
    if (isRecordOf(formatters, value)) return formatters[value.type].apply(thisArgument, value.arguments);
    return value as AuditValue;
  }
}

export const auditFormatters = new AuditFormatters();

function isRecordOf(formatters: object, value: unknown): value is FormatterRecord {
  return (
    isRecord(value) &&
    typeof value.type === 'string' &&
    Object.hasOwn(formatters, value.type) &&
    Array.isArray(value.arguments)
  );
}
