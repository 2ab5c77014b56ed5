/*
 * Turns colour texts into immutable values and prints them in any notation that can express them.
 * Whatever the input, a colour is held as red, green, blue and alpha in fractions of 1; hue,
 * saturation and lightness are derived from these on demand, and bytes only when printing, looking
 * up a keyword or building a protocol record. The parser lets a missing or unreadable component
 * become NaN and rejects the whole text at the end, so the small readers below report no errors of
 * their own. The notation and the text are kept only to print the colour as it came.
 */
import { constrain } from '../text/numbers.ts';
import { colorNames, type NamedColor } from './color-names.ts';
import { highlightColors, type ProtocolRGBA } from './highlight-colors.ts';

/** Four fractions of 1: red, green, blue or hue, saturation and lightness or value; then alpha. */
export type ColorChannels = [number, number, number, number];

/**
 * Derived from the values of `Format`, so a notation added there belongs to the type at once.
 */
export type ColorFormat = (typeof Color.Format)[keyof typeof Color.Format];

/** One colour with the notation that it was written in. Never changes. */
export class Color {
  static Format = {
    /** As the user wrote it. */
    Original: 'original',
    Nickname: 'nickname',
    HEX: 'hex',
    ShortHEX: 'shorthex',
    RGB: 'rgb',
    RGBA: 'rgba',
    HSL: 'hsl',
    HSLA: 'hsla',
  } as const;

  static Nicknames = colorNames;

  /** What the backend paints over the inspected page with. */
  static PageHighlight = Object.fromEntries(
    Object.entries<ProtocolRGBA>(highlightColors).map(([name, { r, g, b, a }]) => [
      name,
      Color.fromRGBA([r, g, b, a]),
    ]),
  ) as Record<keyof typeof highlightColors, Color>;

  /**
   * Fractions of 1, in an array of the colour's own: the constructor builds a new one from what it
   * is given.
   */
  readonly _rgba: Readonly<ColorChannels>;
  /**
   * Filled by the first call of `hsla()`. It can't go stale, since the channels stay as they were
   * constructed.
   */
  private _hsla?: ColorChannels;

  constructor(
    [red, green, blue, alpha = 1]: readonly [number, number, number, number?],
    private readonly _format?: ColorFormat,
    private readonly _originalText?: string,
  ) {
    this._rgba = [red, green, blue, alpha];
  }

  /** Reads every notation of `Format`; white space does not matter. None when the text is no colour. */
  static parse(text: string): Color | undefined {
    // With all white space gone, 'Light Gray' finds the keyword 'lightgray', and the patterns
    // below need not allow for any.
    const value = text.toLowerCase().replace(/\s+/g, '');
    const named = colorNames.get(value);
    if (named) return new Color(fractions(named), Color.Format.Nickname, value);

    const digits = /^#([\da-f]{3}|[\da-f]{6})$/.exec(value)?.[1];
    if (digits) {
      const isShort = digits.length === 3;
      // A short digit stands for a doubled one: '#abc' gives aa, bb and cc, so red is 170 / 255.
      const pairs = isShort ? [...digits].map(digit => digit + digit) : digits.match(/../g)!;
      const [red, green, blue] = pairs.map(pair => Number.parseInt(pair, 16) / 255);
      return new Color([red, green, blue], isShort ? Color.Format.ShortHEX : Color.Format.HEX, text);
    }

    const [, name, list] = /^(rgba?|hsla?)\(([^)]+)\)$/.exec(value) ?? [];
    if (!name || !list) return undefined;
    const channels = name.startsWith('rgb')
      ? readRGB(list.split(','))
      : readHSL(list.replace(/%/g, '').split(','));
    // Taken from the list as written, because the percent signs were removed only from what
    // `readHSL` gets: '25%' must become 0.25, not 25 cut to 1.
    const alphaPiece = list.split(',').at(3);
    // A name that ends in 'a' must have an alpha; when it is missing, `readAlpha` gives NaN and
    // the text is refused. For rgb() and hsl() a fourth component is optional.
    const alpha = name.endsWith('a') || alphaPiece ? readAlpha(alphaPiece) : 1;
    // A missing component, or one without a number, makes the whole text no colour.
    if (![...channels, alpha].every(Number.isFinite)) return undefined;
    const rgba: ColorChannels = [...channels, alpha];
    // The four function names are themselves values of `Format`, which the cast relies on.
    return new Color(name.startsWith('rgb') ? rgba : hslToRGB(rgba), name as ColorFormat, text);
  }

  /** Red, green and blue from 0 to 255, alpha from 0 to 1. */
  static fromRGBA(rgba: NamedColor): Color {
    return new Color(fractions(rgba));
  }

  /**
   * Goes by way of HSL. With saturation and value both 1, the doubled lightness is 1 and so is the
   * range, which gives saturation 1 at lightness 0.5, the pure hue.
   */
  static fromHSVA([hue, saturation, value, alpha]: Readonly<ColorChannels>): Color {
    const doubleLightness = (2 - saturation) * value;
    const range = doubleLightness < 1 ? doubleLightness : 2 - doubleLightness;
    // For black, and for white with saturation 0, the range is 0; without the condition the
    // saturation would be NaN.
    const hslSaturation = value && saturation ? (saturation * value) / range : 0;
    return new Color(hslToRGB([hue, hslSaturation, doubleLightness / 2, alpha]), Color.Format.HSLA);
  }

  format(): ColorFormat | undefined {
    return this._format;
  }

  /** White has the saturation 1. */
  hsla(): ColorChannels {
    this._hsla ??= rgbToHSL(this._rgba);
    return this._hsla;
  }

  /**
   * `half` is half the distance between the strongest and the weakest channel, and the value is
   * the strongest. Pure red has lightness 0.5 and half 0.5, hence value 1 and saturation 1. White
   * has saturation 1 in HSL but gets 0 here, as its half is 0; for black the same test avoids 0 /
   * 0.
   */
  hsva(): ColorChannels {
    const [hue, saturation, lightness, alpha] = this.hsla();
    const half = saturation * (lightness < 0.5 ? lightness : 1 - lightness);
    return [hue, half && (2 * half) / (lightness + half), lightness + half, alpha];
  }

  hasAlpha(): boolean {
    return this._rgba[3] !== 1;
  }

  /**
   * Two equal hex digits make a multiple of 17: AA is 170, or 10 times 17. Dividing by 17 gives
   * back the single digit.
   */
  canBeShortHex(): boolean {
    return !this.hasAlpha() && this._bytes().every(byte => byte % 17 === 0);
  }

  /** By default in the colour's own notation. None when the notation cannot express the colour. */
  toString(format = this._format): string | undefined {
    const alpha = this._rgba[3];
    switch (format) {
      case Color.Format.RGB:
        return this.hasAlpha() ? undefined : `rgb(${this._bytes().join(', ')})`;
      case Color.Format.RGBA:
        return `rgba(${this._bytes().join(', ')}, ${alpha})`;
      case Color.Format.HSL:
        return this.hasAlpha() ? undefined : `hsl(${this._hslText()})`;
      case Color.Format.HSLA:
        return `hsla(${this._hslText()}, ${alpha})`;
      case Color.Format.HEX:
        return this.hasAlpha() ? undefined : hexText(this._bytes(), 2);
      case Color.Format.ShortHEX:
        return this.canBeShortHex()
          ? hexText(
              this._bytes().map(byte => byte / 17),
              1,
            )
          : undefined;
      case Color.Format.Nickname:
        return this.nickname();
      default:
        return this._originalText;
    }
  }

  /** The keyword that means exactly this colour. */
  nickname(): string | undefined {
    // Built once for all colours. Where several keywords share a value, the last one in
    // `colorNames` is the one kept.
    namesByValue ??= new Map([...colorNames].map(([name, value]) => [value.join(), name]));
    return namesByValue.get(this._canonicalRGBA().join());
  }

  toProtocolRGBA(): ProtocolRGBA {
    const [r, g, b, a] = this._canonicalRGBA();
    return a === undefined ? { r, g, b } : { r, g, b, a };
  }

  /**
   * Alpha stays as it is. The new colour has no notation of its own, so `toString()` has to be
   * told one.
   */
  invert(): Color {
    const [red, green, blue, alpha] = this._rgba;
    return new Color([1 - red, 1 - green, 1 - blue, alpha]);
  }

  setAlpha(alpha: number): Color {
    const [red, green, blue] = this._rgba;
    return new Color([red, green, blue, alpha]);
  }

  /**
   * Three numbers for an opaque colour, four for any other. Joined, they are the key for
   * `nickname()`, so the form must match that of the entries in `colorNames`.
   */
  _canonicalRGBA(): NamedColor {
    return this.hasAlpha() ? [...this._bytes(), this._rgba[3]] : this._bytes();
  }

  /**
   * Rounds to whole bytes: 50% is 127.5 and becomes 128.
   */
  private _bytes(): [number, number, number] {
    const [red, green, blue] = this._rgba;
    return [Math.round(red * 255), Math.round(green * 255), Math.round(blue * 255)];
  }

  /**
   * Whole degrees and percentages, so reading the text again may give a slightly different colour.
   */
  private _hslText(): string {
    const [hue, saturation, lightness] = this.hsla();
    return `${Math.round(hue * 360)}, ${Math.round(saturation * 100)}%, ${Math.round(lightness * 100)}%`;
  }
}

let namesByValue: Map<string, string> | undefined;

function fractions([red, green, blue, alpha]: NamedColor): [number, number, number, number?] {
  return [red / 255, green / 255, blue / 255, alpha];
}

function hexText(numbers: number[], digits: number): string {
  return `#${numbers.map(number => number.toString(16).padStart(digits, '0')).join('')}`.toUpperCase();
}

type Triple = [number, number, number];

function readRGB([red, green, blue]: string[]): Triple {
  // A missing piece is read as '' and gives NaN, which `parse` relies on to refuse the text.
  // `parseInt` drops decimals, so 12.7 counts as 12.
  const read = (piece = '') =>
    constrain(Number.parseInt(piece, 10) / (piece.includes('%') ? 100 : 255), 0, 1);
  return [read(red), read(green), read(blue)];
}

function readHSL([hue, saturation, lightness]: string[]): Triple {
  const read = (piece = '') => constrain(Number.parseFloat(piece) / 100, 0, 1);
  return [readHue(hue), read(saturation), read(lightness)];
}

/** A hue that is no angle counts as 0. */
function readHue(piece = ''): number {
  const fullTurn = { deg: 360, grad: 400, rad: 2 * Math.PI, turn: 1 };
  // In '200grad' the match for 'grad' begins earlier than the one for 'rad', so the longer unit is
  // found.
  const unit = /(?:deg|grad|rad|turn)$/.exec(piece)?.[0] as keyof typeof fullTurn | undefined;
  const angle = Number(unit ? piece.slice(0, -unit.length) : piece);
  // Whole turns drop out: 480 degrees leave a third. A negative angle keeps its sign, which
  // `hslToRGB` copes with, and NaN becomes 0.
  return (angle / fullTurn[unit ?? 'deg']) % 1 || 0;
}

function readAlpha(piece = ''): number {
  return constrain(Number.parseFloat(piece) / (piece.endsWith('%') ? 100 : 1), 0, 1);
}

function rgbToHSL([red, green, blue, alpha]: Readonly<ColorChannels>): ColorChannels {
  const max = Math.max(red, green, blue);
  const min = Math.min(red, green, blue);
  const difference = max - min;
  const lightness = (max + min) / 2;

  let hue = 0;
  // The strongest channel picks the third of the circle, and the other two shift the hue by up to
  // a sixth either way. From red that may lead below 0, hence the added turn: magenta gives -1/6 +
  // 1, or 300 degrees.
  if (!difference) hue = 0;
  else if (red === max) hue = ((green - blue) / difference / 6 + 1) % 1;
  else if (green === max) hue = (blue - red) / difference / 6 + 1 / 3;
  else hue = (red - green) / difference / 6 + 2 / 3;

  // At lightness 0 or 1 this is 0 / 0; the next two lines replace the NaN.
  let saturation = difference / (lightness <= 0.5 ? max + min : 2 - max - min);
  if (lightness === 0) saturation = 0;
  if (lightness === 1) saturation = 1;
  return [hue, saturation, lightness, alpha];
}

function hslToRGB([hue, saturation, lightness, alpha]: Readonly<ColorChannels>): ColorChannels {
  // The furthest that a channel can lie above or below the lightness without leaving 0 to 1.
  const reach = saturation * Math.min(lightness, 1 - lightness);
  const channel = (offset: number) => {
    // The hue's twelfths, counted from where this channel is weakest; a negative hue turns the other way.
    const place = (((offset + hue * 12) % 12) + 12) % 12;
    // For hue 1/3, full saturation and lightness 0.5 the reach is 0.5. Red has place 4 and blue 8,
    // both limited to 1, which gives 0; green has place 0, limited to -1, which gives 1.
    return lightness - reach * constrain(Math.min(place - 3, 9 - place), -1, 1);
  };
  return [channel(0), channel(8), channel(4), alpha];
}
