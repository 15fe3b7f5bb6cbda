import { getKeyOwner } from '../../../engine/deviceKeys';
import { hashText } from '../../../engine/hashText';
import type { Session } from '../../../engine/records/types';
import { restoreEntries, stashEntries, storageAreas } from '../../../engine/storageStash';

/** The storage key for the id of the person whose data a storage area holds. */
const PERSON_KEY = 'tolva.person';
const getArchiveName = (person: string) => `tolva.aside.${person}.`;

const OWNER = 'owner';

/**
 * Hashes the label of a session, so that no e-mail address is stored. The engine calls its owner
 * "Tolva" on every device.
 */
export const hashPersonLabel = (label: string): string =>
  label === 'Tolva' ? OWNER : hashText(label).toString(36);

export function getPersonId(session: Session): string {
  if (session.kind !== 'session' || session.person === 'local') return OWNER;
  return session.person ?? hashPersonLabel(session.label);
}

/**
 * Earlier versions derived the person's id from the session label. If this device still uses such
 * an id for the person, it is replaced with the current one.
 */
export function migratePersonId(session: Session): void {
  if (session.kind !== 'session' || session.label === 'Tolva') return;
  for (const { storage } of storageAreas) {
    if (storage.read(PERSON_KEY) === hashPersonLabel(session.label)) {
      storage.write(PERSON_KEY, getPersonId(session));
    }
  }
}

/** The person who last used this device. It is also known while the engine is unreachable. */
export const readLastPersonId = (): string | null =>
  storageAreas[0]?.storage.read(PERSON_KEY) ?? null;

/** Whether this tab or this device still holds data of another person. */
export const hasDataOfOtherPerson = (person: string): boolean =>
  storageAreas.some(({ storage }) => ![null, person].includes(storage.read(PERSON_KEY)));

/** Archives the data that exists only on this device, and removes the data of the session. */
export function archivePersonalData(): void {
  for (const area of storageAreas) {
    const { storage, listKeys } = area;
    const person = storage.read(PERSON_KEY);
    for (const key of listKeys()) if (getKeyOwner(key) === 'session') storage.remove(key);
    if (person === null) continue;
    // A key that is missing in the table of keys counts as personal.
    const isPersonal = (key: string) =>
      key.startsWith('tolva') && ['person', null].includes(getKeyOwner(key));
    // If the storage is too full for the archive, the data stays where it is. The next person's
    // sign-in tries again.
    if (stashEntries(area, getArchiveName(person), isPersonal)) storage.remove(PERSON_KEY);
  }
}

/**
 * Restores the archived data of a person, and returns whether there was any. Data without an
 * owner comes from older versions and is assigned to this person.
 */
export function restorePersonalData(person: string): boolean {
  let hasRestored = false;
  for (const area of storageAreas) {
    if (area.storage.read(PERSON_KEY) !== null) continue;
    hasRestored = restoreEntries(area, getArchiveName(person)) || hasRestored;
    area.storage.write(PERSON_KEY, person);
  }
  return hasRestored;
}
