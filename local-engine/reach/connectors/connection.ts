import type { Client } from '@modelcontextprotocol/sdk/client/index.js';
import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js';
import { withoutSecrets } from '../../base/hidden';
import { Refusal } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import { reachAddress } from './address';
import { explainFailure, ServerFailure } from './failure';
import type { Link } from './link';
import { startProgram } from './program';
import type { Server, ServerTool, Setup } from './servers';

/** A program that is fetched from the internet at its first start takes its time. */
const OPENS_WITHIN = 55_000;
const ANSWERS_WITHIN = 5 * 60_000;
const LONGEST_CALL = 30 * 60_000;
const MAX_TOOLS = 1000;

async function openLink(w: Workspace, name: string, setup: Setup): Promise<Link> {
  try {
    if (setup.type === 'stdio') return await startProgram(w, setup);
    return await reachAddress(w, name, setup);
  } catch (error) {
    // A key that the vault does not hold any more.
    throw error instanceof Refusal ? new ServerFailure(error.message, 'refused') : error;
  }
}

/** An open connection to one server. */
export class Connection {
  private constructor(
    private readonly client: Client,
    private readonly link: Link,
  ) {}

  static async open(w: Workspace, { name, setup }: Server, whenClosed: () => void) {
    if (!setup) throw new ServerFailure('The saved values of this server cannot be read.');
    const { Client } = await import('@modelcontextprotocol/sdk/client/index.js');
    const link = await openLink(w, name, setup);
    const client = new Client({ name: 'tolva', title: 'Tolva', version: '1' });
    client.onclose = whenClosed;
    const connection = new Connection(client, link);
    // The older of the two transports may wait for ever for its first word.
    const late = setTimeout(() => void connection.close(), OPENS_WITHIN + 1000);
    try {
      await client.connect(link.transport, { timeout: OPENS_WITHIN });
      return connection;
    } catch (error) {
      const failure = connection.explain(error);
      await connection.close();
      throw failure;
    } finally {
      clearTimeout(late);
    }
  }

  async listTools(): Promise<ServerTool[]> {
    if (!this.client.getServerCapabilities()?.tools) return [];
    const { ListToolsResultSchema } = await import('@modelcontextprotocol/sdk/types.js');
    const found: ServerTool[] = [];
    try {
      for (let cursor: string | undefined; found.length < MAX_TOOLS; ) {
        const request = { method: 'tools/list', params: { cursor } } as const;
        const { tools, nextCursor } = await this.client.request(request, ListToolsResultSchema);
        found.push(
          ...tools
            // Such a tool answers only to a way of asking that is still being tried out.
            .filter(({ execution }) => execution?.taskSupport !== 'required')
            .map(({ name, description = '', inputSchema, annotations }) => ({
              name,
              description,
              inputSchema,
              isReading: annotations?.readOnlyHint === true,
            })),
        );
        cursor = nextCursor;
        if (!cursor) break;
      }
    } catch (error) {
      throw this.explain(error);
    }
    return found.slice(0, MAX_TOOLS);
  }

  /** Calls a tool. Its result is taken as it comes: one that breaks the tool's own promise about its
   * form has happened all the same. */
  async call(
    name: string,
    input: Record<string, unknown>,
    signal: AbortSignal,
  ): Promise<CallToolResult> {
    const { CallToolResultSchema } = await import('@modelcontextprotocol/sdk/types.js');
    // The client never lets go of a signal, and would take back every finished call at the end.
    const stopper = new AbortController();
    const stop = () => stopper.abort(signal.reason);
    signal.addEventListener('abort', stop);
    try {
      const request = { method: 'tools/call', params: { name, arguments: input } } as const;
      return await this.client.request(request, CallToolResultSchema, {
        signal: stopper.signal,
        timeout: ANSWERS_WITHIN,
        maxTotalTimeout: LONGEST_CALL,
        resetTimeoutOnProgress: true,
        onprogress: () => {},
      });
    } catch (error) {
      throw this.explain(error);
    } finally {
      signal.removeEventListener('abort', stop);
    }
  }

  /** What the server says, without the secrets that it was given. */
  withoutSecrets(text: string): string {
    return withoutSecrets(text, this.link.secrets());
  }

  async close(): Promise<void> {
    await this.client.close();
  }

  private explain(error: unknown): ServerFailure {
    const { text, reason, values } = explainFailure(error, this.link);
    const shown = Object.entries(values).map(([name, value]) => [
      name,
      this.withoutSecrets(String(value)),
    ]);
    return new ServerFailure(text, reason, Object.fromEntries(shown));
  }
}
