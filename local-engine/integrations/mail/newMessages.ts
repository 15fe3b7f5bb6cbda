import type { ImapFlow } from 'imapflow';
import { translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import type { PollResult } from '../../workspaces/routines/appTriggers';
import { readMailMessage, withInbox } from './readMail';
import { isAuthError } from './signInToMail';

/**
 * Position of the first message in an inbox that was not reported yet. If `validity` (the IMAP
 * UIDVALIDITY) changes, the server has renumbered its messages.
 */
interface InboxPosition {
  validity: string;
  next: number;
}
export type SeenMessages = Record<string, InboxPosition>;

/** Further messages follow with the next checks. */
const MAX_MESSAGES = 20;
const MAX_MESSAGE_LENGTH = 4000;

/** Returns the position after the last message that was read, and the messages. */
async function readNewMessages(
  w: Workspace,
  inbox: ImapFlow,
  address: string,
  last: InboxPosition | undefined,
): Promise<{ position: InboxPosition; messages: string[] }> {
  const { uidNext, uidValidity } = inbox.mailbox || { uidNext: 1, uidValidity: 0 };
  const position = { validity: String(uidValidity), next: uidNext };
  const messages: string[] = [];
  if (last?.validity !== position.validity || last.next >= uidNext) return { position, messages };
  const range = { uid: `${last.next}:${uidNext - 1}` };
  const uids = ((await inbox.search(range, { uid: true })) || []).sort((a, b) => a - b);
  for (const [index, uid] of uids.entries()) {
    const stopHere = { position: { ...position, next: uid }, messages };
    if (index === MAX_MESSAGES) return stopHere;
    try {
      const message = await readMailMessage(w, inbox, String(uid));
      if (message) messages.push(`${address}/${uid}\n${message.slice(0, MAX_MESSAGE_LENGTH)}`);
    } catch (error) {
      // Over a slow line, the time may end before all messages are read.
      if (messages.length > 0) return stopHere;
      throw error;
    }
  }
  return { position, messages };
}

/**
 * Returns the messages that have arrived in these mailboxes since the last check, and none for a
 * mailbox that is checked for the first time.
 */
export async function findNewMessages(
  w: Workspace,
  addresses: string[],
  known: SeenMessages = {},
): Promise<PollResult> {
  const positions: SeenMessages = {};
  const refusedBy: string[] = [];
  let problem = '';
  const checkInbox = async (address: string): Promise<string[]> => {
    try {
      const { position, messages } = await withInbox(w, address, (inbox) =>
        readNewMessages(w, inbox, address, known[address]),
      );
      positions[address] = position;
      return messages;
    } catch (error) {
      if (isAuthError(error)) refusedBy.push(address);
      problem = translate(w, 'The mailbox {address} cannot be read.', { address });
      return [];
    }
  };
  const happened = (await Promise.all(addresses.map(checkInbox))).flat();
  return { events: happened, known: positions, problem, refusedBy };
}
