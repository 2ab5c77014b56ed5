/*
 * Checks how remote values and scopes are read, listed, called and assigned to. Some tests use
 * TestRuntime, which answers commands before the call returns, so that results can be compared at
 * once. The others use TestBackend, where a command waits until `answer` names its method; when
 * several of one method wait, the oldest gets the reply, so the order of the answers matters.
 * Assignments evaluate through Velsor.runtimeModel, which is therefore set up anew before each
 * test.
 */
import { beforeEach, expect, test } from 'vitest';
import { Velsor } from '../../foundation/velsor.ts';
import { startModels, TestBackend } from '../../network/testing.ts';
import { incompleteReply } from '../../protocol/foreign.ts';
import { RuntimeModel } from '../runtime-model.ts';
import { TestRuntime } from '../testing.ts';
import type { ObjectHandle } from './object-handle.ts';
import { RemoteObject } from './remote-object.ts';
import type { RemoteObjectProperty } from './remote-object-property.ts';
import { ScopeRemoteObject } from './scope-remote-object.ts';

let runtime: TestRuntime;

beforeEach(() => {
  startModels();
  Velsor.runtimeModel = new RuntimeModel(Velsor.resourceTreeModel);
  runtime = new TestRuntime();
});

/**
 * The arguments of one properties callback: the list, or null after a failure, then the internal
 * properties.
 */
type Answer = [RemoteObjectProperty<ObjectHandle>[] | null, unknown?];

/**
 * Returns what the callback was given, which works only when both property lists arrive before
 * loadFromObjectPerProto returns. With a TestBackend it would still be undefined here.
 */
function loadPerProto(object: ObjectHandle): Answer | undefined {
  let answer: Answer | undefined;
  RemoteObject.loadFromObjectPerProto(object, (...values) => {
    answer = values;
  });
  return answer;
}

test('an expression is assigned as what it evaluates to, also where JSON has no word for it', () => {
  const object: Record<string, unknown> = {};
  const errors: unknown[] = [];
  // "{ c: 3 }" would run as a block, so setPropertyValue puts it in parentheses; "[1, { b: 2 }]"
  // starts with a bracket and goes as it is. NaN, -Infinity and -0 differ from their JSON form and
  // are written into the text of the assigning function.
  for (const text of ['2.5', 'NaN', '-1 / 0', '-0', '"a"', '[1, { b: 2 }]', '{ c: 3 }', 'null', '']) {
    runtime.handle(object).setPropertyValue(text, text, error => errors.push(error));
  }
  // toEqual tells -0 from 0, so a sign lost on the way would show here.
  expect(object).toEqual({
    '2.5': 2.5,
    NaN: Number.NaN,
    '-1 / 0': Number.NEGATIVE_INFINITY,
    '-0': -0,
    '"a"': 'a',
    '[1, { b: 2 }]': [1, { b: 2 }],
    '{ c: 3 }': { c: 3 },
    null: null,
    '': undefined,
  });
  // Success is reported as undefined. Nine of them mean that each assignment answered exactly
  // once.
  expect(errors).toEqual(Array(9).fill(undefined));
  // Only the array and the object were evaluated to something with an object id; release sends
  // nothing for the other seven.
  expect(runtime.commands.filter(command => command === 'Runtime.releaseObject')).toHaveLength(2);
});

test('a number without a description is assigned by value', () => {
  const backend = new TestBackend();
  const object = RemoteObject.fromPayload({ type: 'object', objectId: '1' });
  object.setPropertyValue('a', '2.5', () => {});
  backend.answer('Runtime.evaluate', { result: { type: 'number', value: 2.5 } });
  const [{ params }] = backend.sent('Runtime.callFunctionOn');
  // The value is passed on without its description, and toEqual ignores members that are
  // undefined, such as the subtype.
  expect(params!.arguments).toEqual([{ value: 'a' }, { type: 'number', value: 2.5 }]);
  // The handle derives the description "2.5" from the value, so the number counts as expressible
  // in JSON and travels as an argument. A missing description pasted into the function would have
  // assigned undefined.
  expect(params!.functionDeclaration).not.toContain('undefined');
});

test('an expression or a setter that throws answers with what it threw', () => {
  const errors: unknown[] = [];
  const object = {
    set strict(_value: number) {
      throw new RangeError('no');
    },
  };
  runtime.handle(object).setPropertyValue('strict', 'nowhere.at', error => errors.push(error));
  // The expression threw, so nothing was assigned and there was no second command.
  expect(runtime.commands).toEqual(['Runtime.evaluate']);
  runtime.handle(object).setPropertyValue('strict', '1', error => errors.push(error));
  // A primitive has no object id and is refused before anything is evaluated.
  runtime.handle(1).setPropertyValue('strict', '1', error => errors.push(error));
  expect(errors).toEqual([
    'ReferenceError: nowhere is not defined',
    'RangeError: no',
    "Can't set a property of non-object.",
  ]);
});

test('own values are listed with the accessors of the whole chain, whose getters see the object itself', () => {
  class Base {
    name = 'base';
    get greeting(): string {
      return `I am ${this.name}`;
    }
  }
  const object = runtime.handle(Object.assign(new Base(), { name: 'own' }));
  const [properties] = loadPerProto(object)!;
  const names = properties!.map(({ name, isOwn }) => [name, isOwn]);
  // "greeting" sits on Base.prototype and "__proto__" on Object.prototype, so neither is own.
  // Inherited accessors come before the own properties.
  expect(names).toEqual([
    ['greeting', false],
    ['__proto__', false],
    ['name', true],
  ]);
  // Listing does not run the getter, so there is no value yet.
  expect(properties![0]).toMatchObject({ value: undefined, writable: false, setter: undefined });

  const read: unknown[] = [];
  object.getProperty(['greeting', 'length'], value => read.push(value!.value));
  expect(read).toEqual([8]);
});

test('each property is listed once, also by a backend that answers both questions with everything', () => {
  const value = { type: 'number', value: 1 };
  const get = { type: 'function', objectId: 'get' };
  const own = [
    { name: 'total', value, isOwn: true },
    { name: 'sum', get, isOwn: true },
  ];
  // Some read the getters themselves.
  const inherited = [
    { name: 'size', value },
    { name: 'sum', get },
  ];
  const backend = new TestBackend();
  const seen: unknown[] = [];
  RemoteObject.loadFromObjectPerProto(
    RemoteObject.fromPayload({ type: 'object', objectId: '1' }),
    properties => seen.push(...properties!.map(({ name, isOwn }) => [name, isOwn])),
  );
  // This answers the question for accessors, which is asked first. Of its four entries only "size"
  // is missing from the own names, so "total" and both "sum" are dropped in favour of the own
  // list.
  backend.answer('Runtime.getProperties', { result: [...own, ...inherited] });
  backend.answer('Runtime.getProperties', { result: own });
  expect(seen).toEqual([
    ['size', false],
    ['total', true],
    ['sum', true],
  ]);
});

test('when one of the two lists fails there is none, in whatever order they come', () => {
  const backend = new TestBackend();
  const answers: Answer[] = [];
  const load = () =>
    RemoteObject.loadFromObjectPerProto(
      RemoteObject.fromPayload({ type: 'object', objectId: '1' }),
      (...values) => answers.push(values),
    );
  load();
  backend.answer('Runtime.getProperties', 'gone');
  // A failure is not passed on until the other list has come, so the callback runs once per load.
  expect(answers).toEqual([]);
  backend.answer('Runtime.getProperties', { result: [] });
  load();
  backend.answer('Runtime.getProperties', { result: [] });
  backend.answer('Runtime.getProperties', {
    result: [],
    internalProperties: [{ name: '[[Empty]]' }, { name: '[[Value]]', value: { type: 'number', value: 1 } }],
  });
  expect(answers[0]).toEqual([null, null]);
  // "[[Empty]]" has no value and is left out. Internal properties are made without attributes,
  // which is why they count as writable.
  expect(answers[1]).toMatchObject([[], [{ name: '[[Value]]', writable: true }]]);
});

// The length is read from the description, in either kind of bracket, and only for the subtype
// "array". Without a number the fallback of 0 applies.
test.each([
  ['array', 'Array[16]', 16],
  ['array', 'Array(16)', 16],
  ['array', 'Array', 0],
  [undefined, 'Thing[16]', 0],
] as const)('a value of subtype %s described as %s has %d elements', (subtype, description, length) => {
  expect(RemoteObject.fromPayload({ type: 'object', subtype, description }).arrayLength()).toBe(length);
});

test('the variables of a scope are read once, and follow what is assigned to them', () => {
  const backend = new TestBackend();
  const scope = ScopeRemoteObject.fromPayload(
    { type: 'object', objectId: 'scope' },
    { number: 2, functionId: 'f' },
  );
  const seen: unknown[] = [];
  const read = () => loadPerPropertiesInto(seen, scope);
  read();
  // One reply is enough: a scope answers the question for accessors itself, with an empty list.
  backend.answer('Runtime.getProperties', { result: [{ name: 'a', value: { type: 'number', value: 1 } }] });
  scope.setPropertyValue('a', '{}', () => seen.push('assigned'));
  backend.answer('Runtime.evaluate', { result: { type: 'object', objectId: '7', description: 'Object' } });
  expect(backend.sent('Debugger.setVariableValue')[0].params).toEqual({
    scopeNumber: 2,
    variableName: 'a',
    newValue: { objectId: '7' },
    functionObjectId: 'f',
  });
  // Only now does the saved property get the new value, before the callback reports success.
  backend.answer('Debugger.setVariableValue');
  read();
  expect(seen).toEqual([['a', '1'], 'assigned', ['a', 'Object']]);
  // The first request has been answered and the second read came from the saved properties, so
  // none is waiting.
  expect(backend.sent('Runtime.getProperties')).toEqual([]);
});

// Unlike test.each, test.for hands over each row as one argument, hence the destructured array
// below.
test.for([
  [{ type: 'object', subtype: 'null', value: null }, { value: null }],
  [{ type: 'undefined' }, {}],
  [{ type: 'function', objectId: 'f' }, { objectId: 'f' }],
  [{ type: 'number', value: null, description: 'Infinity' }, 'The debugger sets no variable to Infinity.'],
] as const)('a variable is set to %j as %j', ([result, sent]) => {
  const backend = new TestBackend();
  const scope = ScopeRemoteObject.fromPayload({ type: 'object', objectId: 'scope' }, { number: 0 });
  let failure: string | undefined;
  scope.setPropertyValue('a', 'x', error => {
    failure = error;
  });
  backend.answer('Runtime.evaluate', { result });
  // A refusal is reported without sending a command. In the other rows the command is still
  // unanswered, so failure is undefined and the value sent is compared.
  expect(failure ?? backend.sent('Debugger.setVariableValue')[0].params!.newValue).toEqual(sent);
});

/**
 * Notes name and description, and expects each property to have a value, which an accessor lacks.
 */
function loadPerPropertiesInto(seen: unknown[], object: ObjectHandle): void {
  RemoteObject.loadFromObjectPerProto(object, properties =>
    seen.push(...properties!.map(({ name, value }) => [name, value!.description])),
  );
}

test('an object without a description reads as nothing, and can still be what an assignment has thrown', () => {
  const described = (payload: object) => RemoteObject.fromPayload(payload).description;
  const unnamed = { type: 'object', objectId: '2' };
  // A value with an object id is not described as "undefined" merely because it came without a
  // value; the others take their text from the value.
  expect([unnamed, { type: 'undefined' }, { type: 'number', value: 2 }].map(described)).toEqual([
    '',
    'undefined',
    '2',
  ]);
  const backend = new TestBackend();
  const errors: unknown[] = [];
  const assign = () =>
    RemoteObject.fromPayload({ type: 'object', objectId: '1' }).setPropertyValue('a', '1', error =>
      errors.push(error),
    );
  assign();
  backend.answer('Runtime.evaluate', { result: unnamed, wasThrown: true });
  assign();
  backend.answer('Runtime.evaluate', { result: { type: 'number', value: 1 } });
  backend.answer('Runtime.callFunctionOn', { result: unnamed, wasThrown: true });
  // The first throws while evaluating, the second while assigning. Neither has a description to
  // report, so both fall back to incompleteReply, and the failure is not mistaken for success.
  expect(errors).toEqual([incompleteReply, incompleteReply]);
});

test('a reply without what was asked for is a refusal', () => {
  const backend = new TestBackend();
  const object = RemoteObject.fromPayload({ type: 'object', objectId: '1' });
  const answers: unknown[] = [];
  const note = (...values: unknown[]) => answers.push(values);
  object.getOwnProperties(note);
  object.getProperty(['a'], note);
  object.callFunctionJSON({ text: '' }, undefined, note);
  object.setPropertyValue('a', '1', note);
  object.setPropertyValue('b', '1', note);
  // Lets the assignment to "a" get as far as its function call, while "b" still waits for its
  // evaluation. The empty replies below thus reach both stages.
  backend.answer('Runtime.evaluate', { result: { type: 'number', value: 1 } });
  // Answered commands leave the list and an empty reply starts no new one, so the loop ends.
  while (backend.commands.length) backend.answer(backend.commands[0].method, {});
  expect(answers).toEqual([[null, null], [null, false], [null], [incompleteReply], [incompleteReply]]);
});
