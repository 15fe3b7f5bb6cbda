/*
 * Reads usage reports and plan usage, and reads and saves caps, limits and model groups. Nearly
 * every response is turned into a typed record by a normalizer, so callers do not handle raw
 * fields. Saving caps or limits returns the normalized values from the response, which a caller
 * can show in place of what it sent.
 */
import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/requestCore';
import { normalizeFallback, normalizeModelSelection } from '../records/botSettings';
import { asRecord, collect, nonEmptyText } from '../records/coerce';
import type {
  ModelGroup,
  PlanUsage,
  ServerLimits,
  UsageCaps,
  UsageGrouping,
  UsageReport,
} from '../records/providerTypes';
import {
  defaultServerLimits,
  normalizePlanUsage,
  normalizeServerLimits,
  normalizeUsageCaps,
  normalizeUsageReport,
} from '../records/usage';
import { collectIds } from '../records/workspaceFields';

/**
 * Makes a group from a raw entry, or returns null so that `collect` drops it. The bots may be
 * listed under `botIds` or `bots`, and `botIds` wins if both are present.
 */
function normalizeModelGroup(value: unknown): ModelGroup | null {
  const entry = asRecord(value);
  const id = nonEmptyText(entry.id);
  // The name is not cleaned, because saving the group sends it back.
  const name = nonEmptyText(entry.name);
  // A group needs an id and a name. Missing bots or model settings do not drop it, because their
  // normalizers deal with those.
  if (id === null || name === null) return null;
  return {
    id,
    name,
    botIds: collectIds(entry.botIds ?? entry.bots),
    modelSelection: normalizeModelSelection(entry.modelSelection),
    fallback: normalizeFallback(entry.fallback),
  };
}

/**
 * The grouping is used twice: the engine groups by it, and the normalizer needs it to read the
 * rows. Both have to get the same value.
 */
export function getUsage(
  client: RequestCore,
  from: string,
  to: string,
  groupBy: UsageGrouping,
): Promise<UsageReport> {
  const query = new URLSearchParams({ from, to, groupBy });
  return client.request(`/api/usage?${query}`, {}, (response) =>
    normalizeUsageReport(response, groupBy),
  );
}

export const getUsageCaps = (client: RequestCore): Promise<UsageCaps> =>
  client.request('/api/usage/caps', {}, normalizeUsageCaps);

/**
 * Returns the caps as the engine reports them after saving, which may differ from `caps`.
 */
export const saveUsageCaps = (client: RequestCore, caps: object): Promise<UsageCaps> =>
  client.request('/api/usage/caps', jsonInit('PUT', caps), normalizeUsageCaps);

/**
 * Falls back to the default limits when the response has none, so callers always get a full
 * record. `patchTolvaLimits` leaves that case visible as undefined instead.
 */
export const getTolvaLimits = (client: RequestCore): Promise<ServerLimits> =>
  client.request(
    '/api/tolva-limits',
    {},
    (response) => normalizeServerLimits(response) ?? defaultServerLimits(),
  );

/** Returns undefined if the response contains no limits. */
export const patchTolvaLimits = (
  client: RequestCore,
  fields: object,
): Promise<ServerLimits | undefined> =>
  client.request('/api/tolva-limits', jsonInit('PATCH', fields), normalizeServerLimits);

/**
 * A refresh gets 120000 ms, because the engine may need longer than for a plain read. Without a
 * refresh, undefined leaves the timeout to the client.
 */
export const getPlanUsage = (client: RequestCore, isRefresh = false): Promise<PlanUsage> =>
  client.request(
    isRefresh ? '/api/plan-usage?refresh=1' : '/api/plan-usage',
    {},
    normalizePlanUsage,
    isRefresh ? 120_000 : undefined,
  );

/**
 * The response may be the bare list or an object with the list under `groups`.
 */
export const getModelGroups = (client: RequestCore): Promise<ModelGroup[]> =>
  client.request('/api/tolva-model-groups', {}, (response) =>
    collect(Array.isArray(response) ? response : asRecord(response).groups, normalizeModelGroup),
  );

/**
 * Sends the group in full, including the name exactly as `normalizeModelGroup` kept it.
 */
export const saveModelGroup = (client: RequestCore, group: ModelGroup): Promise<unknown> =>
  client.request('/api/tolva-model-groups', jsonInit('POST', group));
