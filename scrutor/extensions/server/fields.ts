import { isRecord } from '../../protocol/foreign.ts';
import { ExtensionStatus, Refusal } from './extension-status.ts';

interface Types {
  string: string;
  number: number;
  boolean: boolean;
  object: Record<string, unknown>;
}

/** A record that a page has sent. Reading a field of the wrong type refuses the request. */
export class Fields {
  constructor(private readonly _record: Record<string, unknown>) {}

  required<Type extends keyof Types>(name: string, type: Type): Types[Type] {
    const value = this._record[name];
    if (typeof value === type && value !== null) return value as Types[Type];
    throw new Refusal(ExtensionStatus.E_BADARGTYPE(name, typeof value, type));
  }

  /** Null counts as not given. */
  optional<Type extends keyof Types>(name: string, type: Type): Types[Type] | undefined {
    return (this._record[name] ?? undefined) === undefined ? undefined : this.required(name, type);
  }

  flag(name: string): boolean {
    return this.optional(name, 'boolean') ?? false;
  }

  /** Of any type, but with an end: whoever shows it may walk through it. */
  value(name: string): unknown {
    const value = this._record[name];
    if (containsItself(value)) throw new Refusal(ExtensionStatus.E_BADARG(name, 'it contains itself'));
    return value;
  }
}

function containsItself(root: unknown): boolean {
  const states = new Map<object, 'open' | 'sound'>();
  const visit = (value: unknown): boolean => {
    if (!isRecord(value)) return false;
    if (states.has(value)) return states.get(value) === 'open';
    states.set(value, 'open');
    if (Object.values(value).some(visit)) return true;
    states.set(value, 'sound');
    return false;
  };
  return visit(root);
}
