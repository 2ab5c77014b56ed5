import { vsprintf } from '../../foundation/text/format.ts';
import { isRecord } from '../../protocol/foreign.ts';
import type { StatusRecord } from '../messages.ts';

/** Makes status records. Each failure goes to the browser's log as well: most requests want no reply. */
export const ExtensionStatus = {
  OK: (): StatusRecord => ({ code: 'OK', description: 'OK', details: [] }),
  E_EXISTS: failure('E_EXISTS', 'Object already exists: %s'),
  E_BADARG: failure('E_BADARG', 'Invalid argument %s: %s'),
  E_BADARGTYPE: failure('E_BADARGTYPE', 'Invalid type for argument %s: got %s, expected %s'),
  E_NOTFOUND: failure('E_NOTFOUND', 'Object not found: %s'),
  E_NOTSUPPORTED: failure('E_NOTSUPPORTED', 'Object does not support requested operation: %s'),
  E_PROTOCOLERROR: failure('E_PROTOCOLERROR', 'Scrutor protocol error: %s'),
  E_FAILED: failure('E_FAILED', 'Operation failed: %s'),
};

/** Ends a handler from within a check; the status is the request's answer. */
export class Refusal extends Error {
  constructor(readonly status: StatusRecord) {
    super(status.code);
  }
}

/** For operations that report with an error text, or without one. */
export function statusOf(error?: string | null): StatusRecord {
  return error ? ExtensionStatus.E_FAILED(error) : ExtensionStatus.OK();
}

function failure(code: string, description: string) {
  return (...details: unknown[]): StatusRecord => {
    // A page's record may contain itself, or have members that keep it from being written as text.
    const texts = details.map(detail => (isRecord(detail) ? '[object]' : String(detail)));
    console.log(`Extension server error: ${vsprintf(description, texts)}`);
    return { code, description, details, isError: true };
  };
}
