/*
 * Filters routines by a search text and arranges them in one group for each bot. Every routine
 * first gets a bot name, which the search also covers and by which the groups are sorted at the
 * end. Bots without a matching routine get no group.
 */
import type { Bot, Routine } from '../../../engine/records/types';

export interface RoutineGroup {
  /** Empty for routines without a bot. */
  botId: string;
  botName: string;
  routines: Routine[];
}

/** Removes differences in case, accents and whitespace. */
const normalizeText = (text: string): string =>
  text
    .toLocaleLowerCase()
    .replaceAll('ё', 'е')
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/\s+/g, ' ')
    .trim();

export function matchesRoutineQuery(
  { name, prompt }: Pick<Routine, 'name' | 'prompt'>,
  query: string,
  botName: string,
): boolean {
  // An empty query becomes an empty string, which every text includes, so it matches everything. A
  // query may also span the end of one field and the start of the next.
  return normalizeText(`${name} ${prompt} ${botName}`).includes(normalizeText(query));
}

/** Groups the routines that match the search by bot. Enabled routines come first. */
export function groupRoutinesByBot(
  routines: Routine[],
  bots: Pick<Bot, 'id' | 'name'>[],
  query: string,
  noBotLabel: string,
): RoutineGroup[] {
  const groups = new Map<string, RoutineGroup>();
  for (const routine of routines) {
    const { botId } = routine;
    // An id without a known bot is shown as it is; only an empty id gets the label.
    const botName = bots.find(({ id }) => id === botId)?.name ?? (botId || noBotLabel);
    if (!matchesRoutineQuery(routine, query, botName)) continue;
    const group = groups.get(botId) ?? { botId, botName, routines: [] };
    // Setting an existing key again keeps its place in the map.
    groups.set(botId, group);
    group.routines.push(routine);
  }
  for (const group of groups.values()) {
    // Sorts only arrays created above, never the caller's. Enabled against paused gives 1 - 0,
    // which puts the enabled one first; equal states give 0 and fall through to the name.
    group.routines.sort(
      (one, other) =>
        Number(other.enabled) - Number(one.enabled) || one.name.localeCompare(other.name),
    );
  }
  // The sort is stable, so groups with equal names stay in the order in which their bots first
  // appeared.
  return [...groups.values()].sort((one, other) => one.botName.localeCompare(other.botName));
}
