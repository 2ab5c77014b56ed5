import { CSSMetadata, vendorPrefix } from '../../css/css-metadata.ts';
import { colorNames } from '../../foundation/page/color-names.ts';
import { keywordTable } from './keyword-table.ts';
import { propertyWeights } from './property-weights.ts';

export interface PropertyDescriptor {
  values?: readonly string[];
}

const descriptors = new Map<string, PropertyDescriptor>(
  keywordTable.flatMap(([properties, keywords]) =>
    properties.split(/\s+/).map(name => [name, { values: keywords?.split(/\s+/) }] as const),
  ),
);

/** What is offered for a value of the property. */
export function keywordsForProperty(name: string): CSSMetadata {
  const colors = CSSMetadata.isColorAwareProperty(name) ? [...colorNames.keys(), 'currentcolor'] : [];
  return new CSSMetadata(['inherit', 'initial', ...(descriptor(name)?.values ?? []), ...colors]);
}

/** A name with the vendor prefix that has no entry of its own has that of the standard name. */
export function descriptor(name: string): PropertyDescriptor | undefined {
  const standardName = name.startsWith(vendorPrefix) ? name.slice(vendorPrefix.length) : name;
  return descriptors.get(name) ?? descriptors.get(standardName);
}

/** The index of the name to offer first; of equals the earlier one. */
export function mostUsedOf(names: readonly string[]): number {
  const weightAt = (index: number) => propertyWeights.get(names[index]) ?? 0;
  return names.reduce((best, _name, index) => (weightAt(index) > weightAt(best) ? index : best), 0);
}
