import { readDecimal } from './numbers.ts';

/** Phones enlarge text the more, the wider their shorter side is, in device-independent pixels. */
const narrowScreen = { width: 320, fontScale: 1.05 };
const wideScreen = { width: 800, fontScale: 1.3 };

const sizePattern = /^(0*[1-9]\d*)?$/;
const factorPattern = /^(0*([1-9]\d*(\.\d+)?|\.\d+))?$/;

/** The screen of an emulated device, stored as "800x600x1.5x0". Sizes are physical pixels; 0 asks for no override. */
export class DeviceMetrics {
  constructor(
    readonly width: number,
    readonly height: number,
    readonly deviceScaleFactor: number,
    readonly textAutosizing: boolean,
  ) {}

  /** The result may be invalid. Without the fourth part, autosizing is on. */
  static parseSetting(text: string): DeviceMetrics {
    const parts = text.split('x');
    if (parts.length < 3) return new DeviceMetrics(0, 0, 1, true);
    const [width, height, factor, autosizing] = parts;
    return new DeviceMetrics(
      Number.parseInt(width, 10),
      Number.parseInt(height, 10),
      readDecimal(factor),
      parts.length !== 4 || Number(autosizing) === 1,
    );
  }

  /** A wrong text gives an invalid field. Null for half a size, and when all three texts are wrong. */
  static parseUserInput(
    widthText: string,
    heightText: string,
    deviceScaleFactorText: string,
    textAutosizing: boolean,
  ): DeviceMetrics | null {
    if (!widthText !== !heightText) return null;
    const [width, height] = [widthText, heightText].map(text => (sizePattern.test(text) ? Number(text) : -1));
    const factor = factorPattern.test(deviceScaleFactorText) ? readDecimal(deviceScaleFactorText) : -1;
    if (width === -1 && height === -1 && factor === -1) return null;
    return new DeviceMetrics(width, height, factor, textAutosizing);
  }

  isValid(): boolean {
    return this.isWidthValid() && this.isHeightValid() && this.isDeviceScaleFactorValid();
  }

  isWidthValid(): boolean {
    return this.width >= 0;
  }

  isHeightValid(): boolean {
    return this.height >= 0;
  }

  isDeviceScaleFactorValid(): boolean {
    return this.deviceScaleFactor > 0;
  }

  /** Empty unless the record is valid and has a whole size. */
  toSetting(): string {
    if (!this.isValid() || !this.width || !this.height) return '';
    return [this.width, this.height, this.deviceScaleFactor, Number(this.textAutosizing)].join('x');
  }

  widthToInput(): string {
    return this.width > 0 ? String(this.width) : '';
  }

  heightToInput(): string {
    return this.height > 0 ? String(this.height) : '';
  }

  deviceScaleFactorToInput(): string {
    return this.isDeviceScaleFactorValid() ? String(this.deviceScaleFactor) : '';
  }

  /** How much the device enlarges text when it autosizes. */
  fontScaleFactor(): number {
    if (!this.isValid()) return 1;
    const shorterSide = Math.min(this.width, this.height) / this.deviceScaleFactor;
    if (shorterSide <= narrowScreen.width) return narrowScreen.fontScale;
    if (shorterSide >= wideScreen.width) return wideScreen.fontScale;
    const share = (shorterSide - narrowScreen.width) / (wideScreen.width - narrowScreen.width);
    return narrowScreen.fontScale + share * (wideScreen.fontScale - narrowScreen.fontScale);
  }
}
