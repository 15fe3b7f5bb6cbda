/*
 * Turns a manifest into an MCP server that offers each endpoint as a tool. On creation, every
 * endpoint gets a tool description and a check compiled from its input schema, stored together
 * under the endpoint's id. A call finds its entry, checks the arguments and passes them to
 * `callEndpoint`. Unfit inputs and failed requests return as results marked as errors, while an
 * unknown tool name is a protocol error.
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

/** An empty value in the path would lead to another endpoint. */
const notEmpty = { minLength: 1 };

/**
 * Drops `location` from each field and refuses inputs that are not listed. For example, a text in
 * the path with `maxLength` 20 keeps that limit and gains `minLength` 1.
 */
function toInputSchema({ inputSchema }: MintEndpoint): Tool['inputSchema'] {
  const fields = Object.entries(inputSchema.properties).map(([name, { location, ...field }]) => {
    const isFilled = location === 'path' && field.type === 'string';
    return [name, { ...field, ...(isFilled && notEmpty) }] as const;
  });
  return { ...inputSchema, properties: Object.fromEntries(fields), additionalProperties: false };
}

const toTool = (endpoint: MintEndpoint): Tool => ({
  name: endpoint.id,
  description: endpoint.description ?? endpoint.id.replaceAll('_', ' '),
  inputSchema: toInputSchema(endpoint),
  annotations: { readOnlyHint: true, openWorldHint: true },
});

const toToolResult = (text: string, isError = false): CallToolResult => ({
  content: [{ type: 'text', text }],
  ...(isError && { isError }),
});

interface RunnerOptions {
  credential?: string;
  send?: typeof fetch;
}

export function createRunnerServer(
  manifest: ConnectorMintManifest,
  { credential, send }: RunnerOptions = {},
): Server {
  const validator = new AjvJsonSchemaValidator();
  // The map keeps the manifest's order for the tool list. If two endpoints had the same id, the
  // later one would replace the earlier.
  const tools = new Map(
    manifest.endpoints.map((endpoint) => {
      const tool = toTool(endpoint);
      const check = validator.getValidator<Inputs>(tool.inputSchema as JsonSchemaType);
      return [endpoint.id, { endpoint, tool, check }];
    }),
  );
  const server = new Server(
    { name: manifest.serviceId, version: manifest.version },
    { capabilities: { tools: {} } },
  );
  server.setRequestHandler(ListToolsRequestSchema, () => ({
    tools: [...tools.values()].map(({ tool }) => tool),
  }));
  server.setRequestHandler(CallToolRequestSchema, async ({ params }, { signal }) => {
    const entry = tools.get(params.name);
    if (!entry) throw new McpError(ErrorCode.InvalidParams, `There is no tool ${params.name}.`);
    // Missing arguments are checked as an empty object, so the message can name a required input.
    const { valid, data: input, errorMessage } = entry.check(params.arguments ?? {});
    if (!valid) return toToolResult(`These inputs do not fit: ${errorMessage}.`, true);
    const { endpoint } = entry;
    try {
      return toToolResult(
        await callEndpoint({ manifest, endpoint, input, credential, signal, send }),
      );
    } catch (error) {
      // Returned instead of thrown, so that the client receives the reason as the tool's answer.
      return toToolResult((error as Error).message, true);
    }
  });
  return server;
}
