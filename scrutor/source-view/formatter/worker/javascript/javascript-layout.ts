import type { AnyNode, Node, Program } from 'acorn';
import type { TokenNotes } from './token-notes.ts';

/** Notes for every token of the program how it is to be set off from the one before it. */
export function layOut(program: Program, notes: TokenNotes): void {
  // A list in place of recursion: sums of some thousand terms are trees of that depth.
  const nodes: AnyNode[] = [program];
  for (const node of nodes) {
    for (const value of Object.values(node)) {
      if (isNode(value)) nodes.push(value);
      else if (Array.isArray(value)) for (const part of value) if (isNode(part)) nodes.push(part);
    }
  }
  // The parts before the whole, whose layout may depend on theirs.
  for (const node of nodes.reverse())
    (rules[node.type] as ((node: AnyNode, notes: TokenNotes) => void) | undefined)?.(node, notes);
}

function isNode(value: unknown): value is AnyNode {
  return typeof value === 'object' && value !== null && 'type' in value;
}

/**
 * A rule speaks of the tokens that belong to the node itself. Where it says nothing, tokens stand side by side.
 * It finds them from the ends of the node and of its parts, since only the offsets of those are known.
 */
type Rules = {
  [Type in AnyNode['type']]?: (node: Extract<AnyNode, { type: Type }>, notes: TokenNotes) => void;
};

const rules: Rules = {
  Program({ body, end }, notes) {
    for (const { start } of body.slice(1)) notes.lineBreak(notes.at(start));
    if (body.length) notes.lineBreak(notes.at(end));
  },

  BlockStatement({ start, body, end }, notes) {
    lines(notes.at(start), body, end, notes);
  },
  StaticBlock({ start, body, end }, notes) {
    const open = notes.at(start) + 1;
    notes.blank(open);
    lines(open, body, end, notes);
  },
  ClassBody({ start, body, end }, notes) {
    lines(notes.at(start), body, end, notes);
  },

  IfStatement({ start, consequent, alternate }, notes) {
    notes.blank(notes.at(start) + 1);
    statementOrBlock(consequent, notes);
    if (!alternate) return;
    afterBody(consequent, notes);
    if (alternate.type === 'IfStatement') notes.blank(notes.at(alternate.start));
    else statementOrBlock(alternate, notes);
  },
  SwitchStatement({ start, discriminant, cases, end }, notes) {
    const open = notes.at(discriminant.end) + 1;
    notes.blank(notes.at(start) + 1, open);
    lines(open, cases, end, notes);
  },
  SwitchCase({ test, consequent, end }, notes) {
    if (test) notes.blank(notes.at(test.start));
    if (!consequent.length) return;
    for (const { start } of consequent) notes.lineBreak(notes.at(start));
    notes.deeper(notes.at(consequent[0].start), notes.at(end));
  },
  WhileStatement: loop,
  WithStatement: loop,
  DoWhileStatement({ body }, notes) {
    statementOrBlock(body, notes);
    afterBody(body, notes);
    notes.blank(notes.at(body.end) + 1);
  },
  ForStatement(node, notes) {
    const { start, init, test } = node;
    loop(node, notes);
    const first = init ? notes.at(init.end) : notes.at(start) + 2;
    const second = test ? notes.at(test.end) : first + 1;
    notes.blank(first + 1, second + 1);
  },
  ForInStatement(node, notes) {
    loop(node, notes);
    operator(node.left, notes);
  },
  ForOfStatement(node, notes) {
    loop(node, notes);
    if (node.await) notes.blank(notes.at(node.start) + 2);
    operator(node.left, notes);
  },

  BreakStatement: jump,
  ContinueStatement: jump,
  ReturnStatement: argument,
  ThrowStatement: argument,
  LabeledStatement({ body }, notes) {
    notes.blank(notes.at(body.start));
  },
  TryStatement({ block, handler, finalizer }, notes) {
    notes.blank(notes.at(block.start));
    if (handler) notes.blank(notes.at(handler.start));
    if (finalizer) notes.blank(notes.at(finalizer.start));
  },
  CatchClause({ start, body }, notes) {
    notes.blank(notes.at(start) + 1, notes.at(body.start));
  },

  VariableDeclaration({ start, declarations }, notes) {
    words(notes.at(start), notes.at(declarations[0].start), notes);
    list(declarations, notes);
  },
  VariableDeclarator({ id, init }, notes) {
    if (init) operator(id, notes);
  },

  FunctionDeclaration: functionLiteral,
  FunctionExpression: functionLiteral,
  ArrowFunctionExpression({ start, params, body, async }, notes) {
    if (async) notes.blank(notes.at(start) + 1);
    list(params, notes);
    const first = notes.at(body.start);
    notes.blank(first - 1, first);
  },

  ClassDeclaration: classLiteral,
  ClassExpression: classLiteral,
  MethodDefinition: member,
  PropertyDefinition(node, notes) {
    member(node, notes);
    const { key, computed, value } = node;
    if (!value) return;
    const equals = notes.at(key.end) + Number(computed);
    notes.blank(equals, equals + 1);
  },

  ObjectExpression({ start, properties, end }, notes) {
    const [open, close] = [notes.at(start), notes.at(end - 1)];
    // Beside a member that takes several lines, the others would be hard to find.
    if (notes.hasBreakBetween(open, close)) lines(open, properties, end, notes);
    else notes.enclose(open, close);
  },
  ObjectPattern({ start, properties, end }, notes) {
    notes.enclose(notes.at(start), notes.at(end - 1));
    list(properties, notes);
  },
  Property(node, notes) {
    const { kind, method, shorthand, value } = node;
    if (method || kind !== 'init') member(node, notes);
    else if (!shorthand) notes.blank(notes.at(value.start));
  },
  ArrayExpression: array,
  ArrayPattern: array,

  SequenceExpression({ expressions }, notes) {
    list(expressions, notes);
  },
  CallExpression(node, notes) {
    list(node.arguments, notes);
  },
  NewExpression(node, notes) {
    notes.blank(notes.at(node.callee.start));
    list(node.arguments, notes);
  },
  ImportExpression({ options }, notes) {
    if (options) notes.blank(notes.at(options.start));
  },
  AssignmentExpression: binary,
  AssignmentPattern: binary,
  BinaryExpression: binary,
  LogicalExpression: binary,
  ConditionalExpression({ test, consequent }, notes) {
    operator(test, notes);
    operator(consequent, notes);
  },
  UnaryExpression(node, notes) {
    if (node.operator.length > 1) argument(node, notes);
  },
  AwaitExpression: argument,
  YieldExpression: argument,

  ImportDeclaration: linkage,
  ExportAllDeclaration: linkage,
  ExportNamedDeclaration(node, notes) {
    if (node.declaration) notes.blank(notes.at(node.declaration.start));
    else linkage(node, notes);
  },
  ExportDefaultDeclaration({ start, declaration }, notes) {
    notes.blank(notes.at(start) + 1, notes.at(declaration.start));
  },
};

/** Between braces, each part on lines of its own. */
function lines(open: number, parts: Node[], end: number, notes: TokenNotes): void {
  const close = notes.at(end - 1);
  notes.enclose(open, close);
  for (const { start } of parts) notes.lineBreak(notes.at(start));
  notes.lineBreak(close);
}

function statementOrBlock({ type, start, end }: Node, notes: TokenNotes): void {
  const first = notes.at(start);
  if (type === 'BlockStatement') {
    notes.blank(first);
  } else {
    notes.lineBreak(first);
    notes.deeper(first, notes.at(end));
  }
}

/** For the word that goes on after the body: "else", "while". */
function afterBody({ type, end }: Node, notes: TokenNotes): void {
  if (type === 'BlockStatement') notes.blank(notes.at(end));
  else notes.lineBreak(notes.at(end));
}

/** Its head and its body. */
function loop({ start, body }: Node & { body: Node }, notes: TokenNotes): void {
  notes.blank(notes.at(start) + 1);
  statementOrBlock(body, notes);
}

function jump({ label }: { label?: Node | null }, notes: TokenNotes): void {
  if (label) notes.blank(notes.at(label.start));
}

function argument({ argument }: { argument?: Node | null }, notes: TokenNotes): void {
  if (argument) notes.blank(notes.at(argument.start));
}

function binary({ left }: { left: Node }, notes: TokenNotes): void {
  operator(left, notes);
}

/** The one that follows the operand. */
function operator({ end }: Node, notes: TokenNotes): void {
  const token = notes.at(end);
  notes.blank(token, token + 1);
}

/** What is separated by commas. */
function list(parts: Node[], notes: TokenNotes): void {
  for (const { start } of parts.slice(1)) notes.blank(notes.at(start));
}

/** After every comma: some of them stand for elements that are left out. */
function array({ start, elements, end }: Node & { elements: (Node | null)[] }, notes: TokenNotes): void {
  const open = notes.at(start);
  const close = notes.at(end - 1);
  notes.enclose(open, close);
  let token = open + 1;
  for (const element of elements) {
    const comma = element ? notes.at(element.end) : token;
    if (comma === close) return;
    token = comma + 1;
    notes.blank(token);
  }
}

/** From the first token to the last one, with blanks between them. A "*" belongs to the word after it. */
function words(first: number, last: number, notes: TokenNotes): void {
  for (let token = first + 1; token <= last; token++) if (!notes.is(token - 1, '*')) notes.blank(token);
}

interface FunctionNode extends Node {
  id?: Node | null;
  params: Node[];
  body: Node;
  async: boolean;
}

function functionLiteral({ start, id, params, body, async }: FunctionNode, notes: TokenNotes): void {
  // A method begins with its parameters.
  if (async && !notes.is(notes.at(start), '(')) notes.blank(notes.at(start) + 1);
  if (id) notes.blank(notes.at(id.start));
  list(params, notes);
  notes.blank(notes.at(body.start));
}

interface ClassNode extends Node {
  id?: Node | null;
  superClass?: Node | null;
  body: Node;
}

function classLiteral({ id, superClass, body }: ClassNode, notes: TokenNotes): void {
  if (id) notes.blank(notes.at(id.start));
  if (superClass) notes.blank(notes.at(superClass.start) - 1, notes.at(superClass.start));
  notes.blank(notes.at(body.start));
}

/** The words before its name. */
function member({ start, key, computed }: Node & { key: Node; computed: boolean }, notes: TokenNotes): void {
  words(notes.at(start), notes.at(key.start) - Number(computed), notes);
}

/** What modules take from each other: words, and lists in braces. */
function linkage({ start, end }: Node, notes: TokenNotes): void {
  let open = 0;
  for (let token = notes.at(start) + 1; token < notes.at(end); token++) {
    if (notes.is(token, '{')) open = token;
    if (notes.is(token, '}')) notes.enclose(open, token);
    else if (!notes.is(token, ',', ':', ';') && !notes.is(token - 1, '{')) notes.blank(token);
  }
}
