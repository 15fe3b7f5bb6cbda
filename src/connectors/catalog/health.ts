import { asRecord, isRecord } from '../../engine/records/coerce';
import type { McpServer } from '../../engine/records/workspaceTypes';
import { callAll, onAggregatorChange, remoteAggregatorHealthIds } from './aggregators';
import { aggregatorsOf, readHubFile } from './hubFile';

export const AGGREGATOR_HEALTH_PATH = '/connector-hub/aggregator-health.json';
export const AGGREGATOR_HEALTH_MAX_BYTES = 64 * 1024;

type Health = 'ok' | 'degraded';

export const AGGREGATOR_HEALTH_IDS: ReadonlyMap<string, string> = new Map(
  ['treg', 'zapier', 'ifttt', 'make'].map((id) => [id, id]),
);

export const healthIdsByCard = (): Map<string, string> =>
  new Map([...AGGREGATOR_HEALTH_IDS, ...remoteAggregatorHealthIds()]);

export function parseAggregatorHealth(document: unknown): Map<string, Health> {
  const known = new Set(healthIdsByCard().values());
  const health = new Map<string, Health>();
  for (const [id, report] of Object.entries(asRecord(aggregatorsOf(document)))) {
    if (!known.has(id) || !isRecord(report)) continue;
    const status = String(report.status ?? '')
      .trim()
      .toLowerCase();
    if (status === 'ok' || status === 'degraded') health.set(id, status);
  }
  return health;
}

let lastFile: unknown;
let aggregatorHealthState: ReadonlyMap<string, Health> = new Map();
const healthListeners = new Set<() => void>();

export function onHealthChange(listener: () => void): () => void {
  healthListeners.add(listener);
  return () => healthListeners.delete(listener);
}

export const notifyAggregatorHealth = (): void => callAll(healthListeners);

function readLastFile(): void {
  if (lastFile === undefined) return;
  aggregatorHealthState = parseAggregatorHealth(lastFile);
  notifyAggregatorHealth();
}

// The catalogue may make ids known that the health file named before.
onAggregatorChange(readLastFile);

let load: Promise<ReadonlyMap<string, Health>> | undefined;

/** Asks once for each page and never rejects: no report means that all is well. */
export function loadAggregatorHealth(
  send: typeof fetch | undefined = globalThis.fetch,
): Promise<ReadonlyMap<string, Health>> {
  load ??= (async () => {
    if (!send) return aggregatorHealthState;
    try {
      const limits = { timeoutMs: 6000, maxLength: AGGREGATOR_HEALTH_MAX_BYTES };
      lastFile = await readHubFile({ path: AGGREGATOR_HEALTH_PATH, ...limits }, send);
      readLastFile();
    } catch {
      // What was known stays.
    }
    return aggregatorHealthState;
  })();
  return load;
}

/** Either its server or the deployment's report says that the service has trouble. */
export function isProviderDegraded(
  cardId: string,
  server?: Pick<McpServer, 'healthStatus'> | null,
): boolean {
  if (server?.healthStatus?.trim().toLowerCase() === 'degraded') return true;
  return aggregatorHealthState.get(healthIdsByCard().get(cardId) ?? '') === 'degraded';
}
