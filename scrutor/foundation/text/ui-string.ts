import { vsprintf } from './format.ts';

/**
 * Every text that the user reads passes through here, in English. The format is a constant, since it is
 * also the key under which a translation would be found; what comes from outside is a substitution.
 */
export function UIString(format: string, ...substitutions: unknown[]): string {
  return vsprintf(format, substitutions);
}
