/*
 * Picks a formatter by resource type: scripts, documents and style sheets go to the worker and are
 * answered later, while other types get their own text back at once. Both ways end in the same
 * callback, with a content and a mapping between its locations and those of the original.
 */
import { type ResourceType, resourceTypes } from '../../network/resource-type.ts';
import {
  type FormatterSourceMapping,
  IdentityFormatterSourceMapping,
  locationToPosition,
  positionToLocation,
} from '../../workspace/formatter-source-mapping.ts';
import { ScriptFormatter } from './script-formatter.ts';

export type FormattedCallback = (content: string, mapping: FormatterSourceMapping) => void;

/** Pretty-prints texts. What cannot be formatted comes back as it is. */
export interface Formatter {
  formatContent(mimeType: string, content: string, callback: FormattedCallback): void;
}

export const Formatter = { createFormatter, locationToPosition, positionToLocation };

function createFormatter(contentType: ResourceType): Formatter {
  return canFormat(contentType) ? new ScriptFormatter() : new IdentityFormatter();
}

export function canFormat(contentType: ResourceType): boolean {
  const { Script, Document, Stylesheet } = resourceTypes;
  return contentType === Script || contentType === Document || contentType === Stylesheet;
}

/** Answers at once, with the text itself. */
export class IdentityFormatter implements Formatter {
  formatContent(_mimeType: string, content: string, callback: FormattedCallback): void {
    // This runs before `formatContent` returns, so whatever the callback uses has to be ready
    // before the call.
    callback(content, new IdentityFormatterSourceMapping());
  }
}
