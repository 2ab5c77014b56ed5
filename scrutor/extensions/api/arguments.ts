import { isRecord } from '../../protocol/foreign.ts';
import type { ContentRecord } from '../messages.ts';

/** Nothing holds an extension to these types: what it passes goes to the server as it is. */
export type Callback = (...values: unknown[]) => void;

/** For operations whose optional arguments may be left out before the callback. */
export function extractCallbackArgument(values: unknown[]): Callback | undefined {
  const last = values.at(-1);
  return typeof last === 'function' ? (last as Callback) : undefined;
}

/** The field for a request, if the argument is options and not the callback that has taken their place. */
export function evaluateOptionsField(evaluateOptions: unknown): object {
  return isRecord(evaluateOptions) ? { evaluateOptions } : {};
}

/** Hands over content and encoding; of a failure, neither. */
export function contentReply(callback: Callback | undefined) {
  return callback && (({ content, encoding }: Partial<ContentRecord>) => callback(content, encoding));
}

/** Adds a second name for a member. Its first use is warned of. */
export function defineDeprecatedProperty<Owner extends object>(
  object: Owner,
  className: string,
  oldName: string,
  newName: keyof Owner & string,
): Owner {
  let hasWarned = false;
  const get = () => {
    if (!hasWarned)
      console.warn(`${className}.${oldName} is deprecated. Use ${className}.${newName} instead`);
    hasWarned = true;
    return object[newName];
  };
  return Object.defineProperty(object, oldName, { get, enumerable: true });
}
