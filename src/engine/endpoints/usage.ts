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

export const usageEndpoints = {
  getUsage(
    core: RequestCore,
    from: string,
    to: string,
    groupBy: UsageGrouping,
  ): Promise<UsageReport> {
    const query = new URLSearchParams({ from, to, groupBy });
    return core.request(`/api/usage?${query}`, {}, (answer) =>
      normalizeUsageReport(answer, groupBy),
    );
  },

  getUsageCaps: (core: RequestCore): Promise<UsageCaps> =>
    core.request('/api/usage/caps', {}, normalizeUsageCaps),

  saveUsageCaps: (core: RequestCore, caps: object): Promise<UsageCaps> =>
    core.request('/api/usage/caps', jsonInit('PUT', caps), normalizeUsageCaps),

  getTolvaLimits: (core: RequestCore): Promise<ServerLimits> =>
    core.request(
      '/api/tolva-limits',
      {},
      (answer) => normalizeServerLimits(answer) ?? defaultServerLimits(),
    ),

  /** Resolves to nothing when the engine's answer does not tell the limits. */
  patchTolvaLimits: (core: RequestCore, fields: object): Promise<ServerLimits | undefined> =>
    core.request('/api/tolva-limits', jsonInit('PATCH', fields), normalizeServerLimits),

  getPlanUsage: (core: RequestCore, isRefresh = false): Promise<PlanUsage> =>
    core.request(
      isRefresh ? '/api/plan-usage?refresh=1' : '/api/plan-usage',
      {},
      normalizePlanUsage,
      isRefresh ? 120_000 : undefined,
    ),

  getModelGroups: (core: RequestCore): Promise<ModelGroup[]> =>
    core.request('/api/tolva-model-groups', {}, (answer) =>
      collect(Array.isArray(answer) ? answer : asRecord(answer).groups, normalizeModelGroup),
    ),

  saveModelGroup: (core: RequestCore, group: ModelGroup): Promise<unknown> =>
    core.request('/api/tolva-model-groups', jsonInit('POST', group)),
};
