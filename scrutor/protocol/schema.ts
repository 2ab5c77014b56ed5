import { toTitleCase } from '../foundation/text/text.ts';

/** What the client learns about a domain, entry by entry. */
export type Registration = CommandDescription | EventDescription | EnumerationDescription;

export interface CommandDescription {
  kind: 'command';
  domain: string;
  name: string;
  parameters: readonly Parameter[];
  /** The reply's fields in the order in which the callback receives them. */
  reply: readonly string[];
  /** Whether the callback receives the error's `data` before the fields. */
  errorData: boolean;
}

export interface Parameter {
  name: string;
  type: string;
  optional: boolean;
}

export interface EventDescription {
  kind: 'event';
  domain: string;
  name: string;
  parameters: readonly string[];
}

export interface EnumerationDescription {
  kind: 'enumeration';
  domain: string;
  name: string;
  /** Member name to the text on the wire. */
  members: Readonly<Record<string, string>>;
}

/** A protocol description as backends publish it. */
export interface Schema {
  domains: SchemaDomain[];
}

interface SchemaDomain {
  domain: string;
  types?: SchemaType[];
  commands?: {
    name: string;
    parameters?: { name: string; type?: string; $ref?: string; optional?: boolean }[];
    returns?: { name: string }[];
    error?: object;
  }[];
  events?: { name: string; parameters?: { name: string }[] }[];
}

interface SchemaType {
  id: string;
  type: string;
  enum?: string[];
  properties?: { name: string; type?: string; enum?: string[] }[];
}

/** The registrations that the schema stands for, domain by domain: enumerations, commands, events. */
export function generateCommands(schema: Schema): Registration[] {
  const types = new Map<string, string>();
  for (const { domain, types: declared = [] } of schema.domains) {
    for (const { id, type } of declared) types.set(`${domain}.${id}`, kindOf(type));
  }

  const registrations: Registration[] = [];
  for (const { domain, types: declared = [], commands = [], events = [] } of schema.domains) {
    for (const type of declared) registrations.push(...enumerations(domain, type));
    for (const { name, parameters = [], returns = [], error } of commands) {
      registrations.push({
        kind: 'command',
        domain,
        name,
        parameters: parameters.map(({ name, type, $ref, optional }) => ({
          name,
          type: $ref ? types.get($ref.includes('.') ? $ref : `${domain}.${$ref}`)! : kindOf(type!),
          optional: optional ?? false,
        })),
        reply: returns.map(field => field.name),
        errorData: Boolean(error),
      });
    }
    for (const { name, parameters = [] } of events) {
      registrations.push({ kind: 'event', domain, name, parameters: parameters.map(field => field.name) });
    }
  }
  return registrations;
}

function enumerations(domain: string, { id, type, enum: texts, properties = [] }: SchemaType) {
  const found: EnumerationDescription[] = [];
  const add = (name: string, values: string[]) => {
    const members = Object.fromEntries(values.map(text => [memberName(text), text]));
    found.push({ kind: 'enumeration', domain, name, members });
  };
  if (type === 'string' && texts) add(id, texts);
  if (type === 'object') {
    for (const property of properties) {
      if (property.type === 'string' && property.enum) add(id + toTitleCase(property.name), property.enum);
    }
  }
  return found;
}

/** What `typeof` says of a value of the schema's type. */
function kindOf(type: string): string {
  if (type === 'integer') return 'number';
  return type === 'array' ? 'object' : type;
}

/** "console-api" is `ConsoleAPI`, "dirxml" is `DirXML`. */
function memberName(text: string): string {
  return toTitleCase(text.replace(/-(\w)/g, (_, letter: string) => letter.toUpperCase())).replace(
    /HTML|XML|WML|API/gi,
    word => word.toUpperCase(),
  );
}
