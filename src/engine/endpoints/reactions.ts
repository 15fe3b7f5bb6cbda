/*
 * Switches a reaction on a message on or off and finds the user's own among existing ones. The new
 * list comes from the message in the engine's response, not from a local calculation.
 */
import { type ApiResult, callApi, dedupeInFlight, failureResult, jsonInit } from '../callApi';
import { asRecord } from '../records/coerce';
import { ALLOWED_REACTIONS, normalizeReactions } from '../records/message';
import type { Reaction } from '../records/types';
import type { ApiClient } from './callFeatureApi';

/** Offered directly under a message, without a menu. */
export const QUICK_REACTIONS = ALLOWED_REACTIONS.slice(0, 2);

export function toggleReaction(
  client: ApiClient,
  threadId: string,
  messageId: string,
  emoji: string,
  isOn: boolean,
): Promise<ApiResult<{ reactions: Reaction[] }>> {
  // Resolves with a failure instead of rejecting, so callers handle it like a failed request,
  // though nothing is sent.
  if (!ALLOWED_REACTIONS.includes(emoji)) {
    return Promise.resolve(failureResult(400, { error: 'Unsupported reaction' }));
  }
  const message = `${encodeURIComponent(threadId)}/messages/${encodeURIComponent(messageId)}`;
  // The key contains message and emoji, so different reactions do not share a request.
  return dedupeInFlight(`react:${messageId}:${emoji}`, () =>
    callApi(
      client,
      `/api/threads/${message}/reactions`,
      jsonInit('POST', { emoji, on: isOn }),
      (body) => ({ reactions: normalizeReactions(asRecord(body.message).reactions) }),
    ),
  );
}

/**
 * Any of these three authors counts as the user.
 */
export const hasOwnReaction = (reactions: readonly Reaction[], emoji: string): boolean =>
  reactions.some(
    (reaction) => reaction.emoji === emoji && ['person', 'user', 'you'].includes(reaction.by),
  );
