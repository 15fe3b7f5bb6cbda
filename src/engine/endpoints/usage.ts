import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/core';
import { normalizeFallback, normalizeModelSelection } from '../records/choices';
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
import { idsOf } from '../records/workspaceFields';

function normalizeModelGroup(value: unknown): ModelGroup | null {
  const entry = asRecord(value);
  const id = nonEmptyText(entry.id);
  // As typed: saving the group writes its name back.
  const name = nonEmptyText(entry.name);
  if (id === null || name === null) return null;
  return {
    id,
    name,
    botIds: idsOf(entry.botIds ?? entry.bots),
    modelSelection: normalizeModelSelection(entry.modelSelection),
    fallback: normalizeFallback(entry.fallback),
  };
}

export function getUsage(
  client: RequestCore,
  from: string,
  to: string,
  groupBy: UsageGrouping,
): Promise<UsageReport> {
  const query = new URLSearchParams({ from, to, groupBy });
  return client.request(`/api/usage?${query}`, {}, (answer) =>
    normalizeUsageReport(answer, groupBy),
  );
}

export const getUsageCaps = (client: RequestCore): Promise<UsageCaps> =>
  client.request('/api/usage/caps', {}, normalizeUsageCaps);

export const saveUsageCaps = (client: RequestCore, caps: object): Promise<UsageCaps> =>
  client.request('/api/usage/caps', jsonInit('PUT', caps), normalizeUsageCaps);

export const getTolvaLimits = (client: RequestCore): Promise<ServerLimits> =>
  client.request(
    '/api/tolva-limits',
    {},
    (answer) => normalizeServerLimits(answer) ?? defaultServerLimits(),
  );

/** Resolves to nothing when the engine's answer does not tell the limits. */
export const patchTolvaLimits = (
  client: RequestCore,
  fields: object,
): Promise<ServerLimits | undefined> =>
  client.request('/api/tolva-limits', jsonInit('PATCH', fields), normalizeServerLimits);

export const getPlanUsage = (client: RequestCore, isRefresh = false): Promise<PlanUsage> =>
  client.request(
    isRefresh ? '/api/plan-usage?refresh=1' : '/api/plan-usage',
    {},
    normalizePlanUsage,
    isRefresh ? 120_000 : undefined,
  );

export const getModelGroups = (client: RequestCore): Promise<ModelGroup[]> =>
  client.request('/api/tolva-model-groups', {}, (answer) =>
    collect(Array.isArray(answer) ? answer : asRecord(answer).groups, normalizeModelGroup),
  );

export const saveModelGroup = (client: RequestCore, group: ModelGroup): Promise<unknown> =>
  client.request('/api/tolva-model-groups', jsonInit('POST', group));
