/*
 * Parses texts in each notation and prints the colours in others, then compares the keywords with
 * what the browser computes for them. The last tests cover the protocol records, the derived
 * colours and the way through hue, saturation and value. It needs a real document, because
 * computed styles decide what a keyword means.
 */
import { expect, test } from 'vitest';
import { Color, type ColorFormat } from './color.ts';

const { Format, PageHighlight } = Color;

// Each row holds a text, the notation it should be recognised as, and the expected output by
// notation; `undefined` means that the notation cannot express the colour. Components out of range
// are cut: 300 becomes 255, and an alpha of 4 becomes 1. Hues wrap round instead, so 480 degrees
// print as 120.
test.each<[string, ColorFormat, Partial<Record<ColorFormat, string>>]>([
  [
    '#abc',
    Format.ShortHEX,
    { original: '#abc', hex: '#AABBCC', shorthex: '#ABC', rgb: 'rgb(170, 187, 204)' },
  ],
  ['#102030', Format.HEX, { hex: '#102030', shorthex: undefined, nickname: undefined }],
  [' RGB( 255 , 0 , 0 ) ', Format.RGB, { original: ' RGB( 255 , 0 , 0 ) ', nickname: 'red', hex: '#FF0000' }],
  ['rgb(100%, 50%, 0%)', Format.RGB, { rgb: 'rgb(255, 128, 0)' }],
  ['rgb(12.7, 300, 0, 4)', Format.RGB, { rgb: 'rgb(12, 255, 0)' }],
  [
    'rgba(1, 2, 3, .5)',
    Format.RGBA,
    { rgba: 'rgba(1, 2, 3, 0.5)', rgb: undefined, hex: undefined, hsl: undefined },
  ],
  ['hsl(480, 100%, 50%)', Format.HSL, { hsl: 'hsl(120, 100%, 50%)', nickname: 'lime' }],
  ['hsl(-120, 100%, 50%)', Format.HSL, { hsl: 'hsl(240, 100%, 50%)' }],
  ['hsl(120deg, 100%, 50%)', Format.HSL, { nickname: 'lime' }],
  ['hsl(200grad, 100%, 50%)', Format.HSL, { hex: '#00FFFF' }],
  ['hsl(3.1416rad, 100%, 50%)', Format.HSL, { hex: '#00FFFF' }],
  ['hsl(.5turn, 100%, 50%, 25%)', Format.HSL, { rgba: 'rgba(0, 255, 255, 0.25)' }],
  ['rgb(1, 2, 3, .5)', Format.RGB, { rgba: 'rgba(1, 2, 3, 0.5)', hex: undefined }],
  [
    'hsla(120, 100%, 50%, 0.3)',
    Format.HSLA,
    { hsla: 'hsla(120, 100%, 50%, 0.3)', rgba: 'rgba(0, 255, 0, 0.3)' },
  ],
  ['Light Gray', Format.Nickname, { original: 'lightgray', nickname: 'lightgray' }],
  ['transparent', Format.Nickname, { rgba: 'rgba(0, 0, 0, 0)', nickname: 'transparent' }],
  ['white', Format.Nickname, { hsl: 'hsl(0, 100%, 100%)' }],
  ['black', Format.Nickname, { hsl: 'hsl(0, 0%, 0%)' }],
])('%s', (text, format, printed) => {
  const color = Color.parse(text)!;
  expect(color.format()).toBe(format);
  for (const [notation, expected] of Object.entries(printed)) {
    expect(color.toString(notation as ColorFormat)).toBe(expected);
  }
});

test('texts that are no colour', () => {
  // A lookup in a plain object would find an inherited 'constructor'. 'rgba(1, 2, 3)' fails
  // because that name demands an alpha, and the texts with something behind the colour fail
  // because the whole text has to match.
  const texts = ['', 'inherit', 'constructor', '#abcd', '#ggg', 'rgb(1, 2)', 'rgb(a, b, c)', 'rgba(1, 2, 3)'];
  for (const text of [...texts, 'red}', 'rgb(1,2,3);x:y', 'url(a)'])
    expect(Color.parse(text)).toBeUndefined();
});

test('keywords mean what the browser takes them for', () => {
  const element = document.body.appendChild(document.createElement('i'));
  for (const name of Color.Nicknames.keys()) {
    element.style.color = name;
    const text = getComputedStyle(element).color;
    // Computed colours come as rgb(), or as rgba() when they are not opaque, so the notation to
    // compare with follows the browser's text.
    expect(Color.parse(name)!.toString(text.startsWith('rgba') ? Format.RGBA : Format.RGB), name).toBe(text);
  }
  element.remove();
});

test('records for the protocol, and derived colours', () => {
  expect(PageHighlight.Content.toProtocolRGBA()).toEqual({ r: 111, g: 168, b: 220, a: 0.66 });
  // An opaque colour is sent without `a`.
  expect(PageHighlight.ContentOutline.toProtocolRGBA()).toEqual({ r: 9, g: 83, b: 148 });
  expect(PageHighlight.Content.toString(Format.HSLA)).toBe('hsla(209, 61%, 65%, 0.66)');
  expect(Color.parse('black')!.invert().setAlpha(0.33).toString(Format.RGBA)).toBe(
    'rgba(255, 255, 255, 0.33)',
  );
});

test('hue, saturation and value lead back to the colour', () => {
  // Black, white and grey have no hue, and for black and white the conversion formulas would
  // divide zero by zero.
  for (const text of ['#000000', '#FFFFFF', '#808080', '#123456', '#FEDCBA', '#00FF7F', '#C0FFEE']) {
    expect(Color.fromHSVA(Color.parse(text)!.hsva()).toString(Format.HEX)).toBe(text);
  }
});
