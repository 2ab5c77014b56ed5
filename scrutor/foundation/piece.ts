import { AskedOnce, type Reply } from './asked-once.ts';
import { UIString } from './text/ui-string.ts';

/**
 * Firefox never requests a script again once it has failed. So after the first failure nothing is fetched
 * ahead.
 */
let hasAnyFailed = false;

/** Code that is not in the first load: a panel, a tab, the code view. */
export class Piece<Code extends object> {
  private _code: AskedOnce<Code>;

  /** `fetchCode` runs at the first `use`, and again at the next one after it has failed. */
  constructor(fetchCode: () => Promise<Code>) {
    this._code = new AskedOnce(reply => answerWith(fetchCode, reply));
  }

  /** For code that has come with the first load. */
  static of<Code extends object>(code: Code): Piece<Code> {
    const piece = new Piece(async () => code);
    piece._code = new AskedOnce(reply => reply(null, code));
    return piece;
  }

  /**
   * Calls back at once when the code is there, otherwise when it has come, in the order of asking. A caller whose
   * `failed` was called is not called again.
   */
  use(arrived: (code: Code) => void, failed?: () => void): void {
    this._code.ask((_refusal, code) => {
      if (code) arrived(code);
      else failed?.();
    });
  }
}

async function answerWith<Code>(fetchCode: () => Promise<Code>, reply: Reply<Code>): Promise<void> {
  let code: Code;
  try {
    code = await fetchCode();
  } catch (error) {
    hasAnyFailed = true;
    console.error(error);
    reply(String(error));
    return;
  }
  reply(null, code);
}

/** What the user reads when code did not come: `failure` says which, and the rest what helps. */
export function missingCodeText(failure: string): string {
  return `${failure} ${UIString('Another click may help, else only a reload of the window, which drops the capture.')}`;
}

/** One after the other, so that the link stays free for the traffic and for whatever the user asks for. */
export function fetchInBackground([first, ...rest]: Pick<Piece<object>, 'use'>[]): void {
  if (!hasAnyFailed) first?.use(() => fetchInBackground(rest));
}
