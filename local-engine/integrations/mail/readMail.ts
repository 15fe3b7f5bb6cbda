import type { ImapFlow, MessageAddressObject, MessageStructureObject } from 'imapflow';
import { isUsableTime } from '../../../src/i18n/isUsableTime';
import { readInSubprocess } from '../../base/readInSubprocess';
import { localDateTimeOf } from '../../base/texts/timeZone';
import type { Workspace } from '../../context';
import { listMailAccounts, readMailPassword } from '../../workspaces/vault/mailAccounts';
import { openImap } from './openImap';
import { resolveMailServer } from './resolveMailServer';

const MAX_LISTED = 20;
const MAX_TEXT = 200_000;
const UNREADABLE = '[This email cannot be read because of its format. Tell the user so.]';

/** Mailboxes without servers exist only in tests, where they are simulated. */
export const listMailboxes = (w: Workspace) =>
  listMailAccounts(w).filter(({ servers }) => servers !== null);

/**
 * Opens the inboxes of all mailboxes, or only that of one address, in read-only mode, and joins
 * the results of `read`.
 */
export async function withInboxes(
  w: Workspace,
  onlyAddress: string | undefined,
  read: (inbox: ImapFlow, address: string) => Promise<string[]>,
): Promise<string[]> {
  const accounts = listMailboxes(w).filter(({ address }) => (onlyAddress ?? address) === address);
  if (accounts.length === 0) {
    throw new Error('No such mailbox is connected. The user can connect one under “Apps”.');
  }
  const found: string[] = [];
  for (const { address, servers } of accounts) {
    const password = readMailPassword(w, address);
    if (!servers || password === undefined) continue;
    const imap = await resolveMailServer(w, servers.imap);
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

const formatSender = ([sender]: MessageAddressObject[] = []): string =>
  [sender?.name, sender?.address && `<${sender.address}>`].filter(Boolean).join(' ');

/** Some mails have an invalid date. */
function formatDate(w: Workspace, date: string | Date = ''): string {
  const at = new Date(date).getTime();
  return isUsableTime(at) ? localDateTimeOf(w, at).join(' ') : '?';
}

/**
 * Lists the latest messages, or those that contain the search text. Each line has the name by
 * which `openMailMessage` finds the message.
 */
export async function listMailMessages(w: Workspace, searchText: string): Promise<string> {
  const query = searchText ? { text: searchText } : { all: true };
  const lines = await withInboxes(w, undefined, async (inbox, address) => {
    const uids = (await inbox.search(query, { uid: true })) || [];
    if (uids.length === 0) return [];
    const messages = await inbox.fetchAll(
      uids.slice(-MAX_LISTED),
      { envelope: true, flags: true },
      { uid: true },
    );
    return messages.reverse().map(({ uid, envelope, flags }) => {
      const day = formatDate(w, envelope?.date);
      const isNew = flags && !flags.has('\\Seen') ? ' (unread)' : '';
      return `- ${address}/${uid}: ${day}, ${formatSender(envelope?.from)}: ${envelope?.subject}${isNew}`;
    });
  });
  return lines.join('\n') || 'No email was found.';
}

/** Finds the text part of a message and prefers plain text to HTML. */
function findText(part: MessageStructureObject): MessageStructureObject | undefined {
  const parts = [part, ...(part.childNodes ?? []).map(findText)];
  const texts = parts.filter((one) => one?.type.startsWith('text/') && !one.childNodes);
  return texts.find((one) => one?.type === 'text/plain') ?? texts[0];
}

export async function readMailMessage(
  { settings, accountId }: Workspace,
  inbox: ImapFlow,
  uid: string,
): Promise<string | undefined> {
  const fields = { envelope: true, bodyStructure: true };
  const message = await inbox.fetchOne(uid, fields, { uid: true });
  if (!message) return undefined;
  const { envelope, bodyStructure } = message;
  const part = bodyStructure && findText(bodyStructure);
  const head = `From: ${formatSender(envelope?.from)}\nSubject: ${envelope?.subject}\n\n`;
  if (!part) return `${head}[This email has no text.]`;
  const limits = { uid: true, maxBytes: MAX_TEXT };
  const { content } = await inbox.download(uid, part.part ?? '1', limits);
  const chunks: Buffer[] = [];
  for await (const chunk of content ?? []) chunks.push(chunk as Buffer);
  const body = Buffer.concat(chunks);
  if (part.type !== 'text/html') return head + body.toString('utf8');
  const reading = { as: 'email', accountId, content: body } as const;
  return head + (await readInSubprocess(settings.readerPath, reading).catch(() => UNREADABLE));
}

export async function openMailMessage(w: Workspace, name: string): Promise<string> {
  const [, address, uid = ''] = /^(.+)\/(\d+)$/.exec(name) ?? [];
  const [text] = await withInboxes(w, address ?? name, async (inbox) => {
    const message = await readMailMessage(w, inbox, uid);
    return message === undefined ? [] : [message];
  });
  if (text === undefined) throw new Error('This email no longer exists.');
  return text;
}
