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
  /** Five fields: minute, hour, day, month, weekday. */
  expression: string;
  timeZone: string;
}

export interface Webhook {
  id: string;
  name: string;
  botId: string;
  prompt: string;
  enabled: boolean;
  eventTypes: string[];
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

/** An event of a connected app that wakes a bot. */
export interface AppTrigger {
  id: string;
  name: string;
  botId: string;
  app: string;
  event: string;
  prompt: string;
  enabled: boolean;
  /** Why the engine cannot hear of the event at the moment. */
  problem: string;
}

export type AppTriggerInput = Omit<AppTrigger, 'id' | 'enabled' | 'problem'>;

const shortName = (name: string) => name.trim().slice(0, 120);

export function isValidTimeZone(zone: string): boolean {
  if (zone === '' || zone.length > 64) return false;
  try {
    return Boolean(new Intl.DateTimeFormat('en', { timeZone: zone }));
  } catch {
    return false;
  }
}

/** The event types that the user typed, separated by blanks or commas. */
export function parseEventTypes(text: string): string[] {
  const types = text.split(/[\s,]+/).filter((type) => /^[\w.:*-]{1,80}$/.test(type));
  return [...new Set(types)].slice(0, 20);
}

export function routineBody(input: CronRoutineInput) {
  return {
    name: shortName(input.name),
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

const savedRoutine = (body: RawRecord) => asRecord(body.routine);

export const createCronRoutine = (
  client: ApiClient,
  input: CronRoutineInput,
): Promise<ApiResult<RawRecord>> =>
  callFeatureApi(client, '/api/routines', jsonInit('POST', routineBody(input)), savedRoutine);

/** A routine stays with its bot. */
export const updateCronRoutine = (
  client: ApiClient,
  routineId: string,
  input: CronRoutineInput,
): Promise<ApiResult<RawRecord>> => {
  const { botId: _, ...fields } = routineBody(input);
  const path = `/api/routines/${encodeURIComponent(routineId)}`;
  return callFeatureApi(client, path, jsonInit('PATCH', fields), savedRoutine);
};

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

/** `credential` holds the address and the secret. The engine tells them this once. */
export const createWebhook = (
  client: ApiClient,
  { name, prompt, botId, enabled, eventTypes }: WebhookInput,
): Promise<ApiResult<{ webhook: Webhook | null; credential: RawRecord }>> =>
  callFeatureApi(
    client,
    '/api/webhooks',
    jsonInit('POST', {
      name: shortName(name),
      prompt: prompt.trim(),
      botId,
      enabled,
      eventTypes: eventTypes.length > 0 ? eventTypes : undefined,
    }),
    (body) => ({ webhook: readWebhook(body.webhook), credential: asRecord(body.credential) }),
  );

export const patchWebhook = (
  client: ApiClient,
  webhookId: string,
  patch: Partial<WebhookInput>,
): Promise<ApiResult<Webhook | null>> =>
  callFeatureApi(client, webhookPath(webhookId), jsonInit('PATCH', patch), (body) =>
    readWebhook(body.webhook ?? body),
  );

export const testWebhook = (client: ApiClient, webhookId: string): Promise<ApiResult<RawRecord>> =>
  callFeatureApi(client, `${webhookPath(webhookId)}/test`, jsonInit('POST', {}), asRecord);

function readAppTrigger(value: unknown): AppTrigger | null {
  const entry = asRecord(value);
  const id = nonEmptyText(entry.id);
  if (id === null) return null;
  const event = asSentText(entry.event);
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

const savedTrigger = (body: RawRecord) => readAppTrigger(body.trigger ?? body);

const triggerPath = (triggerId: string) => `/api/app-triggers/${encodeURIComponent(triggerId)}`;

export const listAppTriggers = (client: ApiClient): Promise<ApiResult<AppTrigger[]>> =>
  callFeatureApi(client, '/api/app-triggers', {}, (body) => collect(body.triggers, readAppTrigger));

/** Status 403: the bot may not use that app. */
export const createAppTrigger = (
  client: ApiClient,
  { botId, name, prompt, app, event }: AppTriggerInput,
): Promise<ApiResult<AppTrigger | null>> =>
  callFeatureApi(
    client,
    '/api/app-triggers',
    jsonInit('POST', { botId, name: shortName(name), prompt: prompt.trim(), app, event }),
    savedTrigger,
  );

export const patchAppTrigger = (
  client: ApiClient,
  triggerId: string,
  patch: Partial<AppTrigger>,
): Promise<ApiResult<AppTrigger | null>> =>
  callFeatureApi(client, triggerPath(triggerId), jsonInit('PATCH', patch), savedTrigger);

export const testAppTrigger = (
  client: ApiClient,
  triggerId: string,
): Promise<ApiResult<RawRecord>> =>
  callFeatureApi(client, `${triggerPath(triggerId)}/test`, jsonInit('POST', {}), asRecord);
