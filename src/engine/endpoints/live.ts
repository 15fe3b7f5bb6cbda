/*
 * Starts, relays, watches and ends live calls. `startLiveSession` exchanges SDP for a WebRTC
 * connection, while `startRelaySession656` obtains a provider session and a relay token;
 * `liveRelay656` carries the steps of a relayed call. Both start functions post to the same
 * address and end the call again if they cannot use the answer. The call ID they return is what
 * `waitForCallEnd` and `endLiveCall` need, and `getLiveCall` finds a call that is already running.
 */
import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/requestCore';
import { EngineError } from '../errors';
import {
  asList,
  asRecord,
  asSentText,
  asTrue,
  isNonBlankText,
  isNumber,
  nonEmptyText,
  oneOf,
} from '../records/coerce';
import { optionalId } from '../records/workspaceFields';

/**
 * Optional fields are undefined if the engine sends no usable value; a start time of 0 counts as
 * none.
 */
export interface LiveCall {
  id: string;
  botId?: string;
  threadId?: string;
  startedAt?: number;
  muted: boolean;
}

export interface LiveSession {
  callId: string;
  /** The SDP answer of the engine. It has to end with a line break. */
  sdp: string;
}

/**
 * `session` keeps the provider's fields as received; only `session_id` is checked. `verbatim` is
 * either true or undefined, never false.
 */
export interface RelayTransport {
  type: 'fish' | 'gemini' | 'elevenlabs';
  session: Record<string, unknown> & { session_id: string };
  relayToken: string;
  verbatim?: true;
}

/**
 * The commands are not checked one by one, so whoever runs them has to inspect each.
 */
export interface RelayStep {
  commands: readonly unknown[];
  closed: boolean;
  /** The number of commands that the engine has sent in this call, including these. */
  next?: number;
  /** Why the call is closed, if nobody has ended it. */
  reason?: string;
}

/**
 * The order of the arguments is the order of preference: undefined, null and `c1` give `c1`. Null
 * means that no value was usable.
 */
const firstId = (...values: unknown[]): string | null =>
  values.map(nonEmptyText).find((id) => id !== null) ?? null;

/** Ends a call whose response the page cannot use, so that the engine does not keep it open. */
function endUnusableCall(client: RequestCore, callId: string | null): void {
  // Nobody waits for this request, and its failure is swallowed so that the caller's own error is
  // the one reported.
  if (callId !== null) endLiveCall(client, callId).catch(() => {});
}

export const getLiveCall = (client: RequestCore): Promise<LiveCall | null> =>
  client.request('/api/live/call', {}, (response) => {
    const body = asRecord(response);
    const inner = asRecord(body.call);
    // The call may be nested under `call` or be the answer itself. A nested object without an ID
    // is passed over: `{ call: {}, id: 'c' }` still yields `c`.
    const call = inner.id || inner.callId ? inner : body;
    const id = firstId(call.callId, call.id);
    // No ID means that no call is running, which is a normal result and not an error.
    if (id === null) return null;
    return {
      id,
      botId: optionalId(call.botId),
      threadId: optionalId(call.threadId),
      startedAt: isNumber(call.startedAt) && call.startedAt !== 0 ? call.startedAt : undefined,
      muted: asTrue(call.muted),
    };
  });

export async function startLiveSession(
  client: RequestCore,
  botId: string,
  threadId: string | null | undefined,
  sdp: string,
): Promise<LiveSession> {
  // An empty or null thread ID becomes undefined and so disappears from the JSON body.
  const fields = { botId, threadId: threadId || undefined, sdp, client: 'web' };
  // Without a normalizer the raw answer comes back, because the call ID is needed even when the
  // rest is unusable. Starting may take up to 45 seconds.
  const response = asRecord(
    await client.request('/api/live/session', jsonInit('POST', fields), undefined, 45_000),
  );
  const call = asRecord(response.call);
  const transport = asRecord(response.transport ?? call.transport);
  // IDs in the nested call win over those at the top level.
  const callId = firstId(call.callId, response.callId, call.id, response.id);
  const type = asSentText(transport.type).toLowerCase();
  // A missing type counts as WebRTC, so an answer without any transport is accepted if it has an
  // SDP text somewhere.
  const isWebRtc = type === '' || type === 'webrtc';
  // For another transport the reply stays undefined even if an SDP text is present, which leads to
  // the error below.
  const reply = isWebRtc
    ? [transport.sdp, response.sdp, response.answer, call.sdp, call.answer].find(isNonBlankText)
    : undefined;
  if (callId !== null && reply !== undefined) {
    // A reply that already ends with a line feed stays as it is; otherwise CRLF, the line ending
    // of SDP, is added.
    return { callId, sdp: reply.endsWith('\n') ? reply : `${reply}\r\n` };
  }
  // The thrown error does not carry the call ID, so the caller could not end the call itself.
  endUnusableCall(client, callId);
  // The statuses are chosen here and do not come from the HTTP response: 502 for an incomplete
  // answer, 501 for a transport this page cannot use.
  throw isWebRtc
    ? new EngineError('Live session requires an SDP answer', 502, 'live_session_incomplete')
    : new EngineError(
        `Live transport ${type} is not supported in the web app yet`,
        501,
        'live_transport_unsupported',
      );
}

export async function startRelaySession656(
  client: RequestCore,
  botId: string,
  threadId?: string | null,
  isVerbatim = false,
): Promise<{ callId: string; transport: RelayTransport }> {
  // No SDP is sent, unlike in `startLiveSession`. `verbatim` is left out unless it is true.
  const fields = {
    botId,
    threadId: threadId || undefined,
    client: 'web',
    verbatim: isVerbatim || undefined,
  };
  const response = asRecord(
    await client.request('/api/live/session', jsonInit('POST', fields), undefined, 45_000),
  );
  const call = asRecord(response.call);
  const transport = asRecord(response.transport);
  const session = asRecord(transport.session);
  const callId = firstId(call.callId, response.callId, call.id);
  const type = oneOf(transport.type, ['fish', 'gemini', 'elevenlabs']);
  const relayToken = nonEmptyText(transport.relayToken);
  // All four parts are required, since a relayed call cannot proceed with only some of them.
  // `session_id` merely has to be text.
  if (callId && type && relayToken && typeof session.session_id === 'string') {
    return {
      callId,
      transport: {
        type,
        session: { ...session, session_id: session.session_id },
        relayToken,
        verbatim: asTrue(transport.verbatim) || undefined,
      },
    };
  }
  // Covers a WebRTC answer too: the engine may have opened a call that this function cannot hand
  // over.
  endUnusableCall(client, callId);
  throw new EngineError(
    `Live transport ${asSentText(transport.type) || 'unknown'} is not a relayed call`,
    502,
    'live_session_incomplete',
  );
}

export const liveRelay656 = (
  client: RequestCore,
  fields: object,
  timeoutMs = 25_000,
): Promise<RelayStep> =>
  client.request(
    '/api/live/relay',
    jsonInit('POST', fields),
    (response) => {
      // Unusable values are softened instead of rejected: `next` without a number and an empty
      // `reason` become undefined.
      const { commands, closed, next, reason } = asRecord(response);
      return {
        commands: asList(commands),
        closed: asTrue(closed),
        next: isNumber(next) ? next : undefined,
        reason: nonEmptyText(reason) ?? undefined,
      };
    },
    timeoutMs,
  );

/**
 * Waits until the engine ends a call. Resolves to false after about 20 seconds if the call
 * continues.
 */
export const waitForCallEnd = (
  client: RequestCore,
  call: { callId: string; botId: string; threadId: string; startedAt: number },
  signal: AbortSignal,
): Promise<boolean> =>
  client.request(
    '/api/live/call/wait',
    { ...jsonInit('POST', call), signal },
    (response) => asTrue(asRecord(response).ended),
    25_000,
  );

/** `keepalive` lets the request finish while the page closes. */
export const endLiveCall = (client: RequestCore, callId: string): Promise<unknown> =>
  client.request('/api/live/call/end', { ...jsonInit('POST', { callId }), keepalive: true });
