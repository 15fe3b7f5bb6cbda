import { ownerOfKey } from '../../../engine/deviceKeys';
import { hashText } from '../../../engine/hashText';
import type { Session } from '../../../engine/records/types';
import { areas, bringBack, setAside } from '../../../engine/setAside';

/** Whose entries a part of the page's storage holds. */
const PERSON_KEY = 'tolva.person';
const shelfOf = (person: string) => `tolva.aside.${person}.`;

const OWNER = 'owner';

/** A short name that tells nobody's address. The engine calls its owner "Tolva" on every device. */
export const personNamed = (label: string): string =>
  label === 'Tolva' ? OWNER : hashText(label).toString(36);

export function personOf(session: Session): string {
  if (session.kind !== 'session' || session.person === 'local') return OWNER;
  return session.person ?? personNamed(session.label);
}

/** Earlier versions named people after their label. Who is still signed in since then stays the same. */
export function renamePerson(session: Session): void {
  if (session.kind !== 'session' || session.label === 'Tolva') return;
  for (const { storage } of areas) {
    if (storage.read(PERSON_KEY) === personNamed(session.label)) {
      storage.write(PERSON_KEY, personOf(session));
    }
  }
}

/** Who used this device last, also while no engine says it. */
export const readPerson = (): string | null => areas[0]?.storage.read(PERSON_KEY) ?? null;

/** Whether this tab or this device still holds what somebody else has left here. */
export const isHeldForOther = (person: string): boolean =>
  areas.some(({ storage }) => ![null, person].includes(storage.read(PERSON_KEY)));

/** Sets aside what the person has here and nowhere else, and removes what belonged to the sign-in. */
export function leavePerson(): void {
  for (const area of areas) {
    const { storage, listKeys } = area;
    const person = storage.read(PERSON_KEY);
    for (const key of listKeys()) if (ownerOfKey(key) === 'session') storage.remove(key);
    if (person === null) continue;
    // A key that the table lacks is rather a person's than everybody's.
    const isPersons = (key: string) =>
      key.startsWith('tolva') && ['person', null].includes(ownerOfKey(key));
    // Where there is no room at all, nothing is lost, and the next person's sign-in asks again.
    if (setAside(area, shelfOf(person), isPersons)) storage.remove(PERSON_KEY);
  }
}

/** Answers whether something has come back. What lies here without an owner is theirs: it is from a
 * time before this was asked. */
export function enterPerson(person: string): boolean {
  let hasComeBack = false;
  for (const area of areas) {
    if (area.storage.read(PERSON_KEY) !== null) continue;
    hasComeBack = bringBack(area, shelfOf(person)) || hasComeBack;
    area.storage.write(PERSON_KEY, person);
  }
  return hasComeBack;
}
