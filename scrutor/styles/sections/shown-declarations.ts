import { CSSMetadata } from '../../css/css-metadata.ts';
import { CSSProperty } from '../../css/records/css-property.ts';
import type { CSSStyleDeclaration } from '../../css/records/css-style-declaration.ts';

/** The declarations as they stand in the sheet, without those that the engine has derived from them. */
export function writtenDeclarations(style: CSSStyleDeclaration): CSSProperty[] {
  return style.allProperties.filter(property => !property.styleBased);
}

/**
 * For a style without a text, of which the engine lists every longhand. Those that a shorthand stands for are left
 * out, and a shorthand that only the engine's table knows is made in the place of its first longhand.
 */
export function foldedDeclarations(style: CSSStyleDeclaration): CSSProperty[] {
  const made = new Set<string>();
  return style.allProperties.flatMap(property => {
    if (isShorthand(property.name)) return property;
    for (const name of CSSMetadata.cssPropertiesMetainfo.shorthands(property.name) ?? []) {
      if (made.has(name) || style.getLiveProperty(name)) return [];
      const value = style.shorthandValue(name);
      if (!value) continue;
      made.add(name);
      return new CSSProperty(style, style.allProperties.length, name, value, '', 'style', true, true);
    }
    return property;
  });
}

export function isShorthand(name: string): boolean {
  return Boolean(CSSMetadata.cssPropertiesMetainfo.longhands(name));
}
