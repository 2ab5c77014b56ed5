import type { VelsorEvent } from '../../foundation/velsor-object.ts';
import type { ColorValue } from '../rows/color-value.ts';
import { restoreURLs } from '../rows/property-value.ts';
import type { StylePropertyTreeElement } from '../rows/style-property-tree-element.ts';

/** Opens the picker for one colour of the row, or closes it if it is open. What is picked is tried out in the page. */
export function pickColor(row: StylePropertyTreeElement, value: ColorValue): void {
  const { section, writer } = row;
  const { spectrumHelper: helper, marks } = section.pane;
  const anchor = value.swatch.element;
  const mayOpen = section.isSettled && section.mayStartEditing;
  if (!mayOpen) helper.hide(true);
  if (!mayOpen || !helper.toggle(anchor, value.color, value.format)) return;

  const spectrum = helper.spectrum();
  spectrum.displayText = value.text;
  const endEdit = marks.beginEdit({ element: anchor, cancel: () => helper.hide() });
  const scroller = anchor.closest('.scroll-target');
  if (!scroller) console.error('Unable to handle color picker scrolling');

  let isPicked = false;
  const declaration = () => `${row.name}: ${writtenValue(row)}`;
  const onScroll = () => helper.reposition(anchor);
  const onColorChanged = ({ data: text }: VelsorEvent<string>) => {
    isPicked = true;
    spectrum.displayText = text;
    value.text = text;
    writer.preview(declaration());
  };
  const onHidden = ({ data: isKept }: VelsorEvent<boolean>) => {
    scroller?.removeEventListener('scroll', onScroll);
    spectrum.removeEventListener('ColorChanged', onColorChanged);
    helper.removeEventListener('Hidden', onHidden);
    endEdit();
    if (!isPicked) return;
    if (isKept) writer.commit(declaration());
    else writer.revert();
  };
  scroller?.addEventListener('scroll', onScroll);
  spectrum.addEventListener('ColorChanged', onColorChanged);
  helper.addEventListener('Hidden', onHidden);
}

/** The value with what has been picked. The other colours stand as in the sheet, however the row shows them. */
function writtenValue(row: StylePropertyTreeElement): string {
  const value = row.valueElement.cloneNode(true) as HTMLElement;
  for (const color of value.querySelectorAll<HTMLElement>('.color-value')) {
    color.textContent = color.dataset.written ?? '';
  }
  return restoreURLs(value.textContent, row.value);
}
