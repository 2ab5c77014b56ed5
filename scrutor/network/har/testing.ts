import Ajv from 'ajv';
import draft06 from 'ajv/dist/refs/json-schema-draft-06.json' with { type: 'json' };
import addFormats from 'ajv-formats';
// @ts-expect-error The package has no types: it is a record of schemas that refer to each other.
import schemas from 'har-schema';

// Not strict: the schemas have keywords of their own.
const validator = addFormats(new Ajv({ allErrors: true, strict: false }))
  .addMetaSchema(draft06)
  .addSchema(Object.values<object>(schemas));

/** Where an archive breaks the schema of HAR 1.2 by which validators judge it. */
export function harFaults(har: unknown): string[] {
  validator.validate('har.json#', har);
  return (validator.errors ?? []).map(({ instancePath, message }) => `${instancePath} ${message}`);
}
