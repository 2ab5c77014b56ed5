/** Seconds since 1970 with a fine fraction. The clock of all events: it never runs backwards. */
export function now(): number {
  return (performance.timeOrigin + performance.now()) / 1000;
}
