import { SourceRange } from '../../../foundation/text/text-range.ts';

/** Characters that cannot be seen, or that turn the text around, with the names under which they are shown. */
const MappedCharToEntity = new Map([
  ['\u00a0', 'nbsp'],
  ['\u2002', 'ensp'],
  ['\u2003', 'emsp'],
  ['\u2009', 'thinsp'],
  ['\u200a', '#8202'],
  ['\u200b', '#8203'],
  ['\u200c', 'zwnj'],
  ['\u200d', 'zwj'],
  ['\u200e', 'lrm'],
  ['\u200f', 'rlm'],
  ['\u202a', '#8234'],
  ['\u202b', '#8235'],
  ['\u202c', '#8236'],
  ['\u202d', '#8237'],
  ['\u202e', '#8238'],
]);

const invisible = new RegExp(`[${[...MappedCharToEntity.keys()].join('')}]`, 'g');

/** The elements in whose text a parser decodes no entity. */
const rawTextNames = 'script|style|xmp|iframe|noembed|noframes|noscript|plaintext';
const rawTextName = new RegExp(`^(?:${rawTextNames})$`, 'i');
const restOfTag = '(?:"[^"]*"|[^">])*>';

/** Cuts markup into comments, raw-text elements (opening tag and text), other opening tags, and what lies between. */
const markupPiece = new RegExp(
  [
    '(?<comment><!--.*?(?:-->|$))',
    `(?<tag><(?<name>${rawTextNames})(?=[\\s/>])${restOfTag})(?<rawText>.*?(?:</\\k<name>(?=[\\s/>])|$))`,
    `<[a-z]${restOfTag}`,
    '[^<]+',
  ].join('|'),
  'gis',
);

/** The ranges are those of the entities in the new text. */
export function convertWhitespaceToEntities(text: string): { text: string; entityRanges: SourceRange[] } {
  const entityRanges: SourceRange[] = [];
  let growth = 0;
  const converted = text.replace(invisible, (character, offset: number) => {
    const entity = `&${MappedCharToEntity.get(character)};`;
    entityRanges.push(new SourceRange(offset + growth, entity.length));
    growth += entity.length - 1;
    return entity;
  });
  return { text: converted, entityRanges };
}

/** Written between double quotes, this parses to the value again. */
export function attributeValueAsMarkup(value: string): string {
  return withEntities(value.replaceAll('&', '&amp;').replaceAll('"', '&quot;').replaceAll('\r', '&#13;'));
}

/** Shows invisible characters as entities wherever a parser makes characters of them again. */
export function markupWithEntities(html: string, parentName = ''): string {
  if (rawTextName.test(parentName)) return html;
  return html.replace(
    markupPiece,
    (piece, comment?: string, tag?: string, _name?: string, rawText?: string) => {
      if (comment) return comment;
      return tag ? withEntities(tag) + rawText : withEntities(piece);
    },
  );
}

function withEntities(text: string): string {
  return convertWhitespaceToEntities(text).text;
}
