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

export function secondsToString(seconds: number, higherResolution?: boolean): string {
  if (!Number.isFinite(seconds)) return '-';
  if (seconds === 0) return '0';

  const ms = seconds * 1000;
  if (ms < 1000) return higherResolution ? UIString('%.3f\u2009ms', ms) : UIString('%.0f\u2009ms', ms);
  if (seconds < 60) return UIString('%.2f\u2009s', seconds);
  const minutes = seconds / 60;
  if (minutes < 60) return UIString('%.1f\u2009min', minutes);
  const hours = minutes / 60;
  if (hours < 24) return UIString('%.1f\u2009hrs', hours);
  return UIString('%.1f\u2009days', hours / 24);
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
