import type { ProviderInstance } from '../../engine/records/providerTypes';
import { shareableInstances } from '../../engine/records/shareableInstances';
import type { ModelSelection } from '../../engine/records/types';
import { instanceFamily } from '../accounts';
import { instanceModelOptions } from '../instances';
import { selectionKey } from '../selection';

export const MAX_BACKUPS = 5;

/** Sets or removes the backup at an index, without leaving a gap. */
export function setBackup(
  chain: ModelSelection[],
  place: number,
  selection: ModelSelection | null,
): ModelSelection[] {
  const before = chain.slice(0, place);
  const after = chain.slice(place + 1);
  return [...before, ...(selection ? [selection] : []), ...after].slice(0, MAX_BACKUPS);
}

/** Adds a backup at the end. In a full chain it replaces the last one. */
export const addBackup = (chain: ModelSelection[], selection: ModelSelection) =>
  setBackup(chain, Math.min(chain.length, MAX_BACKUPS - 1), selection);

/**
 * Suggests the main model on another account of the same provider, unless it is a backup already.
 */
export function suggestBackup(
  instances: ProviderInstance[],
  main: ModelSelection | undefined,
  chain: ModelSelection[],
): { instance: ProviderInstance; selection: ModelSelection } | null {
  const ready = shareableInstances(instances);
  const own = ready.find(({ instanceId }) => instanceId === main?.instanceId);
  const family = own && instanceFamily(own);
  if (!main || !own || family === 'other') return null;
  const instance = ready.find(
    (one) =>
      one !== own &&
      instanceFamily(one) === family &&
      instanceModelOptions(one).some(({ id }) => id === main.model),
  );
  if (!instance) return null;
  const selection = { instanceId: instance.instanceId, model: main.model };
  const isBackup = chain.some((backup) => selectionKey(backup) === selectionKey(selection));
  return isBackup ? null : { instance, selection };
}
