import { tabStorage } from '../../engine/deviceStorage';
import { whenPersonLeaves } from '../../engine/pageEvents';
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

whenPersonLeaves(forgetPerson);

/** Keeps what one person has open and has written from whoever goes on in the same tab. */
export function keepRoomsOf(person: string): void {
  const before = tabStorage.read(PERSON_KEY);
  if (before !== null && before !== person) forgetPerson();
  tabStorage.write(PERSON_KEY, person);
}
