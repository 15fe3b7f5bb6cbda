/*
 * Manages the automations that start a bot: cron routines, webhooks and events of connected apps.
 * Creating one tidies the typed text before it is sent, and the responses for webhooks and app
 * triggers are read into typed records that need at least an ID. Routines come back as raw records
 * instead. Requests all go through callFeatureApi, which gives callers an ApiResult to check. The
 * patch functions for webhooks and app triggers send their fields exactly as they receive them.
 */
import { type ApiResult, jsonInit } from '../callApi';
import {
  asNumber,
  asRecord,
  asSentText,
  collect,
  nonEmptyText,
  type RawRecord,
} from '../records/coerce';
import { type ApiClient, callFeatureApi } from './callFeatureApi';

export interface CronRoutineInput {
  name: string;
  prompt: string;
  botId: string;
  enabled: boolean;
  /** Five cron fields: minute, hour, day of the month, month, day of the week. */
  expression: string;
  /**
   * Sent as it is. isValidTimeZone is a separate check that routineBody does not make.
   */
  timeZone: string;
}

export interface Webhook {
  id: string;
  name: string;
  botId: string;
  prompt: string;
  enabled: boolean;
  eventTypes: string[];
  /**
   * Taken from `lastDeliveryAt` in the response, or from `lastAt` if that is missing.
   */
  lastAt: number;
  lastStatus: string;
}

export interface WebhookInput {
  name: string;
  prompt: string;
  botId: string;
  enabled: boolean;
  eventTypes: string[];
}

/** An event of a connected app that starts a bot. */
export interface AppTrigger {
  id: string;
  name: string;
  botId: string;
  app: string;
  event: string;
  prompt: string;
  enabled: boolean;
  /** Why the engine cannot receive the event at the moment. */
  problem: string;
}

/**
 * A new trigger is sent without these three fields. They are known only from the response.
 */
export type AppTriggerInput = Omit<AppTrigger, 'id' | 'enabled' | 'problem'>;

/**
 * Trims before it cuts, so that leading spaces do not use up any of the 120 characters.
 */
const trimName = (name: string) => name.trim().slice(0, 120);

/**
 * Relies on Intl, which throws a RangeError for a time zone that it does not know. The exception
 * is therefore the negative answer and not a failure. Empty and overlong texts are rejected before
 * Intl is asked.
 */
export function isValidTimeZone(zone: string): boolean {
  if (zone === '' || zone.length > 64) return false;
  try {
    return Boolean(new Intl.DateTimeFormat('en', { timeZone: zone }));
  } catch {
    return false;
  }
}

/** Splits the typed event types at spaces and commas. */
export function parseEventTypes(text: string): string[] {
  // The filter also removes the empty strings that split returns for a separator at the start or
  // end: `push, ` gives `push` and an empty string.
  const types = text.split(/[\s,]+/).filter((type) => /^[\w.:*-]{1,80}$/.test(type));
  // Duplicates are removed before the cut, so they take none of the 20 places. A Set keeps the
  // order in which the types were typed.
  return [...new Set(types)].slice(0, 20);
}

export function routineBody(input: CronRoutineInput) {
  return {
    name: trimName(input.name),
    prompt: input.prompt.trim(),
    botId: input.botId,
    enabled: input.enabled,
    schedule: {
      type: 'cron',
      expression: input.expression.trim().replace(/\s+/g, ' '),
      timeZone: input.timeZone,
    },
  };
}

const readSavedRoutine = (body: RawRecord) => asRecord(body.routine);

export const createCronRoutine = (
  client: ApiClient,
  input: CronRoutineInput,
): Promise<ApiResult<RawRecord>> =>
  callFeatureApi(client, '/api/routines', jsonInit('POST', routineBody(input)), readSavedRoutine);

/** Does not send `botId`, because a routine cannot move to another bot. */
export const updateCronRoutine = (
  client: ApiClient,
  routineId: string,
  input: CronRoutineInput,
): Promise<ApiResult<RawRecord>> => {
  // `_` only takes `botId` out of the object, so that `fields` holds the rest.
  const { botId: _, ...fields } = routineBody(input);
  const path = `/api/routines/${encodeURIComponent(routineId)}`;
  return callFeatureApi(client, path, jsonInit('PATCH', fields), readSavedRoutine);
};

/**
 * Returns null for an entry without an ID, since no later request could address it. Other missing
 * fields get a fallback, and a webhook counts as enabled unless the engine explicitly sends false.
 */
function readWebhook(value: unknown): Webhook | null {
  const entry = asRecord(value);
  const id = nonEmptyText(entry.id);
  if (id === null) return null;
  return {
    id,
    name: asSentText(entry.name, 'Webhook'),
    botId: asSentText(entry.botId),
    prompt: asSentText(entry.prompt),
    enabled: entry.enabled !== false,
    eventTypes: collect(entry.eventTypes, nonEmptyText),
    lastAt: asNumber(entry.lastDeliveryAt ?? entry.lastAt),
    lastStatus: asSentText(entry.lastStatus ?? entry.lastResult),
  };
}

const webhookPath = (webhookId: string) => `/api/webhooks/${encodeURIComponent(webhookId)}`;

export const listWebhooks = (client: ApiClient): Promise<ApiResult<Webhook[]>> =>
  callFeatureApi(client, '/api/webhooks', {}, (body) => collect(body.webhooks, readWebhook));

/** `credential` contains the URL and the secret of the webhook. The engine sends them only once. */
export const createWebhook = (
  client: ApiClient,
  { name, prompt, botId, enabled, eventTypes }: WebhookInput,
): Promise<ApiResult<{ webhook: Webhook | null; credential: RawRecord }>> =>
  callFeatureApi(
    client,
    '/api/webhooks',
    jsonInit('POST', {
      name: trimName(name),
      prompt: prompt.trim(),
      botId,
      enabled,
      eventTypes: eventTypes.length > 0 ? eventTypes : undefined,
    }),
    (body) => ({ webhook: readWebhook(body.webhook), credential: asRecord(body.credential) }),
  );

/**
 * Unlike createWebhook, this neither trims nor shortens the texts, so the caller has to do it. An
 * empty list of event types is sent here, while createWebhook leaves it out. The response may hold
 * the webhook under `webhook` or be the webhook itself.
 */
export const patchWebhook = (
  client: ApiClient,
  webhookId: string,
  patch: Partial<WebhookInput>,
): Promise<ApiResult<Webhook | null>> =>
  callFeatureApi(client, webhookPath(webhookId), jsonInit('PATCH', patch), (body) =>
    readWebhook(body.webhook ?? body),
  );

/**
 * Resolves to the response as a raw record, without reading a webhook from it.
 */
export const testWebhook = (client: ApiClient, webhookId: string): Promise<ApiResult<RawRecord>> =>
  callFeatureApi(client, `${webhookPath(webhookId)}/test`, jsonInit('POST', {}), asRecord);

function readAppTrigger(value: unknown): AppTrigger | null {
  const entry = asRecord(value);
  const id = nonEmptyText(entry.id);
  if (id === null) return null;
  const event = asSentText(entry.event);
  // A trigger without a name is called after its event, which is why `event` is read first.
  return {
    id,
    name: asSentText(entry.name, event),
    botId: asSentText(entry.botId),
    app: asSentText(entry.app),
    event,
    prompt: asSentText(entry.prompt),
    enabled: entry.enabled !== false,
    problem: asSentText(entry.problem),
  };
}

/**
 * Accepts `{ trigger: { id } }` as well as a bare `{ id }`, for both creation and update.
 */
const readSavedTrigger = (body: RawRecord) => readAppTrigger(body.trigger ?? body);

const triggerPath = (triggerId: string) => `/api/app-triggers/${encodeURIComponent(triggerId)}`;

export const listAppTriggers = (client: ApiClient): Promise<ApiResult<AppTrigger[]>> =>
  callFeatureApi(client, '/api/app-triggers', {}, (body) => collect(body.triggers, readAppTrigger));

/** Fails with status 403 if the bot may not use the app. */
export const createAppTrigger = (
  client: ApiClient,
  { botId, name, prompt, app, event }: AppTriggerInput,
): Promise<ApiResult<AppTrigger | null>> =>
  callFeatureApi(
    client,
    '/api/app-triggers',
    jsonInit('POST', { botId, name: trimName(name), prompt: prompt.trim(), app, event }),
    readSavedTrigger,
  );

/**
 * Sends the patch unchanged, so a new name or prompt has to be trimmed by the caller.
 */
export const patchAppTrigger = (
  client: ApiClient,
  triggerId: string,
  patch: Partial<AppTrigger>,
): Promise<ApiResult<AppTrigger | null>> =>
  callFeatureApi(client, triggerPath(triggerId), jsonInit('PATCH', patch), readSavedTrigger);

export const testAppTrigger = (
  client: ApiClient,
  triggerId: string,
): Promise<ApiResult<RawRecord>> =>
  callFeatureApi(client, `${triggerPath(triggerId)}/test`, jsonInit('POST', {}), asRecord);
