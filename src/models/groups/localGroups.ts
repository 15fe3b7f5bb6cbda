/*
 * Keeps model groups as JSON in the browser and checks each entry when it is read, so damaged ones
 * do not reach the callers.
 */
import { normalizeFallback, normalizeModelSelection } from '../../engine/records/botSettings';
import { asRecord } from '../../engine/records/coerce';
import type { ModelGroup } from '../../engine/records/providerTypes';
import { storedValue } from '../../engine/storedValue';

/**
 * Returns a list of one or none, so that flatMap drops an entry without a text id, a text name or
 * a list of bots.
 */
function readGroup(value: unknown): ModelGroup[] {
  const { id, name, botIds, modelSelection, fallback } = asRecord(value);
  if (typeof id !== 'string' || typeof name !== 'string' || !Array.isArray(botIds)) return [];
  return [
    {
      id,
      name,
      botIds: botIds.filter((botId) => typeof botId === 'string'),
      modelSelection: normalizeModelSelection(modelSelection),
      fallback: normalizeFallback(fallback),
    },
  ];
}

/** The model groups that are stored in this browser, for older engines that cannot store them. */
export const localGroups = storedValue<ModelGroup[]>({
  key: 'tolva-460-model-groups',
  initial: [],
  // JSON that is not a list gives undefined instead of groups.
  read(text) {
    const stored: unknown = JSON.parse(text);
    return Array.isArray(stored) ? stored.flatMap(readGroup) : undefined;
  },
  // An empty list is written as null, not as "[]".
  write: (groups) => (groups.length > 0 ? JSON.stringify(groups) : null),
});
