/** An escape, a quoted text, the name of a pseudo-class or pseudo-element, or any one character. */
const tokens = /\\(?:[\da-f]{1,6}\s?|.)|"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'|::?[\w-]+|./gis;

const pseudoName = /^::?[\w-]/;
const betweenCompounds = /^[\s>+~,]$/;

/** Such an escape takes the blank after it for its end, also one that only comes to stand there. */
const openEscape = /^\\[\da-f]+$/i;

/**
 * The selector without its pseudo-classes and pseudo-elements, which say when and not whether it applies. It matches
 * at least what the given one can: "a:not(:hover) > ::after" becomes "a > *".
 */
export function withoutPseudoParts(selector: string): string {
  let plain = '';
  let compound = '';
  let hadPseudoPart = false;
  let followsPseudoName = false;
  let argumentDepth = 0;
  let isInBrackets = false;
  const endCompound = () => {
    plain += compound || (hadPseudoPart ? '*' : '');
    compound = '';
    hadPseudoPart = false;
  };

  for (const token of selector.match(tokens) ?? []) {
    const opensArgument = followsPseudoName && token === '(';
    followsPseudoName = false;
    if (argumentDepth || opensArgument) {
      if (token === '(') argumentDepth++;
      if (token === ')') argumentDepth--;
    } else if (isInBrackets || token === '[') {
      compound += token;
      isInBrackets = token !== ']';
    } else if (pseudoName.test(token)) {
      hadPseudoPart = true;
      followsPseudoName = true;
    } else if (betweenCompounds.test(token)) {
      endCompound();
      plain += token;
    } else {
      compound += openEscape.test(token) ? `${token} ` : token;
    }
  }
  endCompound();
  return plain;
}
