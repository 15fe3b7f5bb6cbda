/*
 * Builds the inbox from the rows of an engine answer. Each row yields an item with optional links
 * to its place of origin, a room and a reminder, and each link is left out if the ids it needs are
 * missing. The row is also passed through the normalizer for chat messages, so that a card in the
 * inbox has the same form as one in a chat. A row without an id is dropped.
 */
import { translate } from '../../i18n/translate';
import {
  asCleanBody,
  asCleanText,
  asNumber,
  asRecord,
  asSentText,
  asTrue,
  collect,
  nonEmptyText,
  oneOf,
  type RawRecord,
} from './coerce';
import { normalizeMessage } from './message';
import { optionalId, optionalLabel } from './workspaceFields';
import type { InboxItem } from './workspaceTypes';

function readOrigin(row: RawRecord): InboxItem['origin'] {
  const origin = asRecord(row.origin);
  // The fallback works for each field separately, so botId may come from origin and threadId from
  // the row itself.
  const read = (name: string) => optionalId(origin[name]) ?? optionalId(row[name]);
  const botId = read('botId');
  const threadId = read('threadId');
  // A place in a chat needs both ids. The message id is optional and merely makes the place more
  // precise.
  if (botId === undefined || threadId === undefined) return undefined;
  return { botId, threadId, messageId: read('messageId') };
}

function readRoom(row: RawRecord): InboxItem['room'] {
  const { id, title, messageId, tab } = asRecord(row.room);
  const roomId = optionalId(id);
  // The room id is the one required field. The others become texts, so they need no check for
  // undefined.
  if (roomId === undefined) return undefined;
  return {
    id: roomId,
    title: asCleanText(title),
    messageId: asSentText(messageId),
    tab: asSentText(tab),
  };
}

function readReminder(row: RawRecord): InboxItem['reminder'] {
  const reminder = asRecord(row.reminder);
  const threadId = optionalId(reminder.threadId);
  if (threadId === undefined) return undefined;
  const messageId = asSentText(reminder.messageId);
  return { threadId, messageId, text: asCleanBody(reminder.text) };
}

function normalizeInboxItem(value: unknown): InboxItem | null {
  const row = asRecord(value);
  const id = nonEmptyText(row.id);
  if (id === null) return null;
  const card = asRecord(row.card);
  const origin = readOrigin(row);
  // Read once, so that the item and its message show the same time. In the message below, the
  // fields after the spread override those of the row. Its id is that of the original message if
  // the origin names one, while the item keeps the row's own id.
  const at = row.at ?? row.createdAt;
  // An inbox item may contain a card that the user can answer there. The card is read like one in
  // a chat message.
  const message = normalizeMessage({
    ...row,
    id: origin?.messageId ?? id,
    role: 'bot',
    kind: nonEmptyText(row.kind) ?? (row.card ? 'card' : 'text'),
    at,
  });
  // The title prefers the sender's name, then the title of the row, then that of the card. The
  // subtitle of the card stands in when the row's text is empty after cleaning. A null message
  // becomes undefined.
  return {
    id,
    kind: asCleanText(row.kind, 'message'),
    title:
      optionalLabel(asRecord(row.from).name) ??
      optionalLabel(row.title) ??
      optionalLabel(card.title) ??
      translate('Ждёт вашего ответа'),
    text: asCleanBody(row.text) || asCleanBody(card.subtitle),
    at: asNumber(at),
    read: !asTrue(row.unread),
    done: row.tab === 'done',
    origin,
    room: readRoom(row),
    reminder: readReminder(row),
    waitsFor: oneOf(row.waitsFor, ['access', 'approval']) ?? undefined,
    message: message ?? undefined,
  };
}

export const normalizeInbox = (response: unknown): InboxItem[] =>
  collect(asRecord(response).rows, normalizeInboxItem);
