import { UIString } from './ui-string.ts';

/** The lower bound wins when the two contradict each other. */
export function constrain(num: number, min: number, max: number): number {
  if (num < min) return min;
  return Math.min(num, max);
}

/** A text that reads as a fraction gets three decimals, a whole number its plain form, any other stays. */
export function toFixedIfFloating(value: string): string {
  const number = Number(value);
  if (!value.trim() || Number.isNaN(number)) return value;
  return number % 1 ? number.toFixed(3) : String(number);
}

/** Each serves for the times below its end; lengths and ends are seconds. */
const timeUnits = [
  { name: 'ms', length: 0.001, end: 1, decimals: 0 },
  { name: 's', length: 1, end: 60, decimals: 2 },
  { name: 'min', length: 60, end: 3600, decimals: 1 },
  { name: 'hrs', length: 3600, end: 86_400, decimals: 1 },
  { name: 'days', length: 86_400, end: Infinity, decimals: 1 },
];

export function secondsToString(seconds: number, higherResolution?: boolean): string {
  return secondsToStringByStep(seconds, Infinity, higherResolution);
}

/** As `secondsToString`, with as many decimals more as tell times apart that lie `step` seconds from each other. */
export function secondsToStringByStep(seconds: number, step: number, higherResolution?: boolean): string {
  if (!Number.isFinite(seconds)) return '-';
  if (seconds === 0) return '0';
  const { length, name, decimals } = timeUnits.find(({ end }) => seconds < end)!;
  const value = length < 1 ? seconds * 1000 : seconds / length;
  const leastDecimals = higherResolution && length < 1 ? 3 : decimals;
  // The small part: rounding must not cost a decimal.
  const neededDecimals = Math.ceil(Math.log10(length / step) - 1e-6);
  return UIString(`%.${constrain(neededDecimals, leastDecimals, 20)}f\u2009${name}`, value);
}

export function bytesToString(bytes: number): string {
  if (bytes < 1024) return UIString('%.0f\u2009B', bytes);
  const kilobytes = bytes / 1024;
  if (kilobytes < 100) return UIString('%.1f\u2009KB', kilobytes);
  if (kilobytes < 1024) return UIString('%.0f\u2009KB', kilobytes);
  const megabytes = kilobytes / 1024;
  return megabytes < 100 ? UIString('%.1f\u2009MB', megabytes) : UIString('%.0f\u2009MB', megabytes);
}

/** For whole numbers: digits in threes, with thin spaces between them. */
export function withThousandsSeparator(number: number): string {
  return String(number).replace(/\B(?=(?:\d{3})+(?!\d))/g, '\u2009');
}
