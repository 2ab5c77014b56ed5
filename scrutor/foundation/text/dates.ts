/** Local time as 20131105T093007, for the names of saved files. */
export function toISO8601Compact(date: Date): string {
  const twoDigits = (value: number) => String(value).padStart(2, '0');
  const day = [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())];
  const time = [date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits);
  return `${day.join('')}T${time.join('')}`;
}
