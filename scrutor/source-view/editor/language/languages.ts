/*
 * Finds the CodeMirror language for a MIME type. The common languages are built once, when the
 * module loads, and are handed out directly; the others are functions that return a promise.
 * languageOf reduces the type to its bare name, takes the first pattern that matches and calls the
 * function if there is one. Callers thus have to cope with a language, a promise or nothing. A
 * language from a function is a new object on each call, so it cannot be recognized by identity.
 */
import { jsonLanguage } from '@codemirror/lang-json';
import { xmlLanguage } from '@codemirror/lang-xml';
import { type Language, LRLanguage, StreamLanguage } from '@codemirror/language';
import { parseMixed } from '@lezer/common';
import { styleTags } from '@lezer/highlight';
import { css, javascript, markup, ofFamily } from './grammars.ts';
import { tagEnd } from './token-types.ts';

/**
 * CSS below takes the block part alone, as it has no line comments.
 */
const slashComments = { commentTokens: { line: '//', block: { open: '/*', close: '*/' } } };
const markupComments = { commentTokens: { block: { open: '<!--', close: '-->' } } };

const scripts = LRLanguage.define({ name: 'javascript', parser: javascript, languageData: slashComments });
const styles = LRLanguage.define({
  name: 'css',
  parser: css,
  languageData: { commentTokens: { block: slashComments.commentTokens.block } },
});
/**
 * Takes the parsers of the two languages above, not the bare grammars: these carry the comment
 * signs, so that a script inside a page is commented out with "//" and not with "<!--".
 */
const documents = LRLanguage.define({
  name: 'html',
  parser: markup(scripts.parser, styles.parser),
  languageData: markupComments,
});
const json = jsonLanguage.configure({ props: [ofFamily('json')] });
const xml = xmlLanguage.configure({ props: [ofFamily('xml'), styleTags({ EndTag: tagEnd })] });

/** By patterns of MIME types, the first match first. What is rare comes over the network when it is needed. */
const languages: [pattern: RegExp, language: Language | (() => Promise<Language>)][] = [
  [/javascript|jscript|ecmascript/, scripts],
  [/^text\/css$/, styles],
  [/^text\/html$|^application\/x-(?:aspx|jsp)$/, documents],
  [/[/+-]json$/, json],
  [/[/+]xml$|^text\/xsl$/, xml],
  [/typescript$/, async () => scripts.configure({ dialect: 'ts' }, 'typescript')],
  [/^text\/jsx$/, async () => scripts.configure({ dialect: 'jsx' }, 'jsx')],
  [/^text\/x-php$/, phpScripts],
  [/^application\/x-httpd-php$/, phpDocuments],
  [/^text\/x-c(?:\+\+)?src$/, async () => StreamLanguage.define((await cLike()).cpp)],
  [/^text\/x-java$/, async () => StreamLanguage.define((await cLike()).java)],
  [/^text\/x-csharp$/, async () => StreamLanguage.define((await cLike()).csharp)],
  [
    /^text\/(?:x-)?scss$/,
    async () => StreamLanguage.define((await import('@codemirror/legacy-modes/mode/css')).sCSS),
  ],
  [
    /^text\/(?:x-)?coffeescript$/,
    async () =>
      StreamLanguage.define((await import('@codemirror/legacy-modes/mode/coffeescript')).coffeeScript),
  ],
  [
    /^text\/x-python$/,
    async () => StreamLanguage.define((await import('@codemirror/legacy-modes/mode/python')).python),
  ],
  [
    /^(?:text|application)\/x-sh$/,
    async () => StreamLanguage.define((await import('@codemirror/legacy-modes/mode/shell')).shell),
  ],
];

/** None for plain text and for types that nobody knows. Parameters of the type do not matter. */
export function languageOf(mimeType: string): Language | Promise<Language> | undefined {
  // " Text/CSS; charset=utf-8" becomes "text/css". The patterns are in lower case and some are
  // anchored at both ends, so they would miss the raw form.
  const type = mimeType.split(';', 1)[0].trim().toLowerCase();
  const language = languages.find(([pattern]) => pattern.test(type))?.[1];
  // Languages are objects, so a function can only be a loader. If its import fails, the caller
  // gets the rejected promise.
  return typeof language === 'function' ? language() : language;
}

function cLike() {
  return import('@codemirror/legacy-modes/mode/clike');
}

async function phpScripts(): Promise<Language> {
  const { clike } = await cLike();
  return StreamLanguage.define(
    clike({
      name: 'php',
      keywords: words(
        'abstract as class clone const declare echo enddeclare endfor endforeach endif endswitch endwhile ' +
          'extends final fn function global goto implements include include_once instanceof insteadof ' +
          'interface namespace new print private protected public readonly require require_once return ' +
          'static throw trait use var yield',
      ),
      blockKeywords: words('case catch default do else elseif finally for foreach if match switch try while'),
      atoms: words('true false null TRUE FALSE NULL'),
      multiLineStrings: true,
      hooks: {
        // The "$" has been read when the hook is called; this adds the rest, so "$total_2" is one
        // token.
        $: (stream: { eatWhile(pattern: RegExp): boolean }) => {
          stream.eatWhile(/[\w$]/);
          return 'variableName.special';
        },
        '#': (stream: { skipToEnd(): void }) => {
          // The stream holds a single line, so the comment ends with it.
          stream.skipToEnd();
          return 'comment';
        },
      },
    }),
  );
}

/** Markup with scripts for the server in "<? … ?>". */
async function phpDocuments(): Promise<Language> {
  // The nodes that HTML calls ProcessingInst are parsed as PHP from "<?" on; null leaves the
  // others as they are. The wrapper is added to those that the parser has, so scripts and style
  // sheets keep their own parsers.
  const { parser } = await phpScripts();
  const wrap = parseMixed(node => (node.name === 'ProcessingInst' ? { parser } : null));
  return documents.configure({ wrap }, 'php');
}

/**
 * "true null" becomes { true: true, null: true }, the form in which the C-like mode looks words
 * up. Lists that span several strings need the blank at the end of each, or two words would merge
 * into one.
 */
function words(text: string): Record<string, true> {
  return Object.fromEntries(text.split(' ').map(word => [word, true]));
}
