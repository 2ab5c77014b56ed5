import { readDegrees } from './numbers.ts';

/** How the emulated device is turned about its Z, X and Y axes, in degrees. Stored as JSON. */
export class DeviceOrientation {
  constructor(
    readonly alpha: number,
    readonly beta: number,
    readonly gamma: number,
  ) {}

  /** Always valid: a text that is no orientation reads as 0, 0, 0. */
  static parseSetting(text: string): DeviceOrientation {
    try {
      const { alpha, beta, gamma } = JSON.parse(text);
      const orientation = new DeviceOrientation(alpha, beta, gamma);
      if (orientation.isValid()) return orientation;
    } catch {
      // Nothing is stored, or something of another program.
    }
    return new DeviceOrientation(0, 0, 0);
  }

  /** A text that is no number gives not-a-number. */
  static parseUserInput(alphaText: string, betaText: string, gammaText: string): DeviceOrientation {
    return new DeviceOrientation(readDegrees(alphaText), readDegrees(betaText), readDegrees(gammaText));
  }

  isValid(): boolean {
    return [this.alpha, this.beta, this.gamma].every(Number.isFinite);
  }

  toSetting(): string {
    const { alpha, beta, gamma } = this;
    return JSON.stringify({ alpha, beta, gamma });
  }
}
