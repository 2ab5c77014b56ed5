import { withLineFeeds } from '../../foundation/text/text.ts';

/** Whether the text is that of the code, which may have more comments for the debugger at its end. */
export function isSameCode(text: string, code: string): boolean {
  if (!code.startsWith(text)) return false;
  const rest = code.slice(text.length).split('\n');
  return rest.every(line => /^(\/[/*][@#]\s|$)/.test(line.trim()));
}

/** Compilers write their own line ends, and leave out what stands around the text. */
export function withPlainEnds(text: string): string {
  return withLineFeeds(text)
    .replace(/^\uFEFF/, '')
    .trimEnd();
}
