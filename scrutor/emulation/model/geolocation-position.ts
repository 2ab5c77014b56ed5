import { readDecimal, readDegrees } from './numbers.ts';

/** Where the page is told that it is, in degrees. Stored as "51.5@-0.12:", followed by the error. */
export class GeolocationPosition {
  constructor(
    readonly latitude: number,
    readonly longitude: number,
    /** Unless it is empty, the page is told that no position is available. */
    readonly error: string,
  ) {}

  /** Always valid: a text that is no position reads as 0, 0. */
  static parseSetting(text: string): GeolocationPosition {
    const [, latitude = '', longitude = '', error = ''] = /^([^@:]*)@([^@:]*):([^:]*)$/.exec(text) ?? [];
    const position = new GeolocationPosition(readDecimal(latitude), readDecimal(longitude), error);
    return position.isValid() ? position : new GeolocationPosition(0, 0, '');
  }

  /** A text that is no number gives not-a-number. */
  static parseUserInput(
    latitudeText: string,
    longitudeText: string,
    errorFlag: boolean,
  ): GeolocationPosition {
    const error = errorFlag ? 'PositionUnavailable' : '';
    return new GeolocationPosition(readDegrees(latitudeText), readDegrees(longitudeText), error);
  }

  isValid(): boolean {
    return [this.latitude, this.longitude].every(Number.isFinite);
  }

  toSetting(): string {
    return `${this.latitude}@${this.longitude}:${this.error}`;
  }
}
