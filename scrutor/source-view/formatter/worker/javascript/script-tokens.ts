import { type Options, type Program, parse, tokTypes } from 'acorn';

/** Where something begins and ends in the text. */
export interface Spans {
  starts: number[];
  ends: number[];
}

/**
 * A parsed script with its tokens and comments. The last token is empty and marks the end of the text. Each
 * literal part of a template is one token, with the quote, brace or "${" on either side.
 */
export interface ParsedScript {
  program: Program;
  tokens: Spans;
  comments: Spans;
}

/** Throws when the text is neither a script nor a module. */
export function parseScript(text: string): ParsedScript {
  try {
    return parseAs('script', text);
  } catch {
    return parseAs('module', text);
  }
}

function parseAs(sourceType: Options['sourceType'], text: string): ParsedScript {
  const tokens: Spans = { starts: [], ends: [] };
  const comments: Spans = { starts: [], ends: [] };
  let isInTemplate = false;
  const program = parse(text, {
    sourceType,
    ecmaVersion: 'latest',
    allowHashBang: true,
    allowReturnOutsideFunction: true,
    preserveParens: true,
    onToken({ type, start, end }) {
      const isTemplate = type === tokTypes.template || type === tokTypes.invalidTemplate;
      if (isTemplate || isInTemplate) {
        tokens.ends[tokens.ends.length - 1] = end;
      } else {
        tokens.starts.push(start);
        tokens.ends.push(end);
      }
      isInTemplate = isTemplate;
    },
    onComment(_isBlock, _text, start, end) {
      comments.starts.push(start);
      comments.ends.push(end);
    },
  });
  return { program, tokens, comments };
}
