/** Letters of three by five dots: one digit a row, its bits the dots from left to right. */
const letters: Record<string, string> = {
  A: '25755',
  B: '65656',
  C: '34443',
  D: '65556',
  E: '74647',
  F: '74644',
  G: '34553',
  H: '55755',
  I: '72227',
  J: '11152',
  K: '55655',
  L: '44447',
  M: '57755',
  N: '65555',
  O: '25552',
  P: '65644',
  Q: '25563',
  R: '65655',
  S: '34216',
  T: '72222',
  U: '55557',
  V: '55552',
  W: '55775',
  X: '55255',
  Y: '55222',
  Z: '71247',
  '0': '75557',
  '1': '26227',
  '2': '61247',
  '3': '61216',
  '4': '55711',
  '5': '74616',
  '6': '34757',
  '7': '71222',
  '8': '75757',
  '9': '75716',
};

/**
 * A letter is three dots wide and five high, so it fills 450 by 750 of the 1000 units in an em.
 */
const dot = 150;
const unitsPerEm = 1000;
/**
 * Three dots and an empty column as the gap to the next letter: 600 units, the same for each
 * glyph.
 */
const advance = 4 * dot;
const ascent = 5 * dot;

/** A TrueType font of capitals and digits, made of squares; small letters look like capitals. */
export function dotFont(family: string): Buffer {
  // An object lists integer-like keys first, so the digits lead although they are written last:
  // `0` becomes glyph 2 and `A` glyph 12.
  const characters = Object.keys(letters);
  // Glyph 0 is what a reader shows for a character that the font lacks, here a full block. Glyph 1
  // is the blank for the space, hence the `index + 2` below.
  const glyphs = [glyph('77777'), glyph('00000'), ...characters.map(character => glyph(letters[character]))];
  const offsets = [0];
  // There is one offset more than there are glyphs, because a glyph's length is the distance to
  // the next offset. The space has two equal offsets, which means no outline.
  for (const { length } of glyphs) offsets.push(offsets.at(-1)! + length);

  const codes = characters.flatMap((character, index) => {
    const lower = character.toLowerCase();
    // A digit has no small form and gets one code, while `A` and `a` both lead to glyph 12.
    const codes = lower === character ? [character] : [character, lower];
    return codes.map(code => [code.charCodeAt(0), index + 2]);
  });
  codes.push([0x20, 1]);
  // Readers search the segments of the `cmap` table by character code, so the codes must rise.
  codes.sort((a, b) => a[0] - b[0]);

  const mostDots = 15;
  // The directory lists the tables in the order of these keys, and the format wants it sorted by
  // tag, capitals first.
  return assemble({
    'OS/2': bytes([
      [2, 4, advance, 400, 5, 0, 650, 600, 0, 75, 650, 600, 0, 350, 50, 250, 0],
      // Ten bytes of classification, four words of character ranges.
      [2, ...Array(5).fill(0)],
      [4, 1, 0, 0, 0],
      [4, 0x2d2d2d2d],
      [2, 0x40, 0x20, 0x7a, ascent, 0, 100, ascent, 0],
      [4, 1, 0],
      [2, ascent, ascent, 0, 0x20, 1],
    ]),
    cmap: cmap(codes),
    glyf: Buffer.concat(glyphs),
    head: bytes([
      [4, 0x10000, 0x10000, 0, 0x5f0f3cf5],
      [2, 0, unitsPerEm],
      [4, 0, 0, 0, 0],
      [2, 0, 0, 3 * dot, ascent, 0, 8, 2, 1, 0],
    ]),
    hhea: bytes([
      [4, 0x10000],
      [2, ascent, 0, 100, advance, 0, 0, 3 * dot, 1, 0, 0, 0, 0, 0, 0, 0, glyphs.length],
    ]),
    hmtx: bytes([[2, ...glyphs.flatMap(() => [advance, 0])]]),
    loca: bytes([[4, ...offsets]]),
    maxp: bytes([
      [4, 0x10000],
      [2, glyphs.length, 4 * mostDots, mostDots, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0],
    ]),
    name: names({
      1: family,
      2: 'Regular',
      3: family,
      4: family,
      5: 'Version 1.0',
      6: family.replaceAll(' ', ''),
    }),
    post: bytes([
      [4, 0x30000, 0],
      [2, -100, 50],
      [4, 1, 0, 0, 0, 0],
    ]),
  });
}

/** One closed square for each dot. */
function glyph(rows: string): Buffer {
  const squares: [x: number, y: number][] = [];
  for (const [row, digit] of [...rows].entries()) {
    // Bit 4 is the left dot, 2 the middle and 1 the right. As y grows upwards, row 0 lies highest:
    // a digit 2 there gives the square at (150, 600).
    for (let column = 0; column < 3; column++)
      if (Number(digit) & (4 >> column)) squares.push([column * dot, (4 - row) * dot]);
  }
  if (!squares.length) return Buffer.alloc(0);
  // The corners run clockwise, the direction that TrueType fills.
  const corners = squares.flatMap(([x, y]) => [
    [x, y],
    [x, y + dot],
    [x + dot, y + dot],
    [x + dot, y],
  ]);
  // The format stores each point as the step from the one before, the first from 0, so steps can
  // be negative.
  const steps = (axis: 0 | 1) =>
    corners.map((corner, index) => corner[axis] - (corners[index - 1]?.[axis] ?? 0));
  // The box is the whole cell, whichever dots are set. The second group names the last point of
  // each square (3, 7, 11 and so on) and ends with a zero, for no instructions.
  const outline = bytes([
    [2, squares.length, 0, 0, 3 * dot, ascent],
    [2, ...squares.map((_, index) => index * 4 + 3), 0],
    // Every corner is a point on the outline.
    [1, ...corners.map(() => 1)],
    [2, ...steps(0), ...steps(1)],
  ]);
  return Buffer.concat([outline, Buffer.alloc((4 - (outline.length % 4)) % 4)]);
}

/** Each character is a segment of its own. */
function cmap(codes: number[][]): Buffer {
  // The format demands a last segment at 0xffff; its delta of 1 wraps round to glyph 0.
  const segments = [...codes, [0xffff, 0]];
  const log = Math.floor(Math.log2(segments.length));
  const range = 2 ** log * 2;
  const ends = segments.map(([code]) => code);
  // A reader adds the delta to the code, modulo 65536. For `A` it is 12 - 65 = -53, which leads
  // back to glyph 12.
  const deltas = segments.map(([code, index]) => (code === 0xffff ? 1 : index - code));
  // Sixteen bytes are fixed and each segment adds four words, so 64 segments take 528 bytes.
  const length = 16 + segments.length * 8;
  return bytes([
    [2, 0, 1, 3, 1],
    [4, 12],
    [2, 4, length, 0, segments.length * 2, range, log, segments.length * 2 - range],
    [2, ...ends, 0, ...ends, ...deltas, ...segments.map(() => 0)],
  ]);
}

function names(texts: Record<number, string>): Buffer {
  // Numeric keys come out in rising order, as name records must. The texts are stored in UTF-16
  // with the high byte first, hence the swap.
  const entries = Object.entries(texts).map(([id, text]) => ({
    id: Number(id),
    text: Buffer.from(text, 'utf16le').swap16(),
  }));
  let offset = 0;
  const records = entries.flatMap(({ id, text }) => {
    const record = [3, 1, 0x409, id, text.length, offset];
    offset += text.length;
    return record;
  });
  // The texts start behind 6 bytes of header and 12 for each record: at 78 for six names.
  const header = bytes([[2, 0, entries.length, 6 + records.length * 2, ...records]]);
  return Buffer.concat([header, ...entries.map(({ text }) => text)]);
}

/** Puts the tables behind their directory, each at a multiple of four, and sets the font's check sum. */
function assemble(tables: Record<string, Buffer>): Buffer {
  const tags = Object.keys(tables);
  const log = Math.floor(Math.log2(tags.length));
  const range = 2 ** log * 16;
  const directory = [
    bytes([
      [4, 0x10000],
      [2, tags.length, range, log, tags.length * 16 - range],
    ]),
  ];
  const contents: Buffer[] = [];
  // Tables start behind 12 bytes of header and 16 for each directory entry, at 172 for ten tables,
  // already a multiple of four.
  let offset = 12 + tags.length * 16;
  let headOffset = 0;
  for (const tag of tags) {
    const table = tables[tag];
    const padded = Buffer.concat([table, Buffer.alloc((4 - (table.length % 4)) % 4)]);
    if (tag === 'head') headOffset = offset;
    // The sum covers the padding, but the length given is that of the table without it.
    directory.push(Buffer.from(tag), bytes([[4, checkSum(padded), offset, table.length]]));
    contents.push(padded);
    offset += padded.length;
  }
  const font = Buffer.concat([...directory, ...contents]);
  // The third number of `head` is still zero while the whole font is summed, as the format asks;
  // only then is it filled in. `>>> 0` brings a negative difference back into 32 bits.
  font.writeUInt32BE((0xb1b0afba - checkSum(font)) >>> 0, headOffset + 8);
  return font;
}

function checkSum(table: Buffer): number {
  let sum = 0;
  // The length must be a multiple of four, or the last read runs past the end and throws.
  for (let index = 0; index < table.length; index += 4) sum = (sum + table.readUInt32BE(index)) >>> 0;
  return sum;
}

/** Numbers in groups, each led by the bytes that its numbers take. */
function bytes(groups: number[][]): Buffer {
  return Buffer.concat(
    groups.map(([width, ...numbers]) => {
      const buffer = Buffer.alloc(width * numbers.length);
      // Negative numbers are written as two's complement: -53 in two bytes becomes 65483. A number
      // too large for its width makes the write throw.
      for (const [index, number] of numbers.entries())
        buffer.writeUIntBE(number < 0 ? number + 2 ** (8 * width) : number, index * width, width);
      return buffer;
    }),
  );
}
