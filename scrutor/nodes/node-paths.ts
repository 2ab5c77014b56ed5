import type { DOMNode } from '../dom/dom-node.ts';

// Names, ids and classes are the page's own. Whatever they hold, they stay one word of the selector or path.

interface DOMNodePathStep {
  value: string;
  /** The step alone finds its node, so that the path needs nothing above it. */
  optimized?: boolean;
}

const topElementNames = ['html', 'head', 'body'];

/** A selector for a new rule, or a short name for the node. With `justSelector` it is as short as it can be. */
export function appropriateSelectorFor(node: DOMNode, justSelector?: boolean): string {
  const name = node.localName() || node.nodeName().toLowerCase();
  if (!isElement(node)) return name;
  const pseudoType = node.pseudoType();
  if (pseudoType && node.parentNode)
    return `${appropriateSelectorFor(node.parentNode, justSelector)}::${pseudoType}`;
  const type = node.getAttribute('type');
  if (name === 'input' && type && !node.getAttribute('id') && !node.getAttribute('class')) {
    return `input[type=${cssString(type)}]`;
  }
  return cssPath(node, justSelector);
}

/** Empty for anything but an element. An optimized path begins with a bare id, or at the body or the head. */
export function cssPath(node: DOMNode, optimized = false): string {
  const steps = stepsDownTo(node, current => cssPathStep(current, optimized));
  return steps.map(step => step.value).join(' > ');
}

/** An optimized path begins at the nearest element with an id. */
export function xPath(node: DOMNode, optimized = false): string {
  if (node.nodeType() === Node.DOCUMENT_NODE) return '/';
  const steps = stepsDownTo(node, current => xPathStep(current, optimized));
  return (steps[0]?.optimized ? '' : '/') + steps.map(step => step.value).join('/');
}

/** Each once, in their order. */
export function classNamesOf(node: DOMNode): string[] {
  // Only these blanks part classes; a no-break space belongs to a name.
  return [...new Set(node.getAttribute('class')?.match(/[^ \t\n\f\r]+/g))];
}

function stepsDownTo(
  node: DOMNode,
  stepOf: (node: DOMNode) => DOMNodePathStep | undefined,
): DOMNodePathStep[] {
  const steps: DOMNodePathStep[] = [];
  for (let current: DOMNode | undefined = node; current; current = current.parentNode) {
    const step = stepOf(current);
    if (step) steps.push(step);
    if (!step || step.optimized) break;
  }
  return steps.reverse();
}

function cssPathStep(node: DOMNode, optimized: boolean): DOMNodePathStep | undefined {
  if (!isElement(node)) return undefined;
  const name = cssIdentifier(node.nodeNameInCorrectCase());
  const id = node.getAttribute('id');
  if (id) return { value: `${optimized ? '' : name}#${cssIdentifier(id)}`, optimized: true };
  const parent = node.parentNode;
  if (!parent || parent.nodeType() === Node.DOCUMENT_NODE) return { value: name, optimized: true };
  if (optimized && topElementNames.includes(node.nodeName().toLowerCase()))
    return { value: name, optimized: true };
  return { value: name + distinctionAmong(parent.children()?.filter(isElement) ?? [], node) };
}

/** What tells the element from the others of its name: nothing, its classes, or else its place. */
function distinctionAmong(elements: DOMNode[], node: DOMNode): string {
  const name = node.nodeNameInCorrectCase();
  const namesakes = elements.filter(other => other !== node && other.nodeNameInCorrectCase() === name);
  if (!namesakes.length) return '';
  const classNames = classNamesOf(node);
  const hasAllClasses = (other: DOMNode) => {
    const otherNames = classNamesOf(other);
    return classNames.every(className => otherNames.includes(className));
  };
  if (namesakes.some(hasAllClasses)) return `:nth-child(${elements.indexOf(node) + 1})`;
  return classNames.map(className => `.${cssIdentifier(className)}`).join('');
}

function cssIdentifier(text: string): string {
  if (/^-?[a-z_][\w-]*$/i.test(text)) return text;
  return text.replace(/^[\d-]|[^\w\u00a0-\uffff-]/g, (character, index) => {
    const escaped = cssEscape(character);
    return index === text.length - 1 ? escaped.trimEnd() : escaped;
  });
}

function cssString(text: string): string {
  return `"${text.replace(/["\\]/g, '\\$&').replace(/[\n\r\f]/g, cssEscape)}"`;
}

function cssEscape(character: string): string {
  return `\\${character.charCodeAt(0).toString(16).padStart(2, '0')} `;
}

function xPathStep(node: DOMNode, optimized: boolean): DOMNodePathStep | undefined {
  const index = xPathIndex(node);
  if (index < 0) return undefined;
  const id = optimized && isElement(node) && node.getAttribute('id');
  if (id) return { value: `//*[@id=${xPathLiteral(id)}]`, optimized: true };
  return {
    value: xPathNodeTest(node) + (index ? `[${index}]` : ''),
    optimized: node.nodeType() === Node.DOCUMENT_NODE,
  };
}

function xPathNodeTest(node: DOMNode): string {
  switch (node.nodeType()) {
    case Node.ELEMENT_NODE: {
      const name = node.localName();
      return /^[\p{L}_][\p{L}\d_.-]*$/u.test(name) ? name : `*[local-name()=${xPathLiteral(name)}]`;
    }
    case Node.ATTRIBUTE_NODE:
      return `@${node.nodeName()}`;
    case Node.TEXT_NODE:
    case Node.CDATA_SECTION_NODE:
      return 'text()';
    case Node.PROCESSING_INSTRUCTION_NODE:
      return 'processing-instruction()';
    case Node.COMMENT_NODE:
      return 'comment()';
    default:
      return '';
  }
}

/** The place among its like, from 1. It is 0 where there is no other, and -1 for what is not a child at all. */
function xPathIndex(node: DOMNode): number {
  const alike = node.parentNode?.children()?.filter(sibling => areAlike(node, sibling)) ?? [];
  if (alike.every(sibling => sibling === node)) return 0;
  return alike.indexOf(node) + 1 || -1;
}

function areAlike(node: DOMNode, other: DOMNode): boolean {
  const kindOf = (it: DOMNode) =>
    it.nodeType() === Node.CDATA_SECTION_NODE ? Node.TEXT_NODE : it.nodeType();
  return kindOf(node) === kindOf(other) && (!isElement(node) || node.localName() === other.localName());
}

/** XPath has no escapes: a text with both kinds of quotes has to be put together from pieces. */
function xPathLiteral(text: string): string {
  if (!text.includes('"')) return `"${text}"`;
  if (!text.includes("'")) return `'${text}'`;
  return `concat("${text.replaceAll('"', `", '"', "`)}")`;
}

function isElement(node: DOMNode): boolean {
  return node.nodeType() === Node.ELEMENT_NODE;
}
