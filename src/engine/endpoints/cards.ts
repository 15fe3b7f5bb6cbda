/*
 * Sends the user's decisions on cards to the engine: approvals, answers, sign-in and secret cards,
 * and undoing a change. Most functions build a path and a body and return an `ApiResult`, so a
 * failed response arrives as a value and not as an exception; `getDecisions579` uses
 * `client.request` instead. Actions that a double tap could repeat run through `dedupeInFlight`,
 * whose key decides which calls share one request.
 */
import { type ApiResult, callApi, dedupeInFlight, jsonInit } from '../callApi';
import type { RequestCore } from '../client/requestCore';
import {
  asLabel,
  asList,
  asRecord,
  asSentText,
  collect,
  nonEmptyText,
  type RawRecord,
} from '../records/coerce';
import type { MessageCard } from '../records/types';
import { botPath } from './botPath';
import { type ApiClient, callFeatureApi } from './callFeatureApi';

/**
 * What the user chose on a card. `responseBody` filters these fields, so a caller may fill in more
 * than the chosen behavior allows.
 */
export interface CardResponse {
  requestId: string;
  /**
   * Part of the in-flight key in `respondToRequest`: two quick taps on 'allow' share a request,
   * while 'allow' and 'deny' are sent separately.
   */
  behavior: 'allow' | 'deny' | 'answer';
  /**
   * Ignored for 'allow', and for 'deny' if empty.
   */
  message?: string;
  /**
   * Takes effect only with 'allow'.
   */
  always?: boolean;
}

/** A secret or login from the vault that can be used for a card. */
export interface SavedChoice {
  id: string;
  name: string;
}

const encode = encodeURIComponent;

/**
 * An empty `threadId` becomes undefined, which JSON leaves out, so '' means the same as no thread:
 * the permission is not limited to one.
 */
export const allowAlways = (
  client: ApiClient,
  botId: string,
  allowKey: string,
  threadId?: string,
): Promise<ApiResult<RawRecord>> =>
  dedupeInFlight(`always:${botId}:${allowKey}`, () =>
    callApi(
      client,
      `${botPath(botId)}/always-allow`,
      jsonInit('POST', { allowKey, threadId: threadId || undefined }),
      asRecord,
    ),
  );

function responseBody({ requestId, behavior, message = '', always }: CardResponse): RawRecord {
  // An answer always carries a message, even an empty one, while a refusal has one only if the
  // user wrote something. The text is cut to 8000 characters.
  const hasMessage = behavior === 'answer' || (behavior === 'deny' && message !== '');
  return {
    requestId,
    behavior,
    ...(hasMessage && { message: message.slice(0, 8000) }),
    ...(behavior === 'allow' && always && { always: true }),
  };
}

/**
 * Answers an approval or a question. The outcome "unavailable" means that it was already decided
 * elsewhere.
 */
export const respondToRequest = (
  client: ApiClient,
  threadId: string,
  response: CardResponse,
): Promise<ApiResult<{ outcome: string }>> =>
  dedupeInFlight(`respond:${threadId}:${response.requestId}:${response.behavior}`, () =>
    callApi(
      client,
      `/api/threads/${encode(threadId)}/respond`,
      jsonInit('POST', responseBody(response)),
      (body) => ({ outcome: asSentText(body.outcome, 'answered') }),
    ),
  );

/** True if a response means that the card was already answered elsewhere or no longer exists. */
export const isMissingCardRoute = (status: number, text: string): boolean =>
  status === 404 || status === 409 || text === 'unavailable';

/** Answers a card that has no request id. */
export const answerStaticCard = (
  client: ApiClient,
  botId: string,
  threadId: string,
  cardId: string,
  answered: string,
): Promise<ApiResult<RawRecord>> =>
  callApi(
    client,
    `${botPath(botId)}/cards/${encode(cardId)}`,
    jsonInit('PATCH', { threadId, answered }),
    asRecord,
  );

const signInCardPath = (botId: string, cardId: string) =>
  `${botPath(botId)}/sign-in-cards/${encode(cardId)}`;

/**
 * `threadId` comes after the extra fields, so a field of the same name cannot replace it.
 */
export const signInCardAction = (
  client: ApiClient,
  botId: string,
  cardId: string,
  action: 'use-login' | 'done' | 'cancel',
  threadId: string,
  fields: RawRecord = {},
): Promise<ApiResult<RawRecord>> =>
  callApi(
    client,
    `${signInCardPath(botId, cardId)}/${action}`,
    jsonInit('POST', { ...fields, threadId }),
    asRecord,
  );

/**
 * Shared by sign-in and secret cards, which differ in the path and in how a choice gets its name.
 * `nameOf` receives the id too, so that it can serve as the last fallback.
 */
const fetchSavedChoices = (
  client: ApiClient,
  path: string,
  threadId: string,
  nameOf: (choice: RawRecord, id: string) => string,
): Promise<ApiResult<SavedChoice[]>> =>
  callApi(client, `${path}?threadId=${encode(threadId)}`, {}, (body) =>
    collect(body.choices, (value) => {
      const choice = asRecord(value);
      // An id is needed to use the choice later. An entry without `id` and `itemId` gives null,
      // which `collect` leaves out of the list.
      const id = nonEmptyText(choice.id) ?? nonEmptyText(choice.itemId);
      return id ? { id, name: nameOf(choice, id) } : null;
    }),
  );

/** Returns the saved logins that the card may use. */
export const getSignInSavedLogins = (
  client: ApiClient,
  botId: string,
  cardId: string,
  threadId: string,
): Promise<ApiResult<SavedChoice[]>> =>
  fetchSavedChoices(client, `${signInCardPath(botId, cardId)}/saved-logins`, threadId, (choice) =>
    asLabel(choice.name, 'Сохранённый логин'),
  );

const secretCardPath = (botId: string, cardId: string) =>
  `${botPath(botId)}/secret-cards/${encode(cardId)}`;

/** Returns the saved secrets that the card may use. */
export const getSecretCardChoices = (
  client: ApiClient,
  botId: string,
  cardId: string,
  threadId: string,
): Promise<ApiResult<SavedChoice[]>> =>
  fetchSavedChoices(client, `${secretCardPath(botId, cardId)}/saved`, threadId, (choice, id) =>
    asSentText(choice.name, asSentText(choice.label, id)),
  );

/**
 * The key contains neither action nor thread, so a card has one running action at a time. A
 * 'dismiss' during a running 'save' sends nothing and receives the result of the 'save'.
 */
export const secretCardAct = (
  client: ApiClient,
  botId: string,
  cardId: string,
  threadId: string,
  action: 'save' | 'provided' | 'use' | 'dismiss' | 'resume',
  payload: object = {},
): Promise<ApiResult<{ done: true }>> =>
  dedupeInFlight(`secret:${cardId}`, () =>
    callApi(
      client,
      `${secretCardPath(botId, cardId)}/${action}`,
      jsonInit('POST', { threadId, ...payload }),
      () => ({ done: true as const }),
    ),
  );

/**
 * Builds the payload for `secretCardAct`, which adds the thread id itself.
 */
export function secretCardBody(
  action: string,
  hasAddress: boolean,
  address: string,
  value: string,
  extra: RawRecord = {},
): RawRecord {
  // Only 'save' may carry what the user typed. Other actions return `extra` unchanged, for example
  // `{ itemId: 'i' }` for 'use', and 'save' in turn ignores `extra`.
  if (action !== 'save') return extra;
  return hasAddress ? { address, value } : { value };
}

/** True if the bot made a change without approval and the user can still undo it. */
export const isUndoableCard = (card: MessageCard): boolean =>
  card.autoApplied === true && card.undone !== true && Boolean(card.requestId);

/**
 * Uses `callFeatureApi`, so the error text comes from a textual `error` field or else from the
 * status. Check `isUndoableCard` first, since a card may lack the request id needed here.
 */
export const undoCardChange = (
  client: ApiClient,
  threadId: string,
  requestId: string,
): Promise<ApiResult<RawRecord>> =>
  callFeatureApi(
    client,
    `/api/threads/${encode(threadId)}/undo`,
    jsonInit('POST', { requestId }),
    asRecord,
  );

/** Returns what the user has approved and refused. */
export function getDecisions579(
  client: RequestCore,
  limit = 200,
  signal?: AbortSignal,
): Promise<RawRecord[]> {
  // Rounds first and then clamps to 1 to 1000: 0.4 becomes 1, 20.6 becomes 21, and 5000 becomes
  // 1000.
  const count = Math.min(1000, Math.max(1, Math.round(limit)));
  return client.request(`/api/decisions?limit=${count}`, { signal }, (response) =>
    asList(asRecord(response).decisions).map(asRecord),
  );
}
