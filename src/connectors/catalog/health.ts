import { asRecord, isRecord } from '../../engine/records/coerce';
import type { McpServer } from '../../engine/records/workspaceTypes';
import { notifyListeners, onAggregatorChange, remoteAggregatorHealthIds } from './aggregators';
import { getAggregators, readHubFile } from './readHubFile';

export const AGGREGATOR_HEALTH_PATH = '/connector-hub/aggregator-health.json';
export const AGGREGATOR_HEALTH_MAX_BYTES = 64 * 1024;

type Health = 'ok' | 'degraded';

export const AGGREGATOR_HEALTH_IDS: ReadonlyMap<string, string> = new Map(
  ['treg', 'zapier', 'ifttt', 'make'].map((id) => [id, id]),
);

export const healthIdsByCard = (): Map<string, string> =>
  new Map([...AGGREGATOR_HEALTH_IDS, ...remoteAggregatorHealthIds()]);

export function parseAggregatorHealth(document: unknown): Map<string, Health> {
  const knownIds = new Set(healthIdsByCard().values());
  const health = new Map<string, Health>();
  for (const [id, report] of Object.entries(asRecord(getAggregators(document)))) {
    if (!knownIds.has(id) || !isRecord(report)) continue;
    const status = String(report.status ?? '')
      .trim()
      .toLowerCase();
    if (status === 'ok' || status === 'degraded') health.set(id, status);
  }
  return health;
}

let lastDocument: unknown;
let aggregatorHealthState: ReadonlyMap<string, Health> = new Map();
const healthListeners = new Set<() => void>();

export function onHealthChange(listener: () => void): () => void {
  healthListeners.add(listener);
  return () => healthListeners.delete(listener);
}

export const notifyAggregatorHealth = (): void => notifyListeners(healthListeners);

function updateHealth(): void {
  if (lastDocument === undefined) return;
  aggregatorHealthState = parseAggregatorHealth(lastDocument);
  notifyAggregatorHealth();
}

// When the catalogue changes, the last health reports are parsed again, because they may contain
// services that were unknown before.
onAggregatorChange(updateHealth);

let healthPromise: Promise<ReadonlyMap<string, Health>> | undefined;

/**
 * Loads the health reports once per page. Never rejects: services without a report count as
 * healthy.
 */
export function loadAggregatorHealth(
  fetchFile: typeof fetch | undefined = globalThis.fetch,
): Promise<ReadonlyMap<string, Health>> {
  healthPromise ??= (async () => {
    if (!fetchFile) return aggregatorHealthState;
    try {
      const limits = { timeoutMs: 6000, maxLength: AGGREGATOR_HEALTH_MAX_BYTES };
      lastDocument = await readHubFile({ path: AGGREGATOR_HEALTH_PATH, ...limits }, fetchFile);
      updateHealth();
    } catch {
      // If the file cannot be read, the current state stays.
    }
    return aggregatorHealthState;
  })();
  return healthPromise;
}

/** Returns true if the MCP server or the deployment's health file reports a problem. */
export function isProviderDegraded(
  cardId: string,
  server?: Pick<McpServer, 'healthStatus'> | null,
): boolean {
  if (server?.healthStatus?.trim().toLowerCase() === 'degraded') return true;
  return aggregatorHealthState.get(healthIdsByCard().get(cardId) ?? '') === 'degraded';
}
