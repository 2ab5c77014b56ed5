/** Red, green, blue and opacity, each up to 255. */
export function pixelAt(canvas: HTMLCanvasElement, x: number, y: number): number[] {
  return [...canvas.getContext('2d')!.getImageData(x, y, 1, 1).data];
}

/** The first and last position of each run of painted pixels along one row or one column of a canvas. */
export function paintedRuns(
  canvas: HTMLCanvasElement,
  line: { x: number } | { y: number },
  leastOpacity = 1,
): [first: number, last: number][] {
  const context = canvas.getContext('2d')!;
  const { data } =
    'x' in line
      ? context.getImageData(line.x, 0, 1, canvas.height)
      : context.getImageData(0, line.y, canvas.width, 1);
  const runs: [number, number][] = [];
  for (let at = 0; at < data.length / 4; at++) {
    if (data[4 * at + 3] < leastOpacity) continue;
    const last = runs.at(-1);
    if (last?.[1] === at - 1) last[1] = at;
    else runs.push([at, at]);
  }
  return runs;
}
