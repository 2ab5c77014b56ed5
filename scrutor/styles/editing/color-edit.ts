import type { VelsorEvent } from '../../foundation/velsor-object.ts';
import type { ColorValue } from '../rows/color-value.ts';
import type { StylePropertyTreeElement } from '../rows/style-property-tree-element.ts';
import { shownValue } from './declaration-editor.ts';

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

  const declaration = () => `${row.name}: ${shownValue(row)}`;
  const onScroll = () => helper.reposition(anchor);
  const onColorChanged = ({ data: text }: VelsorEvent<string>) => {
    spectrum.displayText = text;
    value.text = text;
    writer.preview(declaration());
  };
  const onHidden = ({ data: isKept }: VelsorEvent<boolean>) => {
    scroller?.removeEventListener('scroll', onScroll);
    spectrum.removeEventListener('ColorChanged', onColorChanged);
    helper.removeEventListener('Hidden', onHidden);
    endEdit();
    if (isKept) writer.commit(declaration());
    else writer.revert(true);
  };
  scroller?.addEventListener('scroll', onScroll);
  spectrum.addEventListener('ColorChanged', onColorChanged);
  helper.addEventListener('Hidden', onHidden);
}
