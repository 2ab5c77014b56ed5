import { safely } from './safely.ts';

interface Asker<Code> {
  arrived(code: Code): void;
  failed?(): void;
}

/**
 * Some browsers never request a script again once it has failed. So after the first failure nothing is fetched
 * ahead.
 */
let hasAnyFailed = false;

/** Code that is not in the first load: a panel, a tab, the code view. */
export class Piece<Code extends object> {
  private _code: Code | undefined;
  /** Those who wait; there is a list only while the code is on its way. */
  private _askers: Asker<Code>[] | undefined;

  /** `_import` runs at the first `use`, and again at the next one after it has failed. */
  constructor(private readonly _import: () => Promise<Code>) {}

  /** For code that has come with the first load. */
  static of<Code extends object>(code: Code): Piece<Code> {
    const piece = new Piece(async () => code);
    piece._code = code;
    return piece;
  }

  /**
   * Calls back at once when the code is there, otherwise when it has come, in the order of asking. A caller whose
   * `failed` was called is not called again.
   */
  use(arrived: (code: Code) => void, failed?: () => void): void {
    if (this._askers) this._askers.push({ arrived, failed });
    else if (this._code) arrived(this._code);
    else this._fetch([{ arrived, failed }]);
  }

  private async _fetch(askers: Asker<Code>[]): Promise<void> {
    this._askers = askers;
    try {
      this._code = await this._import();
    } catch (error) {
      hasAnyFailed = true;
      console.error(error);
    }
    this._askers = undefined;
    for (const { arrived, failed } of askers) {
      safely(() => {
        if (this._code) arrived(this._code);
        else failed?.();
      });
    }
  }
}

/** One after the other, so that the link stays free for the traffic and for whatever the user asks for. */
export function fetchInBackground([first, ...rest]: Pick<Piece<object>, 'use'>[]): void {
  if (!hasAnyFailed) first?.use(() => fetchInBackground(rest));
}
