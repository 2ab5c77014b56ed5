import { Color, type ColorFormat } from '../../foundation/page/color.ts';
import { UIString } from '../../foundation/text/ui-string.ts';

/** What the setting "colorFormat" can be, for the settings screen and the Styles pane. */
export function colorFormatOptions(): [label: string, value: ColorFormat][] {
  return [
    [UIString('As authored'), Color.Format.Original],
    ['HEX: #DAC0DE', Color.Format.HEX],
    ['RGB: rgb(128, 255, 255)', Color.Format.RGB],
    ['HSL: hsl(300, 80%, 90%)', Color.Format.HSL],
  ];
}
