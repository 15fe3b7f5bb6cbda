import type { Client } from '@modelcontextprotocol/sdk/client/index.js';
import type { CallToolResult, ListToolsResult, Tool } from '@modelcontextprotocol/sdk/types.js';
import { createMask } from '../../base/createMask';
import { ApiError } from '../../base/http/apiError';
import { createPacer } from '../../base/letOthersPass';
import type { Workspace } from '../../context';
import type { ServerUser } from './connectionPool';
import { openHttpTransport } from './httpTransport';
import type { ServerTool, Setup } from './mcpServers';
import { ServerFailure, toServerFailure } from './serverFailure';
import type { ServerTransport } from './serverTransport';
import { startProgram } from './startProgram';

/** Long enough for a program that is downloaded at its first start. */
const CONNECT_TIMEOUT_MS = 55_000;
const RESPONSE_TIMEOUT_MS = 5 * 60_000;
const MAX_CALL_MS = 30 * 60_000;
const MAX_TOOLS = 1000;
/**
 * The most characters of JSON that all tools of a server may have. Every message to a bot reads
 * them.
 */
const MAX_TOOLS_LENGTH = 4_000_000;
/** In characters of JSON. A longer schema would fill the context window of any model. */
const MAX_SCHEMA_LENGTH = 200_000;
/** Longer than what models get and what `isReadOnlyTool()` examines. */
const MAX_DESCRIPTION_LENGTH = 4000;
const MAX_TOOL_PAGES = 1000;

async function openTransport(
  w: Workspace,
  user: ServerUser,
  setup: Setup,
): Promise<ServerTransport> {
  try {
    if (setup.type === 'stdio') return await startProgram(w, user, setup);
    return await openHttpTransport(w, user.name, setup);
  } catch (error) {
    // An `ApiError` means that a key is no longer in the vault.
    if (error instanceof ApiError) throw new ServerFailure(error.message, 'refused');
    // A key with a line break cannot be sent, and the message of this error repeats it.
    if (error instanceof TypeError)
      throw new ServerFailure('The service does not accept the key.', 'key');
    throw error;
  }
}

/** Models can still call a tool with a huge schema by its description. */
const limitSchema = (schema: ServerTool['inputSchema']): ServerTool['inputSchema'] =>
  JSON.stringify(schema ?? null).length > MAX_SCHEMA_LENGTH ? { type: 'object' } : schema;

export class Connection {
  private constructor(
    private readonly client: Client,
    private readonly serverTransport: ServerTransport,
  ) {}

  static async open(w: Workspace, user: ServerUser, setup: Setup | null, onClose: () => void) {
    if (!setup) throw new ServerFailure('The saved values of this server cannot be read.');
    const { Client } = await import('@modelcontextprotocol/sdk/client/index.js');
    const link = await openTransport(w, user, setup);
    const client = new Client({ name: 'tolva', title: 'Tolva', version: '1' });
    client.onclose = onClose;
    const connection = new Connection(client, link);
    // The SSE transport ignores the timeout while it waits for the first event.
    const timer = setTimeout(() => void connection.close(), CONNECT_TIMEOUT_MS + 1000);
    try {
      await client.connect(link.transport, { timeout: CONNECT_TIMEOUT_MS });
      return connection;
    } catch (error) {
      const failure = connection.toFailure(error);
      await connection.close();
      throw failure;
    } finally {
      clearTimeout(timer);
    }
  }

  async listTools(): Promise<ServerTool[]> {
    if (!this.client.getServerCapabilities()?.tools) return [];
    const { PaginatedResultSchema, ToolSchema } = await import(
      '@modelcontextprotocol/sdk/types.js'
    );
    const found: ServerTool[] = [];
    const pace = createPacer();
    let length = 0;
    // A faulty server may repeat its pages, or return empty ones without end.
    const cursors = new Set<string>();
    const isFull = () => found.length === MAX_TOOLS || length > MAX_TOOLS_LENGTH;
    try {
      for (let cursor: string | undefined; !isFull() && cursors.size < MAX_TOOL_PAGES; ) {
        const request = { method: 'tools/list', params: { cursor } } as const;
        const { tools, nextCursor } = (await this.client.request(
          request,
          PaginatedResultSchema,
        )) as ListToolsResult;
        if (!Array.isArray(tools)) throw new Error('The list of tools is missing.');
        for (const received of tools) {
          // Each tool is checked on its own and without huge schemas, because checking all of them
          // at once can block the engine.
          await pace();
          const {
            name,
            description = '',
            inputSchema,
            annotations,
            execution,
          }: Tool = ToolSchema.parse({
            ...received,
            inputSchema: limitSchema(received?.inputSchema),
            outputSchema: undefined,
          });
          // Tools that require the experimental task API are not supported.
          if (execution?.taskSupport === 'required') continue;
          const tool = {
            name,
            description: description.slice(0, MAX_DESCRIPTION_LENGTH),
            inputSchema,
            isReading: annotations?.readOnlyHint === true,
          };
          length += JSON.stringify(tool).length;
          if (isFull()) break;
          found.push(tool);
        }
        cursor = nextCursor;
        if (!cursor || cursors.has(cursor)) break;
        cursors.add(cursor);
      }
    } catch (error) {
      throw this.toFailure(error);
    }
    return found;
  }

  /**
   * Calls a tool. The result is not checked against the tool's output schema: if it does not
   * match, the call has still taken effect.
   */
  async call(
    name: string,
    input: Record<string, unknown>,
    signal: AbortSignal,
  ): Promise<CallToolResult> {
    const { CallToolResultSchema } = await import('@modelcontextprotocol/sdk/types.js');
    // The caller may have waited long for this connection.
    signal.throwIfAborted();
    // The SDK never removes its listener from the signal, so a later abort would also cancel
    // finished calls.
    const abortController = new AbortController();
    const stop = () => abortController.abort(signal.reason);
    signal.addEventListener('abort', stop);
    try {
      const request = { method: 'tools/call', params: { name, arguments: input } } as const;
      return await this.client.request(request, CallToolResultSchema, {
        signal: abortController.signal,
        timeout: RESPONSE_TIMEOUT_MS,
        maxTotalTimeout: MAX_CALL_MS,
        resetTimeoutOnProgress: true,
        onprogress: () => {},
      });
    } catch (error) {
      throw this.toFailure(error);
    } finally {
      signal.removeEventListener('abort', stop);
    }
  }

  redactSecrets(text: string): string {
    return createMask(this.serverTransport.getSecrets())(text);
  }

  async close(): Promise<void> {
    await this.client.close();
  }

  private toFailure(error: unknown): ServerFailure {
    const { text, reason, values } = toServerFailure(error, this.serverTransport);
    const shown = Object.entries(values).map(([name, value]) => [
      name,
      this.redactSecrets(String(value)),
    ]);
    return new ServerFailure(text, reason, Object.fromEntries(shown));
  }
}
