import type { ImapFlow } from 'imapflow';
import { isUsableTime } from '../../../src/i18n/isUsableTime';
import { readInSubprocess, UnreadableError } from '../../base/readInSubprocess';
import { scaleTimeout } from '../../base/scaleTimeout';
import { localDateTimeOf } from '../../base/texts/timeZone';
import type { Workspace } from '../../context';
import { listMailAccounts, readMailPassword } from '../../workspaces/vault/mailAccounts';
import { type ImapSignIn, openImap } from './openImap';
import type { InboxFailure, InboxLine, InboxRequest, ListedMessage } from './readInbox';
import { resolveMailServer } from './resolveMailServer';
import { isAuthError } from './signInToMail';

const TIMEOUT_MS = scaleTimeout(60_000);
const UNREADABLE = '[This email cannot be read because of its format. Tell the user so.]';

/** Mailboxes without servers exist only in tests, where they are simulated. */
export const listMailboxes = (w: Workspace) =>
  listMailAccounts(w).filter(({ servers }) => servers !== null);

const noMailbox = () =>
  new Error('No such mailbox is connected. The user can connect one under “Apps”.');

async function findMailbox(w: Workspace, wanted: string): Promise<ImapSignIn> {
  const { servers } = listMailboxes(w).find(({ address }) => address === wanted) ?? {};
  const password = readMailPassword(w, wanted);
  if (!servers || password === undefined) throw noMailbox();
  return { imap: await resolveMailServer(w, servers.imap), address: wanted, password };
}

/**
 * Opens the inbox of a mailbox in read-only mode, and closes it after `read`. Use it only for what
 * no sender can influence: `askReader` reads the messages.
 */
export async function withInbox<Result>(
  w: Workspace,
  wanted: string,
  read: (inbox: ImapFlow) => Promise<Result>,
): Promise<Result> {
  const inbox = await openImap(await findMailbox(w, wanted));
  try {
    await inbox.mailboxOpen('INBOX', { readOnly: true });
    return await read(inbox);
  } finally {
    inbox.close();
  }
}

/**
 * Reads messages in a subprocess, because a single one can occupy the IMAP library for minutes.
 * Returns what was found, by the ids of the messages, and the error that ended it early. A message
 * that took too much time or memory is `UNREADABLE`.
 */
async function askReader<Found>(
  w: Workspace,
  address: string,
  request: Pick<InboxRequest, 'uids' | 'searchText'>,
): Promise<{ found: Map<number, Found | typeof UNREADABLE>; error?: Error }> {
  const mailbox = await findMailbox(w, address);
  const content = JSON.stringify({ ...request, mailbox, within: TIMEOUT_MS });
  const { readerPath } = w.settings;
  const reading = { as: 'inbox', accountId: w.accountId, content, within: TIMEOUT_MS } as const;
  let stopped: UnreadableError | undefined;
  const output = await readInSubprocess(readerPath, reading).catch((error: unknown) => {
    if (!(error instanceof UnreadableError)) throw error;
    stopped = error;
    return error.output;
  });
  const found = new Map<number, Found | typeof UNREADABLE>();
  let error: Error | undefined;
  // The last line is empty, or incomplete if the reader was stopped.
  for (const text of output.split('\n').slice(0, -1)) {
    const line: InboxLine | InboxFailure = JSON.parse(text);
    if (Array.isArray(line)) found.set(line[0], line[1] as Found);
    else error = Object.assign(new Error(line.message), { authenticationFailed: line.isRefused });
  }
  for (const [uid, message] of found) {
    if (message !== undefined) continue;
    if (stopped) found.set(uid, UNREADABLE);
    else found.delete(uid);
  }
  if (stopped && found.size === 0) throw stopped;
  return { found, error };
}

/**
 * Reads as many of these messages as the time allows, at least one. A message that no longer
 * exists is null.
 */
export async function readMailMessages(
  w: Workspace,
  address: string,
  uids: number[],
): Promise<Map<number, string | null>> {
  const { found, error } = await askReader<string | null>(w, address, { uids });
  if (error && found.size === 0) throw error;
  return found;
}

const describeFailure = (address: string, error: unknown): string =>
  isAuthError(error)
    ? `The mailbox ${address} cannot be read, because its server no longer accepts the password. The user can connect it again under “Apps”.`
    : `The mailbox ${address} cannot be read right now: ${(error as Error).message}`;

const formatDate = (w: Workspace, at: number | null): string =>
  isUsableTime(at) ? localDateTimeOf(w, at).join(' ') : '?';

/**
 * Lists the latest messages, or those that contain the search text. Each line has the name by
 * which `openMailMessage` finds the message.
 */
export async function listMailMessages(w: Workspace, searchText: string): Promise<string> {
  const listInbox = async (address: string): Promise<string[]> => {
    const { found, error } = await askReader<ListedMessage>(w, address, { searchText });
    if (error) throw error;
    return [...found].reverse().map(([uid, message]) => {
      if (message === UNREADABLE) return `- ${address}/${uid}: ${UNREADABLE}`;
      const { at, sender, subject, isNew } = message;
      return `- ${address}/${uid}: ${formatDate(w, at)}, ${sender}: ${subject}${isNew ? ' (unread)' : ''}`;
    });
  };
  const addresses = listMailboxes(w).map(({ address }) => address);
  if (addresses.length === 0) throw noMailbox();
  const lists = await Promise.all(
    addresses.map((address) =>
      listInbox(address).catch((error) => new Error(describeFailure(address, error))),
    ),
  );
  const failures = lists.flatMap((list) => (list instanceof Error ? list.message : []));
  if (failures.length === addresses.length) throw new Error(failures.join('\n'));
  const found = lists.flatMap((list) => (list instanceof Error ? [] : list));
  return [found.join('\n') || 'No email was found.', ...failures].join('\n\n');
}

export async function openMailMessage(w: Workspace, name: string): Promise<string> {
  const [, address = name, uid = 0] = /^(.+)\/(\d+)$/.exec(name) ?? [];
  const [text] = (await readMailMessages(w, address, [Number(uid)])).values();
  if (typeof text !== 'string') throw new Error('This email no longer exists.');
  return text;
}
