import { engineFetch } from '../client/engineFetch';
import { EngineError } from '../errors';
import { asRecord, isNumber, oneOf, type RawRecord } from '../records/coerce';
import { normalizeScreenTicket, screenRequestHeaders } from './screenTicket';

/** Its code says everything; no screen shows its message. */
export class LiveScreenApiError extends EngineError {
  constructor(
    override readonly code: string,
    status: number,
  ) {
    super(code, status, code);
  }
}

const owners = ['agent', 'self', 'other', 'paused', 'unknown'] as const;
const agentStates = ['active', 'paused', 'unknown'] as const;

/** Who holds the screen, as far as the engine tells. */
export interface LeaseState {
  owner: (typeof owners)[number];
  agentState: (typeof agentStates)[number];
  expiresAt: number | null;
}

/** What this device needs to steer the screen, and to give it back. */
export interface LiveScreenLease {
  leaseId: string;
  fencingToken: string;
  expiresAt: number;
}

export interface ScreenStatus {
  isReady: boolean;
  lease: LeaseState;
  /** Why the screen is not ready. */
  reason: string | null;
}

export interface ConnectTarget {
  path: string;
  wsTicket: string | null;
}

export type LiveScreenGateway = ReturnType<typeof createLiveScreenGateway>;

const readCode = (value: unknown): string | null =>
  typeof value === 'string' && /^[a-z][a-z0-9_-]{0,48}$/.test(value) ? value : null;

const codeOfStatus = (status: number): string =>
  ({ 401: 'unauthorized', 403: 'unauthorized', 409: 'lease_held' })[status] ?? 'unavailable';

const unusable = () => new LiveScreenApiError('invalid_response', 0);

const isTextUpTo = (value: unknown, most: number): value is string =>
  typeof value === 'string' && value.length > 0 && value.length <= most;

function readLeaseState(value: unknown): LeaseState {
  const { owner, agentState, expiresAt } = asRecord(value);
  return {
    owner: oneOf(owner, owners) ?? 'unknown',
    agentState: oneOf(agentState, agentStates) ?? 'unknown',
    expiresAt: isNumber(expiresAt) ? expiresAt : null,
  };
}

function readLease(value: unknown): LiveScreenLease {
  const { leaseId, fencingToken, expiresAt } = asRecord(value);
  if (!isTextUpTo(leaseId, 160) || !isTextUpTo(fencingToken, 256) || !isNumber(expiresAt)) {
    throw unusable();
  }
  return { leaseId, fencingToken, expiresAt };
}

const claimOf = ({ leaseId, fencingToken }: LiveScreenLease) => ({ leaseId, fencingToken });

/** The calls by which a desktop is watched and steered. It remembers nothing between them. */
export function createLiveScreenGateway(send: typeof engineFetch = engineFetch) {
  const pathOf = (session: string) => `/api/live-screen/${encodeURIComponent(session)}`;

  async function request(path: string, payload?: object): Promise<RawRecord> {
    const post = payload && {
      method: 'POST',
      headers: screenRequestHeaders,
      body: JSON.stringify(payload),
    };
    const answer = await send(path, {
      cache: 'no-store',
      ...post,
    }).catch(() => {
      throw new LiveScreenApiError('network', 0);
    });
    const body = asRecord(await answer.json().catch(() => null));
    if (answer.ok) return body;
    throw new LiveScreenApiError(readCode(body.code) ?? codeOfStatus(answer.status), answer.status);
  }

  return {
    async status(session: string): Promise<ScreenStatus> {
      const { sessionState, lease, reason } = await request(pathOf(session));
      const isReady = sessionState === 'ready';
      return { isReady, lease: readLeaseState(lease), reason: isReady ? null : readCode(reason) };
    },

    /** With a lease it steers, without one it only watches. */
    async connect(session: string, lease: LiveScreenLease | null): Promise<ConnectTarget> {
      const answer = await request(`${pathOf(session)}/connect`, lease ? claimOf(lease) : {});
      const { kind, path, wsTicket, ticket } = answer;
      const isOwn = typeof path === 'string' && path.startsWith(`${pathOf(session)}/`);
      if (kind !== 'novnc-ws' || !isOwn || /:\/\/|\?/.test(path)) throw unusable();
      return { path, wsTicket: normalizeScreenTicket(wsTicket ?? ticket) };
    },

    async acquireLease(session: string, requestId: string): Promise<LiveScreenLease> {
      return readLease((await request(`${pathOf(session)}/lease`, { requestId })).lease);
    },

    async heartbeat(session: string, lease: LiveScreenLease): Promise<LiveScreenLease> {
      return readLease((await request(`${pathOf(session)}/lease/heartbeat`, claimOf(lease))).lease);
    },

    async releaseLease(session: string, lease: LiveScreenLease): Promise<void> {
      await request(`${pathOf(session)}/release`, claimOf(lease));
    },
  };
}
