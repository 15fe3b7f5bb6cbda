import { createHash } from 'node:crypto';
import type { JsonSchemaType } from '@modelcontextprotocol/sdk/validation';
import { AjvJsonSchemaValidator } from '@modelcontextprotocol/sdk/validation/ajv';
import { isLocalOrPrivateHost } from '../../../src/engine/connectors/localHosts';
import type { ConnectorMintManifest } from '../../../src/engine/connectors/types';

const record = (properties: Record<string, unknown>, required = Object.keys(properties)) => ({
  type: 'object',
  properties,
  required,
  additionalProperties: false,
});
const text = (pattern: string) => ({ type: 'string', pattern });
const shortText = { type: 'string', maxLength: 400 };

const input = record(
  {
    type: { enum: ['string', 'integer', 'number', 'boolean'] },
    location: { enum: ['query', 'path'] },
    maxLength: { type: 'integer', minimum: 1 },
    minimum: { type: 'number' },
    maximum: { type: 'number' },
    description: shortText,
  },
  ['type', 'location'],
);

const inputSchema = record({
  type: { const: 'object' },
  properties: {
    type: 'object',
    propertyNames: { pattern: '^[A-Za-z][A-Za-z0-9_]{0,63}$' },
    additionalProperties: input,
    maxProperties: 20,
  },
  required: { type: 'array', items: { type: 'string' } },
});

const endpoint = record(
  {
    id: text('^[a-z][a-z0-9_]{0,63}$'),
    description: shortText,
    method: { const: 'GET' },
    access: { const: 'read' },
    pathTemplate: text('^(?:/(?!\\.{1,2}(?:/|$))[A-Za-z0-9._{}-]*)+$'),
    inputSchema,
    responseLimits: record({
      timeoutMs: { type: 'integer', minimum: 100, maximum: 60_000 },
      maxBytes: { type: 'integer', minimum: 1, maximum: 1024 * 1024 },
    }),
  },
  ['id', 'method', 'access', 'pathTemplate', 'inputSchema', 'responseLimits'],
);

const manifestSchema = record({
  serviceId: text('^[a-z][a-z0-9-]{1,63}$'),
  version: { const: '1.0.0' },
  baseUrl: text('^https://[a-z0-9.-]+(?:/[A-Za-z0-9._-]+)*$'),
  allowedHosts: {
    type: 'array',
    items: text('^[a-z0-9-]+(?:\\.[a-z0-9-]+)+$'),
    minItems: 1,
    maxItems: 1,
  },
  auth: record(
    {
      type: { enum: ['apiKeyHeader', 'bearer', 'none'] },
      envName: text('^TOLVA_CM_[A-Z0-9_]{1,55}$'),
      headerName: text('^[A-Za-z0-9-]{1,64}$'),
    },
    ['type'],
  ),
  endpoints: { type: 'array', items: endpoint, minItems: 1, maxItems: 50 },
}) as JsonSchemaType;

const check = new AjvJsonSchemaValidator().getValidator<ConnectorMintManifest>(manifestSchema);

function parse(json: string): unknown {
  try {
    return JSON.parse(json);
  } catch {
    throw new Error('The manifest is not JSON.');
  }
}

/** The slots of a path are filled from the inputs that belong there, and from no other. */
const hasItsSlots = ({ pathTemplate, inputSchema }: ConnectorMintManifest['endpoints'][number]) => {
  const slots = [...pathTemplate.matchAll(/\{(\w+)\}/g)].map(([, name]) => name);
  const inPath = Object.keys(inputSchema.properties).filter(
    (name) => inputSchema.properties[name]?.location === 'path',
  );
  const isClosed = !/[{}]/.test(pathTemplate.replace(/\{\w+\}/g, ''));
  const areNeeded = inPath.every((name) => inputSchema.required.includes(name));
  return isClosed && areNeeded && slots.toSorted().join() === inPath.toSorted().join();
};

/** Whatever wrote the text, a manifest only reads, and only from its one host. */
export function readManifest(json: string): ConnectorMintManifest {
  const { valid, data: manifest, errorMessage } = check(parse(json));
  if (!valid) throw new Error(`The manifest is not valid: ${errorMessage}.`);
  const { auth, baseUrl, allowedHosts, endpoints } = manifest;
  const { host } = new URL(baseUrl);
  if (isLocalOrPrivateHost(host)) throw new Error(`${host} is no public host.`);
  if (host !== allowedHosts[0]) {
    throw new Error('The manifest leads to another host than the one that it allows.');
  }
  const isKeyNamed = auth.type === 'none' ? !auth.envName : !!auth.envName;
  if (!isKeyNamed || (auth.type === 'apiKeyHeader') !== !!auth.headerName) {
    throw new Error('The manifest does not say how its key is sent.');
  }
  const broken = endpoints.find((one) => !hasItsSlots(one));
  if (broken) throw new Error(`The path of “${broken.id}” does not fit its inputs.`);
  return manifest;
}

export const digestOf = (content: string | Uint8Array): string =>
  createHash('sha256').update(content).digest('hex');
