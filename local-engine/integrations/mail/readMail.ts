import type {
  ImapFlow,
  MessageAddressObject,
  MessageEnvelopeObject,
  MessageStructureObject,
} from 'imapflow';
import { collapseText } from '../../../src/engine/migration/text';
import { isUsableTime } from '../../../src/i18n/isUsableTime';
import { readInSubprocess } from '../../base/readInSubprocess';
import { localDateTimeOf } from '../../base/texts/timeZone';
import type { Workspace } from '../../context';
import { listMailAccounts, readMailPassword } from '../../workspaces/vault/mailAccounts';
import { openImap } from './openImap';
import { resolveMailServer } from './resolveMailServer';
import { isAuthError } from './signInToMail';

const MAX_LISTED = 20;
const MAX_TEXT = 200_000;
const UNREADABLE = '[This email cannot be read because of its format. Tell the user so.]';

/** Mailboxes without servers exist only in tests, where they are simulated. */
export const listMailboxes = (w: Workspace) =>
  listMailAccounts(w).filter(({ servers }) => servers !== null);

const noMailbox = () =>
  new Error('No such mailbox is connected. The user can connect one under “Apps”.');

/** Opens the inbox of a mailbox in read-only mode, and closes it after `read`. */
export async function withInbox<Result>(
  w: Workspace,
  wanted: string,
  read: (inbox: ImapFlow) => Promise<Result>,
): Promise<Result> {
  const { servers } = listMailboxes(w).find(({ address }) => address === wanted) ?? {};
  const password = readMailPassword(w, wanted);
  if (!servers || password === undefined) throw noMailbox();
  const imap = await resolveMailServer(w, servers.imap);
  const inbox = await openImap({ ...servers, imap, address: wanted, password });
  try {
    await inbox.mailboxOpen('INBOX', { readOnly: true });
    return await read(inbox);
  } finally {
    inbox.close();
  }
}

const describeFailure = (address: string, error: unknown): string =>
  isAuthError(error)
    ? `The mailbox ${address} cannot be read, because its server no longer accepts the password. The user can connect it again under “Apps”.`
    : `The mailbox ${address} cannot be read right now: ${(error as Error).message}`;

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
  const listInbox = async (inbox: ImapFlow, address: string): Promise<string[]> => {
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
      return `- ${address}/${uid}: ${day}, ${formatSender(envelope?.from)}: ${formatSubject(envelope)}${isNew}`;
    });
  };
  const addresses = listMailboxes(w).map(({ address }) => address);
  if (addresses.length === 0) throw noMailbox();
  const failures: string[] = [];
  const lists = await Promise.all(
    addresses.map((address) =>
      withInbox(w, address, (inbox) => listInbox(inbox, address)).catch((error) => {
        failures.push(describeFailure(address, error));
        return [];
      }),
    ),
  );
  if (failures.length === addresses.length) throw new Error(failures.join('\n'));
  return [lists.flat().join('\n') || 'No email was found.', ...failures].join('\n\n');
}

/** Returns the parts of a message that contain no others. An attached email counts as one part. */
const listParts = (part: MessageStructureObject): MessageStructureObject[] =>
  part.childNodes && part.type !== 'message/rfc822' ? part.childNodes.flatMap(listParts) : [part];

const getFileName = (part: MessageStructureObject): string | undefined =>
  part.dispositionParameters?.filename || part.parameters?.name;

/** Separates the text of a message, in all its versions, from the attachments. */
function sortParts(structure: MessageStructureObject) {
  const parts = listParts(structure);
  // Some programs attach a text file without calling it an attachment, but always with a name.
  const isText = (part: MessageStructureObject) =>
    part.type.startsWith('text/') &&
    part.disposition !== 'attachment' &&
    (parts.length === 1 || !getFileName(part));
  const texts = parts.filter(isText);
  const isPlain = ({ type }: MessageStructureObject) => type === 'text/plain';
  return {
    texts: [...texts.filter(isPlain), ...texts.filter((part) => !isPlain(part))],
    attachments: parts.filter((part) => !isText(part)),
  };
}

const formatSubject = (envelope: MessageEnvelopeObject | undefined): string =>
  collapseText(envelope?.subject ?? '') || '(no subject)';

const formatAttachment = (part: MessageStructureObject): string =>
  collapseText(getFileName(part) ?? part.envelope?.subject ?? '') || part.type;

async function readTextPart(
  { settings, accountId }: Workspace,
  inbox: ImapFlow,
  uid: string,
  { part = '1', type }: MessageStructureObject,
): Promise<string> {
  const { content } = await inbox.download(uid, part, { uid: true, maxBytes: MAX_TEXT });
  const chunks: Buffer[] = [];
  for await (const chunk of content ?? []) chunks.push(chunk as Buffer);
  const body = Buffer.concat(chunks);
  if (type !== 'text/html') return body.toString('utf8');
  const reading = { as: 'email', accountId, content: body } as const;
  return readInSubprocess(settings.readerPath, reading).catch(() => UNREADABLE);
}

export async function readMailMessage(
  w: Workspace,
  inbox: ImapFlow,
  uid: string,
): Promise<string | undefined> {
  const fields = { envelope: true, bodyStructure: true };
  const message = await inbox.fetchOne(uid, fields, { uid: true });
  if (!message) return undefined;
  const { envelope, bodyStructure } = message;
  const { texts, attachments } = bodyStructure
    ? sortParts(bodyStructure)
    : { texts: [], attachments: [] };
  const head = [
    `From: ${formatSender(envelope?.from)}`,
    `Subject: ${formatSubject(envelope)}`,
    ...(attachments.length > 0
      ? [`Attached: ${attachments.map(formatAttachment).join(', ')}`]
      : []),
  ].join('\n');
  for (const part of texts) {
    const text = await readTextPart(w, inbox, uid, part);
    // Some programs send an empty plain text beside the HTML.
    if (text.trim()) return `${head}\n\n${text}`;
  }
  return `${head}\n\n[This email has no text.]`;
}

export async function openMailMessage(w: Workspace, name: string): Promise<string> {
  const [, address, uid = ''] = /^(.+)\/(\d+)$/.exec(name) ?? [];
  const text = await withInbox(w, address ?? name, (inbox) => readMailMessage(w, inbox, uid));
  if (text === undefined) throw new Error('This email no longer exists.');
  return text;
}
