/*
 * Asks the engine for the state of a remote desktop, for a connection to it and for the lease that
 * grants control. All calls share one `request` function, which turns failures into a
 * `LiveScreenApiError`. Control starts with `acquireLease`; its lease goes to `connect`, is
 * renewed with `heartbeat` and given back with `releaseLease`. The caller has to keep the newest
 * lease.
 */
import { engineFetch } from '../client/engineFetch';
import { EngineError } from '../errors';
import { asRecord, isNumber, oneOf, type RawRecord } from '../records/coerce';
import { normalizeScreenTicket, screenRequestHeaders } from './screenTicket';

/** An error that is identified by its code. Its message is never shown. */
export class LiveScreenApiError extends EngineError {
  constructor(
    override readonly code: string,
    status: number,
  ) {
    // The code fills the message as well, so logs show something useful.
    super(code, status, code);
  }
}

/**
 * These lists serve both as the runtime check in `readLeaseState` and as the source of the types,
 * so a new value is added only here.
 */
const owners = ['agent', 'self', 'other', 'paused', 'unknown'] as const;
const agentStates = ['active', 'paused', 'unknown'] as const;

/** Who controls the screen, as far as the engine reports it. */
export interface LeaseState {
  owner: (typeof owners)[number];
  agentState: (typeof agentStates)[number];
  expiresAt: number | null;
}

/**
 * Proves that this device controls the screen. It has to be sent to keep or release that control.
 */
export interface LiveScreenLease {
  leaseId: string;
  fencingToken: string;
  expiresAt: number;
}

export interface ScreenStatus {
  isReady: boolean;
  lease: LeaseState;
  /** Error code that explains why the screen is not ready. */
  reason: string | null;
}

export interface ConnectTarget {
  path: string;
  wsTicket: string | null;
}

export type LiveScreenGateway = ReturnType<typeof createLiveScreenGateway>;

/**
 * Accepts 1 to 49 characters starting with a lowercase letter: `lease_held` passes, while a
 * sentence such as `Lease held` gives null.
 */
const readCode = (value: unknown): string | null =>
  typeof value === 'string' && /^[a-z][a-z0-9_-]{0,48}$/.test(value) ? value : null;

/**
 * Used when the body has no valid code: 409 gives `lease_held`, 500 gives `unavailable`.
 */
const getDefaultCode = (status: number): string =>
  ({ 401: 'unauthorized', 403: 'unauthorized', 409: 'lease_held' })[status] ?? 'unavailable';

/**
 * Status 0 means that the failure is not an HTTP status: the response arrived, but its content is
 * unusable.
 */
const invalidResponse = () => new LiveScreenApiError('invalid_response', 0);

const isTextUpTo = (value: unknown, maxLength: number): value is string =>
  typeof value === 'string' && value.length > 0 && value.length <= maxLength;

/**
 * Only informs the user, so unfamiliar values become `unknown` or null instead of an error.
 * `readLease` is strict by contrast.
 */
function readLeaseState(value: unknown): LeaseState {
  const { owner, agentState, expiresAt } = asRecord(value);
  return {
    owner: oneOf(owner, owners) ?? 'unknown',
    agentState: oneOf(agentState, agentStates) ?? 'unknown',
    expiresAt: isNumber(expiresAt) ? expiresAt : null,
  };
}

/**
 * Throws unless all three fields are usable, because a lease with a missing token could be neither
 * renewed nor released.
 */
function readLease(value: unknown): LiveScreenLease {
  const { leaseId, fencingToken, expiresAt } = asRecord(value);
  if (!isTextUpTo(leaseId, 160) || !isTextUpTo(fencingToken, 256) || !isNumber(expiresAt)) {
    throw invalidResponse();
  }
  return { leaseId, fencingToken, expiresAt };
}

/**
 * Leaves out the expiry time; the two IDs are all that is sent as proof of control.
 */
const toLeaseClaim = ({ leaseId, fencingToken }: LiveScreenLease) => ({ leaseId, fencingToken });

/** Requests for viewing and controlling a remote desktop. The gateway stores no state. */
export function createLiveScreenGateway(send: typeof engineFetch = engineFetch) {
  const sessionPath = (session: string) => `/api/live-screen/${encodeURIComponent(session)}`;

  async function request(path: string, payload?: object): Promise<RawRecord> {
    // Without a payload this is undefined, and spreading it leaves a GET request. An empty object
    // still makes a POST, which view-only connections rely on.
    const post = payload && {
      method: 'POST',
      headers: screenRequestHeaders,
      body: JSON.stringify(payload),
    };
    // This catch covers only a request that got no response; HTTP errors are handled further down.
    const response = await send(path, {
      cache: 'no-store',
      ...post,
    }).catch(() => {
      throw new LiveScreenApiError('network', 0);
    });
    // The body is read before the status is checked, as a failed response may carry an error code.
    // A body that is not JSON counts as empty.
    const body = asRecord(await response.json().catch(() => null));
    if (response.ok) return body;
    throw new LiveScreenApiError(
      readCode(body.code) ?? getDefaultCode(response.status),
      response.status,
    );
  }

  return {
    async status(session: string): Promise<ScreenStatus> {
      const { sessionState, lease, reason } = await request(sessionPath(session));
      const isReady = sessionState === 'ready';
      // A reason is dropped once the screen is ready, even if the engine still sends one.
      return { isReady, lease: readLeaseState(lease), reason: isReady ? null : readCode(reason) };
    },

    /** With a lease the connection controls the desktop, without one it is view-only. */
    async connect(session: string, lease: LiveScreenLease | null): Promise<ConnectTarget> {
      const response = await request(
        `${sessionPath(session)}/connect`,
        lease ? toLeaseClaim(lease) : {},
      );
      const { kind, path, wsTicket, ticket } = response;
      // The slash at the end matters: for session `a` it rules out a path that belongs to session
      // `ab`.
      const isOwn = typeof path === 'string' && path.startsWith(`${sessionPath(session)}/`);
      // A path with `://` or a query is refused too, so the result stays a plain path and the
      // ticket travels separately.
      if (kind !== 'novnc-ws' || !isOwn || /:\/\/|\?/.test(path)) throw invalidResponse();
      return { path, wsTicket: normalizeScreenTicket(wsTicket ?? ticket) };
    },

    async acquireLease(session: string, requestId: string): Promise<LiveScreenLease> {
      return readLease((await request(`${sessionPath(session)}/lease`, { requestId })).lease);
    },

    // Use the returned lease from now on, since its token and expiry time come from this response.
    async heartbeat(session: string, lease: LiveScreenLease): Promise<LiveScreenLease> {
      return readLease(
        (await request(`${sessionPath(session)}/lease/heartbeat`, toLeaseClaim(lease))).lease,
      );
    },

    // The answer is ignored, but a failed release still rejects.
    async releaseLease(session: string, lease: LiveScreenLease): Promise<void> {
      await request(`${sessionPath(session)}/release`, toLeaseClaim(lease));
    },
  };
}
