import { phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import type { Look } from '../../homes/routines/appTriggers';
import { inEachInbox, listMailboxes, readLetter } from './readMail';

/** Where the letters begin that nobody has told of yet. A server that counts anew says so. */
interface Place {
  validity: string;
  next: number;
}
export type KnownLetters = Record<string, Place>;

const MOST_LETTERS = 20;
const LONGEST_LETTER = 4000;

/** The letters that came since the last look; of a mailbox that is new here, none. */
export async function lookForLetters(w: Workspace, known: KnownLetters = {}): Promise<Look> {
  const places = { ...known };
  let problem = '';
  const lookInto = async (address: string): Promise<string[]> => {
    try {
      return await inEachInbox(w, address, async (inbox) => {
        const { uidNext, uidValidity } = inbox.mailbox || { uidNext: 1, uidValidity: 0 };
        const place = { validity: String(uidValidity), next: uidNext };
        const last = known[address];
        const letters: string[] = [];
        if (last?.validity === place.validity && last.next < place.next) {
          const range = { uid: `${last.next}:${place.next - 1}` };
          const uids = (await inbox.search(range, { uid: true })) || [];
          for (const uid of uids.slice(-MOST_LETTERS)) {
            const letter = await readLetter(w, inbox, String(uid));
            if (letter) letters.push(`${address}/${uid}\n${letter.slice(0, LONGEST_LETTER)}`);
          }
        }
        places[address] = place;
        return letters;
      });
    } catch {
      problem = phrase(w, 'The mailbox {address} cannot be read.', { address });
      return [];
    }
  };
  const addresses = listMailboxes(w).map(({ address }) => address);
  const happened = (await Promise.all(addresses.map(lookInto))).flat();
  return { happened, known: places, problem };
}
