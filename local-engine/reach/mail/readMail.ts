import type { ImapFlow, MessageAddressObject, MessageStructureObject } from 'imapflow';
import { readApart } from '../../base/readApart';
import { momentOf } from '../../base/words/timeZone';
import type { Workspace } from '../../context';
import { listMailAccounts, openMailPassword } from '../../homes/safe/mailAccounts';
import { locateServer } from './locateServer';
import { openImap } from './openImap';

const MAX_LISTED = 20;
const MAX_TEXT = 200_000;
const UNREADABLE = '[This letter is built so that it cannot be read. Tell the user so.]';

/** The mailboxes that can be read; others are only played. */
export const listMailboxes = (w: Workspace) =>
  listMailAccounts(w).filter(({ servers }) => servers !== null);

/** Opens the inbox of each connected mailbox, or of the one with the address, for reading alone. */
export async function inEachInbox(
  w: Workspace,
  wanted: string | undefined,
  read: (inbox: ImapFlow, address: string) => Promise<string[]>,
): Promise<string[]> {
  const accounts = listMailboxes(w).filter(({ address }) => (wanted ?? address) === address);
  if (accounts.length === 0) {
    throw new Error('No such mailbox is connected. The user can connect one under “Apps”.');
  }
  const found: string[] = [];
  for (const { address, servers } of accounts) {
    const password = openMailPassword(w, address);
    if (!servers || password === undefined) continue;
    const imap = await locateServer(w, servers.imap);
    const inbox = await openImap({ ...servers, imap, address, password });
    try {
      await inbox.mailboxOpen('INBOX', { readOnly: true });
      found.push(...(await read(inbox, address)));
    } finally {
      inbox.close();
    }
  }
  return found;
}

const nameOf = ([sender]: MessageAddressObject[] = []): string =>
  [sender?.name, sender?.address && `<${sender.address}>`].filter(Boolean).join(' ');

/** Some letters bear a date that is none. */
function dayOf(w: Workspace, date: string | Date = ''): string {
  const at = new Date(date).getTime();
  return Number.isNaN(at) ? '?' : momentOf(w, at).join(' ');
}

/** The latest letters, or those that hold the words; each with the name by which it is opened. */
export async function listLetters(w: Workspace, words: string): Promise<string> {
  const query = words ? { text: words } : { all: true };
  const lines = await inEachInbox(w, undefined, async (inbox, address) => {
    const uids = (await inbox.search(query, { uid: true })) || [];
    if (uids.length === 0) return [];
    const letters = await inbox.fetchAll(
      uids.slice(-MAX_LISTED),
      { envelope: true, flags: true },
      { uid: true },
    );
    return letters.reverse().map(({ uid, envelope, flags }) => {
      const day = dayOf(w, envelope?.date);
      const isNew = flags && !flags.has('\\Seen') ? ' (unread)' : '';
      return `- ${address}/${uid}: ${day}, ${nameOf(envelope?.from)}: ${envelope?.subject}${isNew}`;
    });
  });
  return lines.join('\n') || 'No letter was found.';
}

/** The part that people read; the plain one when there are two. */
function findText(part: MessageStructureObject): MessageStructureObject | undefined {
  const parts = [part, ...(part.childNodes ?? []).map(findText)];
  const texts = parts.filter((one) => one?.type.startsWith('text/') && !one.childNodes);
  return texts.find((one) => one?.type === 'text/plain') ?? texts[0];
}

/** Who wrote a letter, about what, and its text. */
export async function readLetter(
  { settings, accountId }: Workspace,
  inbox: ImapFlow,
  uid: string,
): Promise<string | undefined> {
  const asked = { envelope: true, bodyStructure: true };
  const letter = await inbox.fetchOne(uid, asked, { uid: true });
  if (!letter) return undefined;
  const { envelope, bodyStructure } = letter;
  const part = bodyStructure && findText(bodyStructure);
  const head = `From: ${nameOf(envelope?.from)}\nSubject: ${envelope?.subject}\n\n`;
  if (!part) return `${head}[This letter holds no text.]`;
  const limits = { uid: true, maxBytes: MAX_TEXT };
  const { content } = await inbox.download(uid, part.part ?? '1', limits);
  const pieces: Buffer[] = [];
  for await (const piece of content ?? []) pieces.push(piece as Buffer);
  const body = Buffer.concat(pieces);
  if (part.type !== 'text/html') return head + body.toString('utf8');
  const reading = { as: 'letter', accountId, content: body } as const;
  return head + (await readApart(settings.readerPath, reading).catch(() => UNREADABLE));
}

/** A letter by the name that the list gives it. */
export async function openLetter(w: Workspace, name: string): Promise<string> {
  const [, address, uid = ''] = /^(.+)\/(\d+)$/.exec(name) ?? [];
  const [text] = await inEachInbox(w, address ?? name, async (inbox) => {
    const letter = await readLetter(w, inbox, uid);
    return letter === undefined ? [] : [letter];
  });
  if (text === undefined) throw new Error('There is no such letter any more.');
  return text;
}
