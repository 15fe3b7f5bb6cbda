import type { ImapFlow } from 'imapflow';
import { translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import type { PollResult } from '../../workspaces/routines/appTriggers';
import { readMailMessages, withInbox } from './readMail';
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

/** Returns the position after all messages in an inbox, and the ids of those that are new. */
async function findNewUids(
  inbox: ImapFlow,
  last: InboxPosition | undefined,
): Promise<{ end: InboxPosition; uids: number[] }> {
  const { uidNext, uidValidity } = inbox.mailbox || { uidNext: 1, uidValidity: 0 };
  const end = { validity: String(uidValidity), next: uidNext };
  if (last?.validity !== end.validity || last.next >= uidNext) return { end, uids: [] };
  const range = { uid: `${last.next}:${uidNext - 1}` };
  const uids = (await inbox.search(range, { uid: true })) || [];
  return { end, uids: uids.sort((a, b) => a - b) };
}

/** Returns the position after the last message that was read, and the messages. */
async function readNewMessages(
  w: Workspace,
  address: string,
  last: InboxPosition | undefined,
): Promise<{ position: InboxPosition; messages: string[] }> {
  const { end, uids } = await withInbox(w, address, (inbox) => findNewUids(inbox, last));
  if (uids.length === 0) return { position: end, messages: [] };
  const found = await readMailMessages(w, address, uids.slice(0, MAX_MESSAGES));
  const messages = [...found].flatMap(([uid, message]) =>
    message ? [`${address}/${uid}\n${message.slice(0, MAX_MESSAGE_LENGTH)}`] : [],
  );
  const next = uids.find((uid) => !found.has(uid)) ?? end.next;
  return { position: { ...end, next }, messages };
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
      const { position, messages } = await readNewMessages(w, address, known[address]);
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
