import type { Registration } from './schema.ts';

/** One domain, in the notation that `registry.ts` describes. */
interface DomainTable {
  commands: Readonly<Record<string, string>>;
  events: Readonly<Record<string, string>>;
  enumerations: Readonly<Record<string, Readonly<Record<string, string>>>>;
}

/** What `ScrutorBackend.register` takes, from a table of domains by name. */
export function* registrationsOf(table: Readonly<Record<string, DomainTable>>): Generator<Registration> {
  for (const [domain, { commands, events, enumerations }] of Object.entries(table)) {
    for (const [name, members] of Object.entries(enumerations)) {
      yield { kind: 'enumeration', domain, name, members };
    }
    for (const [name, signature] of Object.entries(commands)) {
      const [parameters, reply] = parse(signature);
      const errorData = reply[0] === 'error.data';
      yield {
        kind: 'command',
        domain,
        name,
        parameters: parameters.map(parameter),
        reply: errorData ? reply.slice(1) : reply,
        errorData,
      };
    }
    for (const [name, signature] of Object.entries(events)) {
      yield { kind: 'event', domain, name, parameters: parse(signature)[0] };
    }
  }
}

/** `(a, b): c` gives the two lists. */
function parse(signature: string): [string[], string[]] {
  const [parameters, reply = ''] = signature.slice(1).split(')');
  return [list(parameters), list(reply.slice(1))];
}

function list(text: string): string[] {
  return text ? text.split(',').map(entry => entry.trim()) : [];
}

function parameter(entry: string) {
  const [name, type] = entry.split(': ');
  return { name: name.replace('?', ''), type, optional: name.endsWith('?') };
}
