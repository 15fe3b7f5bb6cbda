import { tabStorage } from '../../engine/deviceStorage';
import { hear } from '../../engine/pageEvents';
import { asRecord } from '../../engine/records/coerce';
import { forgetDrafts } from './chat/roomDrafts';
import { forgetFiles } from './chat/roomFiles';
import { forgetRooms } from './roomsStore';

/** Whose rooms and drafts this tab holds. */
const PERSON_KEY = 'tolva.r20a.person';

function forgetPerson(): void {
  tabStorage.remove(PERSON_KEY);
  forgetRooms();
  forgetDrafts();
  forgetFiles();
}

hear('tolva:signed-out', (detail) => {
  // After another session has taken over, they may still be the same person's.
  if (asRecord(detail).reason === 'signed-out') forgetPerson();
});

/** Keeps what one person has open and has written from whoever goes on in the same tab. */
export function keepRoomsOf(person: string): void {
  const before = tabStorage.read(PERSON_KEY);
  if (before !== null && before !== person) forgetPerson();
  tabStorage.write(PERSON_KEY, person);
}
