import type { Commands } from '../messages.ts';
import type { ExtensionPort } from './extension-port.ts';
import { ExtensionStatus, Refusal } from './extension-status.ts';
import { Fields } from './fields.ts';

/** Returns the answer. One that returns nothing has none, or gives it later with `request.answer`. */
export type Handler = (request: ExtensionRequest) => unknown;

/** One for each command, under the command's name. */
export type Handlers = { [Name in keyof typeof Commands as `_on${Name}`]: Handler };

/** Asks for code that may have to be fetched, as `Piece.use` does. */
type Fetch<Code> = (arrived: (code: Code) => void, failed: () => void) => void;

/** What a page has asked for, and the way back to it. */
export class ExtensionRequest extends Fields {
  private readonly _requestId: unknown;

  constructor(
    message: Record<string, unknown>,
    readonly port: ExtensionPort,
  ) {
    super(message);
    this._requestId = message.requestId;
  }

  /** As the browser has reported it; what the message says of its sender counts for nothing. */
  get origin(): string {
    return this.port.extension.origin;
  }

  /** The address of the path in that field, which never leads out of the extension's origin. */
  address(name: string): string | undefined {
    const given = this.optional(name, 'string');
    if (!given) return undefined;
    // What follows the path is for the page, and may be an address itself.
    const [path] = given.split(/[?#]/, 1);
    const components: string[] = [];
    for (const component of path.split('/')) {
      if (component === '..') components.pop();
      else if (component && component !== '.') components.push(component);
    }
    return `${this.origin}/${components.join('/')}${given.slice(path.length)}`;
  }

  /** Goes nowhere unless the page wants a reply. */
  answer(result: unknown): void {
    const requestId = this._requestId;
    if (result === undefined || !requestId || typeof requestId !== 'number') return;
    this.port.post({ command: 'callback', requestId, result });
  }

  /** Answers with what the step returns, or with why it failed. */
  run(step: () => unknown): void {
    try {
      this.answer(step());
    } catch (error) {
      this.answer(error instanceof Refusal ? error.status : ExtensionStatus.E_FAILED(String(error)));
    }
  }

  /** Runs the step when the code is there. The page's later requests wait: they may name what this one makes. */
  runAfter<Code>(fetch: Fetch<Code>, step: (code: Code) => unknown): void {
    const release = this.port.hold();
    const finish = (lastStep: () => unknown) => {
      this.run(lastStep);
      release();
    };
    fetch(
      code => finish(() => step(code)),
      () => finish(() => ExtensionStatus.E_FAILED('the panel could not be loaded')),
    );
  }
}
