/*
 * Draws the pictures of the recorded shop without an image library. `bagAt` gives a colour for a
 * place in the unit square, `png` samples such a function pixel by pixel, and `icon` wraps a
 * finished PNG. `gif` and `drawing` make their pictures on their own, while the JPEG and WebP are
 * stored ready-made.
 */
import { crc32, deflateSync } from 'node:zlib';

export type Color = readonly [red: number, green: number, blue: number];

/** A picture of a bag in front of a pale wall. */
export function bagAt(x: number, y: number, leather: Color): Color {
  // From 240 at the top the wall darkens towards 222 at the bottom.
  const wall = 240 - 18 * y;
  const inBody = Math.abs(x - 0.5) < 0.27 && y > 0.42 && y < 0.82;
  const fromHandle = Math.hypot(x - 0.5, y - 0.42);
  // The upper half of a ring around the middle of the body's top edge; the lower half would lie
  // over the body.
  const inHandle = y <= 0.42 && fromHandle > 0.13 && fromHandle < 0.17;
  if (!inBody && !inHandle) return [wall, wall - 2, wall - 10];
  // The handle has one shade, while the body darkens downwards and to the right, from about 1.03
  // to 0.67 of the leather's colour.
  const light = inHandle ? 0.75 : 1.1 - 0.5 * (y - 0.42) - 0.3 * x;
  return [leather[0] * light, leather[1] * light, leather[2] * light];
}

/** `colorAt` takes the place in the picture, each side from 0 to 1. */
export function png(width: number, height: number, colorAt: (x: number, y: number) => Color): Buffer {
  // Each row starts with a filter byte, left at 0 for no filter, so a width of 80 takes 241 bytes.
  const row = 1 + width * 3;
  const pixels = Buffer.alloc(row * height);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      // The place starts at 0 and stays below 1: the last of 80 columns is at 0.9875.
      const color = colorAt(x / width, y / height);
      // Each part is held between 0 and 255, because a byte in a buffer would wrap: 256 would be
      // stored as 0.
      for (let part = 0; part < 3; part++)
        pixels[y * row + 1 + x * 3 + part] = Math.max(0, Math.min(255, color[part]));
    }
  }
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  // Eight bits a colour, three colours a pixel.
  header.set([8, 2], 8);
  return Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(pixels)),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

function chunk(name: string, data: Buffer): Buffer {
  const content = Buffer.concat([Buffer.from(name), data]);
  const framed = Buffer.alloc(content.length + 8);
  // The length counts the data alone, but the check sum covers the name as well. An empty chunk
  // thus takes 12 bytes.
  framed.writeUInt32BE(data.length, 0);
  content.copy(framed, 4);
  framed.writeUInt32BE(crc32(content), content.length + 4);
  return framed;
}

/** A square that goes from white to grey. */
export function gif(size: number): Buffer {
  // The low three bits of 0xf6 announce a palette of 128 colours. `latin1` keeps it a single byte.
  const screen = Buffer.from(`GIF89a\0\0\0\0\xf6\0\0`, 'latin1');
  screen.writeUInt16LE(size, 6);
  screen.writeUInt16LE(size, 8);
  // 128 greys from 255 down to 128, each value three times for red, green and blue.
  const palette = Buffer.from(Array.from({ length: 128 * 3 }, (_, index) => 255 - Math.floor(index / 3)));
  // Width and height get one byte each here, so `size` must stay below 256. The final 7 is the
  // code size, which makes 0x80 the clear code and 0x81 the end.
  const image = Buffer.from([0x2c, 0, 0, 0, 0, size, 0, size, 0, 0, 7]);
  // Codes stay eight bits wide as long as the table is cleared (0x80) before it grows past them.
  const codes: number[] = [];
  for (let pixel = 0; pixel < size * size; pixel++) {
    // New table entries start at 130, and a hundred pixels add fewer than the 126 that would fill
    // eight bits.
    if (pixel % 100 === 0) codes.push(0x80);
    // The column alone decides the shade: of 48, the first gives 0, white, and the last 124, a
    // grey of 131.
    codes.push(Math.floor(((pixel % size) / size) * 127));
  }
  codes.push(0x81);
  const blocks: number[] = [];
  // A block's length is a single byte, so it holds at most 255 codes. For 48 pixels a side, 2329
  // codes make ten blocks, the last with 34.
  for (let index = 0; index < codes.length; index += 255) {
    const block = codes.slice(index, index + 255);
    blocks.push(block.length, ...block);
  }
  // A block of length 0 ends the picture data, and 0x3b ends the file.
  return Buffer.concat([screen, palette, image, Buffer.from([...blocks, 0, 0x3b])]);
}

/** An icon file that holds one small PNG. */
export function icon(image: Buffer, size: number): Buffer {
  // Six bytes of header and one entry of sixteen, so the image starts at 22. `size` must fit in a
  // byte and match the PNG.
  const header = Buffer.from([0, 0, 1, 0, 1, 0, size, size, 0, 0, 1, 0, 24, 0, 0, 0, 0, 0, 22, 0, 0, 0]);
  header.writeUInt32LE(image.length, 14);
  return Buffer.concat([header, image]);
}

export function drawing(color: Color): string {
  // `join()` puts commas between the parts: `rgb(107,122,63)` for `Olive`.
  const fill = `rgb(${color.join()})`;
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 96 64">
  <rect width="96" height="64" fill="#f4f5ec"/>
  <path d="M34 28a14 14 0 0 1 28 0" fill="none" stroke="#4a5630" stroke-width="4"/>
  <rect x="24" y="28" width="48" height="30" rx="6" fill="${fill}"/>
</svg>
`;
}

/** The same bag in the two formats that are not worth an encoder here, 96 × 64. */
export const jpeg = Buffer.from(
  '/9j/4AAQSkZJRgABAQAAAQABAAD/2wBDABcQERQRDhcUEhQaGBcbIjklIh8fIkYyNSk5UkhXVVFIUE5bZoNvW2F8Yk5QcptzfIeLkpSS' +
    'WG2grJ+OqoOPko3/2wBDARgaGiIeIkMlJUONXlBejY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2N' +
    'jY3/wAARCABAAGADASIAAhEBAxEB/8QAGQABAQEBAQEAAAAAAAAAAAAAAAUGAwQB/8QAKRAAAgECBAUDBQAAAAAAAAAAAAEDAgQREhUx' +
    'BSFTotETQbEyUWGRwf/EABYBAQEBAAAAAAAAAAAAAAAAAAABAv/EABgRAQEBAQEAAAAAAAAAAAAAAAABEQIS/9oADAMBAAIRAxEAPwDS' +
    'AAwAAAA895eRWcWeV839NK3ZLV/xO8eNrFko9mkvljRcBDd/xKzad1Fno920vlFSzvIryLPE+a+ql7oaPQAAAAAAAAARbjikzlahaooT' +
    'wXLFsluDnDRqnFpK5OcMey/Hsv6XUlSkkkktkjNW88lrm9CrLmwx5Y4/s76ld9XtXgz6iLzSqTTSae6ZClo0vi8dUfKGTdfj3X9PmpXf' +
    'V7V4OFxPJdZfXqzZduWGH6HqDTAi2/FJlKlM1XQ3g+WDRaNS6oACgAABlTVGVMdoAAwAAAGqMqao3wAANqAAAZeul0V1UVLB0vBmoOEt' +
    'nbzVZpIk399vgnU0ZwF/TbTpdz8jTbTpdz8mPNRABf0206Xc/I0206Xc/I80QqKHXXTRSsXU8Eag4RWdvDVmjiSq++/ydzfMxQAFH//Z',
  'base64',
);
/**
 * The pieces are joined before they are decoded, so a cut can fall anywhere, but their order
 * counts.
 */
export const webp = Buffer.from(
  'UklGRu4AAABXRUJQVlA4IOIAAABQCACdASpgAEAAPwF2r08rKCQiMVdoAWAgCWcA0nA+LQMwfQtqjQX/l9/MxuvxEHhl629T/72nvI5x' +
    '3lsFG+KMUQ19v9Rxiyo9pgAA/u+sTMSZyZNoAov5OG/2jL1IjhWKkQFbpWTRJPR4TWVClBBmlksivthCOd5k+6q2NovdH2PtmmvLhq2l' +
    'X32K79j2Pa9xuXDv1neJ9AAPqt5HM3SlhN529QFu0bf93BTSkHjtMXzOHi3gMnGnQaiG14h7Dpi+0PFUEk0HzTF/5jaeU6teOmMQua1u' +
    'ErEHg7KGQxMiYAAA',
  'base64',
);
