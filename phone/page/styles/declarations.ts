import { type CssNode, parse } from 'css-tree';
import { refuse } from '../domain.ts';
import { isCustom, isValid } from './properties.ts';

/** A "block" here is the text between a rule's braces, or that of a `style` attribute. */
export interface Declaration {
  /** In lower case, unless it is a custom property. */
  name: string;
  /** Without the priority. */
  value: string;
  isImportant: boolean;
  /** It stands in a comment of its own. */
  isDisabled: boolean;
  isValid: boolean;
  /** In the block, with the semicolon. */
  start: number;
  end: number;
}

export function parseDeclarations(block: string): Declaration[] {
  const comments: { text: string; start: number; end: number }[] = [];
  const nodes = nodesOf(block, (text, start, end) => comments.push({ text, start, end }));
  const spans = nodes.map(({ loc }) => ({ start: loc!.start.offset, end: loc!.end.offset }));
  const declarations = nodes.flatMap((node, index) => declarationOf(node, block, spans[index]));

  for (const { text, start, end } of comments) {
    if (spans.some(span => span.start <= start && start < span.end)) continue;
    const [inner, ...more] = nodesOf(text);
    const [declaration] = inner && !more.length ? declarationOf(inner, block, { start, end }) : [];
    // A remark may have a colon too.
    if (declaration && (declaration.isValid || /;\s*$/.test(text)))
      declarations.push({ ...declaration, isDisabled: true });
  }
  return declarations.sort((a, b) => a.start - b.start);
}

/** The block with this text in the place of a declaration, or ahead of it. Past the last one it is added. */
export function withText(block: string, index: number, typed: string, overwrite: boolean): string {
  const text = terminated(checkBlock(typed).trim());
  const declarations = parseDeclarations(block);
  const [first, last, old] = [declarations[0], declarations.at(-1), declarations[index]];
  if (old && overwrite) {
    const [before, after] = [block.slice(0, old.start), block.slice(old.end)];
    if (text) return before + text + after;
    return before ? before.trimEnd() + after : after.trimStart();
  }
  if (!text) return block;
  if (!last) return (block.includes('\n') ? `\n  ${text}` : text) + block;

  const gap = /\n[ \t]*$/.exec(block.slice(0, first.start))?.[0] ?? ' ';
  if (old) return block.slice(0, old.start) + text + gap + block.slice(old.start);
  const lastText = terminated(block.slice(last.start, last.end));
  return block.slice(0, last.start) + lastText + gap + text + block.slice(last.end);
}

export function withToggled(block: string, index: number, disable: boolean): string {
  const { start, end, isDisabled } =
    parseDeclarations(block)[index] ?? refuse('No declaration at this place');
  if (isDisabled === disable) return block;
  const text = block.slice(start, end);
  if (!disable) return withText(block, index, text.slice('/*'.length, text.lastIndexOf('*/')), true);
  if (text.includes('*/')) refuse('A comment cannot hold a comment');
  return withText(block, index, `/* ${terminated(text)} */`, true);
}

/** Refuses what is not whole declarations: an open bracket, string or comment would swallow the rules after it. */
export function checkBlock(block: string): string {
  // What follows the block has to be read as if the block were not there: one more declaration, one more rule.
  const followed = `${block};x:y`;
  const nodes = nodesOf(followed);
  const rule = `a{${followed}}`;
  const sheet = parse(`${rule}b{}`, { parseValue: false, positions: true });
  const isWhole =
    nodes.every(({ type }) => type === 'Declaration') &&
    nodes.at(-1)?.loc?.start.offset === block.length + 1 &&
    sheet.type === 'StyleSheet' &&
    sheet.children.first?.loc?.end.offset === rule.length;
  return isWhole ? block : refuse('These are no whole declarations');
}

function nodesOf(block: string, onComment?: (text: string, start: number, end: number) => void): CssNode[] {
  const list = parse(block, {
    context: 'declarationList',
    positions: true,
    parseValue: false,
    onComment: (text, { start, end }) => onComment?.(text, start.offset, end.offset),
  });
  return list.type === 'DeclarationList' ? list.children.toArray() : [];
}

function declarationOf(node: CssNode, block: string, span: { start: number; end: number }): Declaration[] {
  if (node.type !== 'Declaration' || node.value.type !== 'Raw') return [];
  const name = isCustom(node.property) ? node.property : node.property.toLowerCase();
  const value = node.value.value.trim();
  // The parser takes any word after the "!", and gives those that it does not know as they stand.
  const priority = typeof node.important === 'string' ? node.important : '';
  const end = block.slice(0, span.end).trimEnd().length;
  return [
    {
      name,
      value,
      isImportant: Boolean(node.important),
      isDisabled: false,
      isValid: /^(important)?$/i.test(priority) && isValid(name, value),
      start: span.start,
      end: end + (/^\s*;/.exec(block.slice(end))?.[0].length ?? 0),
    },
  ];
}

/** A comment that stands alone needs no semicolon. */
function terminated(text: string): string {
  return /^$|;$|^\/\*.*\*\/$/s.test(text) ? text : `${text};`;
}
