import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import type { ServerFailure } from './serverFailure';

/** An open transport to an MCP server, with the data that is needed to explain its errors. */
export interface ServerTransport {
  transport: Transport;
  /** Keys and tokens that must be removed from everything that the server sends. */
  getSecrets: () => string[];
  hasKey: boolean;
  getCloseReason: () => ServerFailure | undefined;
}
