/** What the page is shown on. */
export interface Device {
  /** "screen", "print" … */
  type: string;
  /** In CSS pixels. */
  width: number;
  height: number;
}

export const phoneScreen: Device = { type: 'screen', width: 412, height: 732 };

/** Knows media types and bounds of the size in pixels; a query that asks for anything else does not hold. */
export function mediaHolds(queries: string, device: Device): boolean {
  return queries
    .toLowerCase()
    .split(',')
    .some(query => {
      const [, prefix, conditions] = /^(?:(not|only)\s+)?(.*)$/s.exec(query.trim())!;
      return (
        conditions.split(/\s+and\s+/).every(condition => holds(condition, device)) !== (prefix === 'not')
      );
    });
}

function holds(condition: string, device: Device): boolean {
  const bound = /^\(\s*(min|max)-(width|height)\s*:\s*([\d.]+)px\s*\)$/.exec(condition);
  if (!bound) return ['', 'all', device.type].includes(condition);
  const size = bound[2] === 'width' ? device.width : device.height;
  return bound[1] === 'min' ? size >= Number(bound[3]) : size <= Number(bound[3]);
}
