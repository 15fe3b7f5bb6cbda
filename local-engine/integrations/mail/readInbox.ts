import type {
  ImapFlow,
  MessageAddressObject,
  MessageEnvelopeObject,
  MessageStructureObject,
} from 'imapflow';
import { collapseText } from '../../../src/engine/migration/text';
import { shortenText } from '../../../src/engine/shortenText';
import { decodeMailHtml, mailHtmlToText } from './mailHtmlToText';
import { type ImapSignIn, LONG_RESPONSES, openImap } from './openImap';
import { isAuthError } from './signInToMail';

/** What the engine asks `fileReaderProcess.ts` for. */
export interface InboxRequest {
  mailbox: ImapSignIn;
  /** The messages to read. */
  uids?: number[];
  /** Without `uids`: lists the latest messages that contain this text. */
  searchText?: string;
  /** The time limit of the process in milliseconds. */
  within: number;
}

export interface ListedMessage {
  /** Some mails have an invalid date, which is null in JSON. */
  at: number | null;
  sender: string;
  subject: string;
  isNew: boolean;
}

/**
 * Each line of the answer: a message that is being read, then what was found. That is null if the
 * message no longer exists.
 */
export type InboxLine = [uid: number, found?: string | ListedMessage | null];

export interface InboxFailure {
  message: string;
  isRefused: boolean;
}

const MAX_LISTED = 20;
const MAX_TEXT = 200_000;
/** Longer than any real subject or name. */
const MAX_HEAD_LINE = 5000;

const formatSender = ([sender]: MessageAddressObject[] = []): string =>
  shortenText(
    [sender?.name, sender?.address && `<${sender.address}>`].filter(Boolean).join(' '),
    MAX_HEAD_LINE,
  );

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
  shortenText(collapseText(envelope?.subject ?? ''), MAX_HEAD_LINE) || '(no subject)';

const formatAttachment = (part: MessageStructureObject): string =>
  collapseText(getFileName(part) ?? part.envelope?.subject ?? '') || part.type;

async function readTextPart(
  inbox: ImapFlow,
  uid: number,
  { part = '1', type }: MessageStructureObject,
): Promise<string> {
  const { content } = await inbox.download(`${uid}`, part, { uid: true, maxBytes: MAX_TEXT });
  const chunks: Buffer[] = [];
  for await (const chunk of content ?? []) chunks.push(chunk as Buffer);
  const body = Buffer.concat(chunks);
  return type === 'text/html' ? mailHtmlToText(decodeMailHtml(body)) : body.toString('utf8');
}

async function readMessage(inbox: ImapFlow, uid: number): Promise<string | null> {
  const fields = { envelope: true, bodyStructure: true };
  const message = await inbox.fetchOne(`${uid}`, fields, { uid: true });
  if (!message) return null;
  const { envelope, bodyStructure } = message;
  const { texts, attachments } = bodyStructure
    ? sortParts(bodyStructure)
    : { texts: [], attachments: [] };
  const names = attachments.map(formatAttachment).join(', ');
  const head = [
    `From: ${formatSender(envelope?.from)}`,
    `Subject: ${formatSubject(envelope)}`,
    ...(names ? [`Attached: ${shortenText(names, MAX_HEAD_LINE)}`] : []),
  ].join('\n');
  for (const part of texts) {
    const text = await readTextPart(inbox, uid, part);
    // Some programs send an empty plain text beside the HTML.
    if (text.trim()) return `${head}\n\n${text}`;
  }
  return `${head}\n\n[This email has no text.]`;
}

type Report = (...line: InboxLine) => void;

async function listMessages(inbox: ImapFlow, searchText: string, report: Report): Promise<void> {
  const query = searchText ? { text: searchText } : { all: true };
  const uids = ((await inbox.search(query, { uid: true })) || []).slice(-MAX_LISTED);
  if (uids.length === 0) return;
  for (const uid of uids) report(uid);
  const fields = { envelope: true, flags: true };
  for await (const { uid, envelope, flags } of inbox.fetch(uids, fields, { uid: true })) {
    report(uid, {
      at: new Date(envelope?.date ?? '').getTime(),
      sender: formatSender(envelope?.from),
      subject: formatSubject(envelope),
      isNew: flags !== undefined && !flags.has('\\Seen'),
    });
  }
}

async function readMessages(inbox: ImapFlow, uids: number[], endAt: number, report: Report) {
  for (const [index, uid] of uids.entries()) {
    // Every message has enough time, because the engine takes one that does not end for unreadable.
    if (index > 0 && Date.now() > endAt) return;
    report(uid);
    report(uid, await readMessage(inbox, uid));
  }
}

/**
 * Reads an inbox in read-only mode, and writes an `InboxLine` for each message. Returns the
 * `InboxFailure` as JSON if the server cannot be read.
 */
export async function readInbox(
  { mailbox, uids, searchText = '', within }: InboxRequest,
  write: (line: string) => void,
): Promise<string> {
  const endAt = Date.now() + within / 2;
  const report: Report = (...line) => write(`${JSON.stringify(line)}\n`);
  try {
    // Ends before the process does: a slow server is asked again later, but a message that keeps
    // this process busy until its end counts as unreadable.
    const inbox = await openImap(mailbox, {
      maxDuration: within * 0.9,
      responseLimits: LONG_RESPONSES,
    });
    try {
      await inbox.mailboxOpen('INBOX', { readOnly: true });
      if (uids) await readMessages(inbox, uids, endAt, report);
      else await listMessages(inbox, searchText, report);
    } finally {
      inbox.close();
    }
    return '';
  } catch (error) {
    // This message breaks a limit of the IMAP library. So end the process like one that breaks a
    // limit of its own.
    if ((error as { code?: string }).code === 'TooManyTokens') throw error;
    const failure: InboxFailure = {
      message: (error as Error).message,
      isRefused: isAuthError(error),
    };
    return `${JSON.stringify(failure)}\n`;
  }
}
