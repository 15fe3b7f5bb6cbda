/*
 * Turns raw message records from the engine into messages and groups them into pages. A record
 * without a usable ID and role is dropped; otherwise the text is settled first and the optional
 * parts are added to the message one after another. A part whose reader returns nothing is left
 * out instead of being set to undefined. The order inside `normalizeMessage` matters: the artifact
 * decides about the text, and the copied flags decide whether the turn has failed.
 */
import { defaultGreetingText, isAuthErrorLine, replaceAttachmentTags } from '../../i18n/botText';
import { cutText } from '../shortenText';
import { normalizeCard, normalizeSecretRequest, normalizeSignInRequest } from './card';
import {
  asCleanBody,
  asCleanText,
  asNumber,
  asRecord,
  asSentText,
  asTrue,
  collect,
  isNonBlankText,
  isNumber,
  nonEmptyText,
  oneOf,
  type RawRecord,
} from './coerce';
import { copyFlags, copyIds, copyNumbers } from './copyFields';
import { normalizeTurnDigest } from './digest';
import { isDigestText } from './errorWords';
import { normalizeHandoff } from './handoff';
import { readActivity, readComm, readRoomRequest, readThreadRef, readTool } from './messageParts';
import type {
  Attachment,
  HtmlArtifact,
  Message,
  MessagePage,
  Reaction,
  StoppedAnswer,
} from './types';
import { normalizeHtmlArtifact, normalizeWidgetEnvelope } from './widget';

/**
 * The heart includes its variation selector. A heart sent without it does not match and the
 * reaction is dropped.
 */
export const ALLOWED_REACTIONS: readonly string[] = [
  '\u{1F44D}',
  '\u{1F44E}',
  '\u2764\uFE0F',
  '\u{1F602}',
  '\u{1F389}',
  '\u{1F440}',
];

/**
 * The path is the only required field; without it there is no attachment.
 */
export function readAttachment(item: unknown): Attachment | null {
  const raw = asRecord(item);
  const path = nonEmptyText(raw.path);
  if (path === null) return null;
  const isImage = raw.kind === 'image' || asSentText(raw.mime).trimStart().startsWith('image/');
  // Without a name, the last part of the path is used: `/a/b.png` gives `b.png`. In a path without
  // a slash, `lastIndexOf` returns -1, so the slice starts at 0 and keeps all of it.
  const attachment: Attachment = {
    kind: isImage ? 'image' : 'file',
    name:
      nonEmptyText(raw.name) ?? nonEmptyText(raw.filename) ?? path.slice(path.lastIndexOf('/') + 1),
    path,
  };
  copyIds(attachment, raw, ['mime']);
  return attachment;
}

export const normalizeAttachments = (value: unknown): Attachment[] =>
  collect(value, readAttachment, 30);

function readReaction(item: unknown): Reaction | null {
  const raw = asRecord(item);
  const emoji = oneOf(raw.emoji, ALLOWED_REACTIONS);
  if (emoji === undefined) return null;
  const reaction: Reaction = { emoji, by: asSentText(raw.by, 'person') };
  copyIds(reaction, raw, ['name']);
  copyNumbers(reaction, raw, ['at']);
  return reaction;
}

export const normalizeReactions = (value: unknown): Reaction[] => collect(value, readReaction, 24);

function readHtml(raw: RawRecord): HtmlArtifact | undefined {
  // The first of these fields that is not null or undefined is used, even if it proves unusable.
  // Only then is the older `app` field tried.
  const artifact = normalizeHtmlArtifact(raw.html ?? raw.showHtml ?? raw.show_html);
  if (artifact) return artifact;
  return isNonBlankText(asRecord(raw.app).html) ? normalizeHtmlArtifact(raw.app) : undefined;
}

function shownText(raw: RawRecord, kind: string, hasArtifact: boolean): string {
  const text = replaceAttachmentTags(raw.text);
  // A message with an item ID is a digest only by its kind, whatever its text looks like.
  const isDigest = kind === 'digest' || (!raw.itemId && isDigestText(text));
  if (isDigest && isAuthErrorLine(text)) {
    return 'error: authentication required · not logged in';
  }
  // A text that begins with "[App]" is only the caption of an app. The app itself is shown
  // instead.
  return hasArtifact && /^\s*\[App\] /.test(text) ? '' : text;
}

/** Reads the parts of a message that are stored in a field of the same name. */
const partReaders = Object.entries({
  widget: normalizeWidgetEnvelope,
  secret: normalizeSecretRequest,
  signIn: normalizeSignInRequest,
  digest: normalizeTurnDigest,
  handoff: normalizeHandoff,
  threadRef: readThreadRef,
  comm: readComm,
  roomRequest: readRoomRequest,
  tool: readTool,
} satisfies { [Name in keyof Message]?: (value: unknown) => Message[Name] });

/**
 * Runs each reader on the field of the same name. A new part needs only an entry in `partReaders`,
 * whose type ties the result to the field of the message.
 */
function addParts(message: Message, raw: RawRecord): void {
  for (const [name, read] of partReaders) {
    if (!raw[name]) continue;
    const part = read(raw[name]);
    if (part) Object.assign(message, { [name]: part });
  }
}

export function normalizeMessage(value: unknown, isDefaultBot = false): Message | null {
  const raw = asRecord(value);
  const id = nonEmptyText(raw.id);
  const role = raw.role;
  if (id === null || (role !== 'user' && role !== 'bot')) return null;

  const kind = nonEmptyText(raw.kind) ?? 'text';
  const isGreeting = isDefaultBot && raw.helperIntro === true;
  const html = readHtml(raw);
  // `readHtml` has to run before this, because a caption is removed only if there is an artifact
  // to show in its place.
  const text = isGreeting ? defaultGreetingText : shownText(raw, kind, html !== undefined);
  const message: Message = { id, role, kind, text, at: isNumber(raw.at) ? raw.at : Date.now() };
  // Set only if the shown text differs from the sent one, which includes a replaced greeting.
  if (typeof raw.text === 'string' && raw.text !== text) message.rawText = raw.text;
  if (html) message.html = html;

  copyIds(message, raw, ['sendId', 'itemId', 'turnId', 'replyToId', 'loanCode', 'runThreadId']);
  const parentId = nonEmptyText(raw.parentId);
  // `nonEmptyText` returns null for a missing ID too, so the raw value is checked again: a null
  // that was sent marks the root of a branch and has to be kept.
  if (parentId !== null || raw.parentId === null) message.parentId = parentId;
  copyFlags(message, raw, ['helperIntro', 'turnTerminal', 'stoppedByCap']);
  copyNumbers(message, raw, ['turnCompletedAt']);
  // Reads the flag from the message, so `copyFlags` has to run first.
  const endsTurn = role === 'bot' && kind === 'text' && message.turnTerminal;
  // A missing result is not a failure; only an explicit false is.
  if (endsTurn && raw.turnSucceeded === false) message.hasFailed = true;

  const fromName = asCleanText(asRecord(raw.from).name);
  if (fromName) message.fromName = fromName;
  const card = isGreeting ? undefined : normalizeCard(raw.card);
  if (card) message.card = card;
  // The older `files` field is read only if `attachments` is null or missing. An empty list in
  // `attachments` still takes precedence.
  const attachments = normalizeAttachments(raw.attachments ?? raw.files);
  if (attachments.length > 0) message.attachments = attachments;
  const reactions = normalizeReactions(raw.reactions);
  if (reactions.length > 0) message.reactions = reactions;
  if (kind === 'activity') message.activity = readActivity(raw);
  // The engine may send a flag or a record here. Any record counts, even an empty one.
  if (raw.automation === true || (typeof raw.automation === 'object' && raw.automation !== null)) {
    message.automation = true;
  }
  const reasoning = asCleanBody(raw.reasoning);
  if (reasoning) message.reasoning = cutText(reasoning, 40_000);
  addParts(message, raw);
  return message;
}

function normalizeStoppedAnswer(value: unknown): StoppedAnswer | null {
  const { turnId, text, at, afterId } = asRecord(value);
  // The time is not required: a stopped answer without one is kept, but one without its turn, text
  // or preceding message is dropped.
  const isWhole = [turnId, text, afterId].every((part) => nonEmptyText(part));
  return isWhole ? ({ turnId, text, at: asNumber(at), afterId } as StoppedAnswer) : null;
}

/**
 * Sorts by time, oldest first. The sort is stable, so messages with equal times stay in the order
 * in which they were sent.
 */
export function normalizeMessagePage(value: unknown, isDefaultBot = false): MessagePage {
  const raw = asRecord(value);
  return {
    messages: collect(raw.messages, (item) => normalizeMessage(item, isDefaultBot)).sort(
      (first, second) => first.at - second.at,
    ),
    stopped: collect(raw.stopped, normalizeStoppedAnswer),
    hasMore: asTrue(raw.hasMore),
    activeLeafId: nonEmptyText(raw.activeLeafId),
  };
}
