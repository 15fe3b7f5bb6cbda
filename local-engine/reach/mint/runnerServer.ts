/*
 * Turns the endpoints of a manifest into MCP tools and answers calls to them. Tools and their
 * input checks are built once, when the server is created, and kept in one map by endpoint id that
 * both handlers read. A call is looked up there, checked against its schema and only then handed
 * to callEndpoint. The server comes back unconnected, so the caller still has to give it a
 * transport.
 */
import { Server } from '@modelcontextprotocol/sdk/server/index.js';
import {
  CallToolRequestSchema,
  type CallToolResult,
  ErrorCode,
  ListToolsRequestSchema,
  McpError,
  type Tool,
} from '@modelcontextprotocol/sdk/types.js';
import type { JsonSchemaType } from '@modelcontextprotocol/sdk/validation';
import { AjvJsonSchemaValidator } from '@modelcontextprotocol/sdk/validation/ajv';
import type { ConnectorMintManifest, MintEndpoint } from '../../../src/engine/connectors/types';
import { callEndpoint, type Inputs } from './callEndpoint';

/** An empty value in the path would lead to another call of the service. */
const filled = { minLength: 1 };

function schemaOf({ inputSchema }: MintEndpoint): Tool['inputSchema'] {
  const fields = Object.entries(inputSchema.properties).map(([name, { location, ...field }]) => {
    // The bound is spread last, so it replaces a minLength that the manifest sets itself. A number
    // in the path gets none.
    const isFilled = location === 'path' && field.type === 'string';
    return [name, { ...field, ...(isFilled && filled) }] as const;
  });
  // An input that the manifest does not declare fails the check and never reaches callEndpoint.
  return { ...inputSchema, properties: Object.fromEntries(fields), additionalProperties: false };
}

const toolOf = (endpoint: MintEndpoint): Tool => ({
  name: endpoint.id,
  description: endpoint.description ?? endpoint.id.replaceAll('_', ' '),
  inputSchema: schemaOf(endpoint),
  annotations: { readOnlyHint: true, openWorldHint: true },
});

const say = (text: string, isError = false): CallToolResult => ({
  content: [{ type: 'text', text }],
  ...(isError && { isError }),
});

interface RunnerOptions {
  credential?: string;
  send?: typeof fetch;
}

/** Offers each endpoint of a manifest as one tool that only reads. */
export function createRunnerServer(
  manifest: ConnectorMintManifest,
  { credential, send }: RunnerOptions = {},
): Server {
  const validator = new AjvJsonSchemaValidator();
  const known = new Map(
    manifest.endpoints.map((endpoint) => {
      const tool = toolOf(endpoint);
      const check = validator.getValidator<Inputs>(tool.inputSchema as JsonSchemaType);
      return [endpoint.id, { endpoint, tool, check }];
    }),
  );
  const server = new Server(
    { name: manifest.serviceId, version: manifest.version },
    { capabilities: { tools: {} } },
  );
  server.setRequestHandler(ListToolsRequestSchema, () => ({
    tools: [...known.values()].map(({ tool }) => tool),
  }));
  server.setRequestHandler(CallToolRequestSchema, async ({ params }, { signal }) => {
    const found = known.get(params.name);
    // An unknown name is an error of the protocol. Inputs that do not fit and calls that fail come
    // back as results marked isError, so that the model can read the reason.
    if (!found) throw new McpError(ErrorCode.InvalidParams, `There is no tool ${params.name}.`);
    // A call without arguments counts as an empty object, which passes where no field is required.
    const { valid, data: input, errorMessage } = found.check(params.arguments ?? {});
    if (!valid) return say(`These inputs do not fit: ${errorMessage}.`, true);
    const { endpoint } = found;
    try {
      return say(await callEndpoint({ manifest, endpoint, input, credential, signal, send }));
    } catch (error) {
      return say((error as Error).message, true);
    }
  });
  return server;
}
