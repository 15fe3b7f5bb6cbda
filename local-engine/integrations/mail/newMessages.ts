import { translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import type { PollResult } from '../../workspaces/routines/appTriggers';
import { listMailboxes, readMailMessage, withInboxes } from './readMail';

/**
 * Position of the first message in an inbox that was not reported yet. If `validity` (the IMAP
 * UIDVALIDITY) changes, the server has renumbered its messages.
 */
interface InboxPosition {
  validity: string;
  next: number;
}
export type SeenMessages = Record<string, InboxPosition>;

const MAX_MESSAGES = 20;
const MAX_MESSAGE_LENGTH = 4000;

/**
 * Returns the messages that have arrived since the last check, and none for a mailbox that is
 * checked for the first time.
 */
export async function findNewMessages(w: Workspace, known: SeenMessages = {}): Promise<PollResult> {
  const positions = { ...known };
  let problem = '';
  const checkInbox = async (address: string): Promise<string[]> => {
    try {
      return await withInboxes(w, address, async (inbox) => {
        const { uidNext, uidValidity } = inbox.mailbox || { uidNext: 1, uidValidity: 0 };
        const position = { validity: String(uidValidity), next: uidNext };
        const last = known[address];
        const messages: string[] = [];
        if (last?.validity === position.validity && last.next < position.next) {
          const range = { uid: `${last.next}:${position.next - 1}` };
          const uids = (await inbox.search(range, { uid: true })) || [];
          for (const uid of uids.slice(-MAX_MESSAGES)) {
            const message = await readMailMessage(w, inbox, String(uid));
            if (message)
              messages.push(`${address}/${uid}\n${message.slice(0, MAX_MESSAGE_LENGTH)}`);
          }
        }
        positions[address] = position;
        return messages;
      });
    } catch {
      problem = translate(w, 'The mailbox {address} cannot be read.', { address });
      return [];
    }
  };
  const addresses = listMailboxes(w).map(({ address }) => address);
  const happened = (await Promise.all(addresses.map(checkInbox))).flat();
  return { events: happened, known: positions, problem };
}
