import type { DomainName, Registry } from '../../scrutor/protocol/registry.ts';
import type { Command } from '../../scrutor/protocol/signatures.ts';

/** One side of the shop's page, such as its frames or its style sheets. It keeps its own state. */
export interface Domain {
  /** What no domain lists is answered as behind a proxy: with yes, or where data is asked for, with no. */
  readonly commands: Commands;
  /** The page loads again. What is sent here goes ahead of the stage's own event. */
  reloading?(stage: LoadStage): void;
}

/**
 * In this order, though a further reload may cut one short:
 *
 * - `started`: the document is asked for; the old one is still there.
 * - `leaving`: the old document ends, and its remote objects with it. Then comes `Page.frameNavigated`.
 * - `entered`: the new document is there, as it was at the start.
 * - `parsed`: its sheets and scripts have been read. Then comes `Page.domContentEventFired`.
 * - `framed`: the document of its child frame is there, too.
 * - `loaded`: everything has come. Then comes `Page.loadEventFired`.
 */
export type LoadStage = 'started' | 'leaving' | 'entered' | 'parsed' | 'framed' | 'loaded';

/**
 * Handlers by the command's full name, with its parameters as the registry types them. A handler gives the reply's
 * fields, nothing where there are none, or a promise to answer late; it throws a `Refusal` to say no. The events
 * that it sends go ahead of the reply.
 */
export type Commands = { readonly [Entry in CommandEntry as Entry['method']]?: Handler<Entry['params']> };

export type Handler<Params> = (params: Params) => Fields | Promise<Fields>;

// biome-ignore lint/suspicious/noConfusingVoidType: many handlers only act.
export type Fields = object | void;

type CommandEntry = {
  [Name in DomainName]: {
    [Key in keyof Registry[Name]['commands'] & string]: {
      method: `${Name}.${Key}`;
      params: Parameters<Command<Registry[Name]['commands'][Key]>['invoke']>[0];
    };
  }[keyof Registry[Name]['commands'] & string];
}[DomainName];

/** An ordinary "no". The front-end may show the message. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly data?: object,
  ) {
    super(message);
  }
}

export function refuse(message: string): never {
  throw new Refusal(message);
}
