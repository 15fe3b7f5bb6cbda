import { deviceStorage, readJson } from '../../engine/deviceStorage';
import { type TeamGraph, teamNoteName } from '../../engine/migration/teamGraph';
import { asRecord } from '../../engine/records/coerce';

/** The first part of the storage key. The account and the id of the import follow. */
const TEAM_CHOICES_PREFIX = 'tolva.migration.w2.team:';

export type TeamChoices = Record<string, 'later' | 'skip'>;

export interface MissingBot {
  id: string;
  name: string;
  /** The folders and rooms that the bot belonged to. */
  places: string[];
}

/** Returns the teammates that were not imported, without duplicates. */
export function findMissingBots({
  unresolved_links,
}: Pick<TeamGraph, 'unresolved_links'>): MissingBot[] {
  const found = new Map<string, MissingBot>();
  for (const { missing_source_id: id, note } of unresolved_links) {
    const bot = found.get(id) ?? { id, name: teamNoteName(note), places: [] };
    found.set(id, bot);
    const place = note.slice(teamNoteName(note).length).replace(/^ · /, '');
    if (place && !bot.places.includes(place)) bot.places.push(place);
  }
  return [...found.values()];
}

const getStorageKey = (scope: string, migrationId: string) =>
  `${TEAM_CHOICES_PREFIX}${scope}:${migrationId}`;

export function readTeamChoices(scope: string, migrationId: string): TeamChoices {
  const stored = asRecord(readJson(deviceStorage, getStorageKey(scope, migrationId)));
  return Object.fromEntries(
    Object.entries(stored).filter((entry): entry is [string, 'later' | 'skip'] =>
      ['later', 'skip'].includes(entry[1] as string),
    ),
  );
}

export function saveTeamChoices(scope: string, migrationId: string, choices: TeamChoices): void {
  deviceStorage.write(getStorageKey(scope, migrationId), JSON.stringify(choices));
}
