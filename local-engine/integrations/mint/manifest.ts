/*
 * Turns the JSON text of a manifest into a checked object or throws an error that says what is
 * wrong. A JSON schema, put together from small builders, limits the shape and the values of
 * single fields. `parseManifest` then checks what a schema can hardly express: that host, key
 * settings and path inputs agree with each other. `callEndpoint` relies on these rules when it
 * builds a request.
 */
import { createHash } from 'node:crypto';
import type { JsonSchemaType } from '@modelcontextprotocol/sdk/validation';
import { AjvJsonSchemaValidator } from '@modelcontextprotocol/sdk/validation/ajv';
import { isLocalOrPrivateHost } from '../../../src/engine/connectors/localHosts';
import type { ConnectorMintManifest } from '../../../src/engine/connectors/types';

/**
 * Unknown properties are refused everywhere. All known ones are required unless the caller lists
 * those that are, so a new optional property needs such a list.
 */
const objectSchema = (properties: Record<string, unknown>, required = Object.keys(properties)) => ({
  type: 'object',
  properties,
  required,
  additionalProperties: false,
});
/**
 * JSON Schema also accepts a match in the middle of a string, so each pattern needs its own `^`
 * and `$`.
 */
const patternSchema = (pattern: string) => ({ type: 'string', pattern });
const descriptionSchema = { type: 'string', maxLength: 400 };

const fieldSchema = objectSchema(
  {
    type: { enum: ['string', 'integer', 'number', 'boolean'] },
    location: { enum: ['query', 'path'] },
    maxLength: { type: 'integer', minimum: 1 },
    minimum: { type: 'number' },
    maximum: { type: 'number' },
    description: descriptionSchema,
  },
  ['type', 'location'],
);

/**
 * This is a schema for a schema: it describes how a manifest may declare the inputs of an
 * endpoint. The names consist of characters that `\w` matches, so each of them can be a
 * placeholder in a path.
 */
const inputSchema = objectSchema({
  type: { const: 'object' },
  properties: {
    type: 'object',
    propertyNames: { pattern: '^[A-Za-z][A-Za-z0-9_]{0,63}$' },
    additionalProperties: fieldSchema,
    maxProperties: 20,
  },
  required: { type: 'array', items: { type: 'string' } },
});

/**
 * The path pattern refuses segments that are just one or two dots: `/v1/../x` fails, but `/v1/..x`
 * passes. It also allows no `?`, `#` or `%`, so a template cannot bring its own query or encoded
 * characters.
 */
const endpointSchema = objectSchema(
  {
    id: patternSchema('^[a-z][a-z0-9_]{0,63}$'),
    description: descriptionSchema,
    method: { const: 'GET' },
    access: { const: 'read' },
    pathTemplate: patternSchema('^(?:/(?!\\.{1,2}(?:/|$))[A-Za-z0-9._{}-]*)+$'),
    inputSchema,
    responseLimits: objectSchema({
      timeoutMs: { type: 'integer', minimum: 100, maximum: 60_000 },
      maxBytes: { type: 'integer', minimum: 1, maximum: 1024 * 1024 },
    }),
  },
  ['id', 'method', 'access', 'pathTemplate', 'inputSchema', 'responseLimits'],
);

/**
 * The base URL can have no port, user name or final slash. Its host is therefore a plain name that
 * can be compared with `allowedHosts`, and a path that starts with a slash can simply be appended.
 */
const manifestSchema = objectSchema({
  serviceId: patternSchema('^[a-z][a-z0-9-]{1,63}$'),
  version: { const: '1.0.0' },
  baseUrl: patternSchema('^https://[a-z0-9.-]+(?:/[A-Za-z0-9._-]+)*$'),
  allowedHosts: {
    type: 'array',
    items: patternSchema('^[a-z0-9-]+(?:\\.[a-z0-9-]+)+$'),
    minItems: 1,
    maxItems: 1,
  },
  auth: objectSchema(
    {
      type: { enum: ['apiKeyHeader', 'bearer', 'none'] },
      envName: patternSchema('^TOLVA_CM_[A-Z0-9_]{1,55}$'),
      headerName: patternSchema('^[A-Za-z0-9-]{1,64}$'),
    },
    ['type'],
  ),
  endpoints: { type: 'array', items: endpointSchema, minItems: 1, maxItems: 50 },
}) as JsonSchemaType;

/**
 * The schema is compiled once, when the module loads, and then serves for all manifests.
 */
const validate = new AjvJsonSchemaValidator().getValidator<ConnectorMintManifest>(manifestSchema);

function parse(json: string): unknown {
  try {
    return JSON.parse(json);
  } catch {
    throw new Error('The manifest is not JSON.');
  }
}

/** Checks that the placeholders of the path are exactly the required path inputs. */
const hasMatchingPath = ({
  pathTemplate,
  inputSchema,
}: ConnectorMintManifest['endpoints'][number]) => {
  // For `/users/{id}` this gives `id`. Repeated placeholders stay in the list, so `/{id}/{id}`
  // does not match a single input `id`.
  const placeholders = [...pathTemplate.matchAll(/\{(\w+)\}/g)].map(([, name]) => name);
  const inPath = Object.keys(inputSchema.properties).filter(
    (name) => inputSchema.properties[name]?.location === 'path',
  );
  // Once the complete placeholders are removed, a remaining brace means a broken one, as in
  // `/users/{id`.
  const isClosed = !/[{}]/.test(pathTemplate.replace(/\{\w+\}/g, ''));
  // An optional path input could be missing in a call, and `buildUrl` would then write “undefined”
  // into the address.
  const areNeeded = inPath.every((name) => inputSchema.required.includes(name));
  return isClosed && areNeeded && placeholders.toSorted().join() === inPath.toSorted().join();
};

/** Parses and checks a manifest. A valid manifest can only read, and only from its one host. */
export function parseManifest(json: string): ConnectorMintManifest {
  // The schema has to come first, because the checks below rely on the fields and types that it
  // guarantees.
  const { valid, data: manifest, errorMessage } = validate(parse(json));
  if (!valid) throw new Error(`The manifest is not valid: ${errorMessage}.`);
  const { auth, baseUrl, allowedHosts, endpoints } = manifest;
  const { host } = new URL(baseUrl);
  if (isLocalOrPrivateHost(host)) throw new Error(`${host} is not a public host.`);
  if (host !== allowedHosts[0]) {
    throw new Error('The manifest leads to a different host from the one it allows.');
  }
  // A service without a key must not name a variable, and any other must. A header name belongs to
  // `apiKeyHeader` alone, so `bearer` together with a header name is refused.
  const isKeyNamed = auth.type === 'none' ? !auth.envName : !!auth.envName;
  if (!isKeyNamed || (auth.type === 'apiKeyHeader') !== !!auth.headerName) {
    throw new Error('The manifest does not say how its key is sent.');
  }
  const invalidEndpoint = endpoints.find((one) => !hasMatchingPath(one));
  if (invalidEndpoint)
    throw new Error(`The path of “${invalidEndpoint.id}” does not fit its inputs.`);
  return manifest;
}

/**
 * Gives 64 lowercase hexadecimal digits. A string is hashed as UTF-8, so it has the same hash as a
 * file with these bytes.
 */
export const hashSha256 = (content: string | Uint8Array): string =>
  createHash('sha256').update(content).digest('hex');
