import type { DomainName, Registry } from './registry.ts';

/**
 * Error text, or null for success; after an error the reply fields are missing. What the backend sends is foreign,
 * so the fields are read with the functions of `foreign.ts`, as an event's are.
 */
export type ReplyCallback<Fields extends unknown[] = unknown[]> = (
  error: string | null,
  ...fields: Fields
) => void;

/** The commands and enumerations of a domain. */
export type Agent<Domain extends DomainName> = {
  readonly [Name in keyof Registry[Domain]['commands']]: Command<Registry[Domain]['commands'][Name]>;
} & Registry[Domain]['enumerations'];

/** The receiver of a domain's events; it need not handle them all. */
export type Dispatcher<Domain extends DomainName> = keyof Registry[Domain]['events'] extends never
  ? object
  : {
      [Name in keyof Registry[Domain]['events']]?: (
        ...parameters: Fields<Registry[Domain]['events'][Name]>
      ) => void;
    };

/**
 * Takes the parameters in their order, then a callback if the reply matters. Optional parameters may be left
 * out at the end or be undefined. `invoke` takes the parameters by name instead, and sends them unchecked.
 */
export interface Command<Signature> {
  (...values: Values<Split<Parameters<Signature>>, ReplyCallback<Reply<Signature>>>): void;
  invoke(
    parameters: Named<Split<Parameters<Signature>>[number]>,
    callback?: ReplyCallback<Reply<Signature>>,
  ): void;
}

type Parameters<Signature> = Signature extends `(${infer List})${string}` ? List : never;
type Reply<Signature> = Signature extends `(${string}): ${infer List}` ? Unknowns<Split<List>> : [];
type Fields<Signature> = Unknowns<Split<Parameters<Signature>>>;
type Unknowns<Names extends string[]> = { [Index in keyof Names]: unknown };

interface Kinds {
  string: string;
  number: number;
  boolean: boolean;
  object: object;
}

/** One form for each number of optional parameters given, since the callback moves up. */
type Values<Names extends string[], Callback> = Names extends [infer First, ...infer Rest extends string[]]
  ? First extends `${string}?: ${infer Kind extends keyof Kinds}`
    ? [callback?: Callback] | [value: Kinds[Kind] | undefined, ...Values<Rest, Callback>]
    : First extends `${string}: ${infer Kind extends keyof Kinds}`
      ? [value: Kinds[Kind], ...Values<Rest, Callback>]
      : never
  : [callback?: Callback];

type Named<Entries extends string> = {
  [Entry in Entries as Entry extends `${string}?: ${string}` ? never : Name<Entry>]: KindOf<Entry>;
} & {
  [Entry in Entries as Entry extends `${string}?: ${string}` ? Name<Entry> : never]?: KindOf<Entry>;
};
type Name<Entry> = Entry extends `${infer Text}?: ${string}`
  ? Text
  : Entry extends `${infer Text}: ${string}`
    ? Text
    : never;
type KindOf<Entry> = Entry extends `${string}: ${infer Kind extends keyof Kinds}` ? Kinds[Kind] : never;

type Split<List extends string> = List extends ''
  ? []
  : List extends `${infer First},${infer Rest}`
    ? [Trim<First>, ...Split<Rest>]
    : [Trim<List>];
type Trim<Text extends string> = Text extends ` ${infer Rest}` | `\n${infer Rest}` ? Trim<Rest> : Text;
