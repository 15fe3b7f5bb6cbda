import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import type { ServerFailure } from './failure';

/** The way to one server, as long as it is open. */
export interface Link {
  transport: Transport;
  /** What must not be repeated from anything that the server says. */
  secrets: () => string[];
  /** Whether the user has given a key for it. */
  hasKey: boolean;
  /** Why the other side has ended it. */
  whyEnded: () => ServerFailure | undefined;
}
