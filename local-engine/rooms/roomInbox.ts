/*
 * Works out a person's inbox rows from their rooms on each call, using the member entries, the
 * open requests and the room records, instead of storing finished rows. New mentions are saved in
 * the member entries, where the next listing finds them. To mark a row, the same listing is
 * searched for its id, so a person can mark only what they can see, and the id then decides which
 * source is changed. Saved mentions and marks are followed by an inbox event for the person
 * concerned.
 */
import { formatCard, formatMarkdown } from '../base/texts/translatableText';
import { type Workspace, workspaceOf } from '../context';
import type { MessageRecord } from '../wire';
import { type BudgetRequest, getRoomWorkspace, type Room, requireRoom } from '../workspaces/rooms';
import { withFileNames } from '../workspaces/threads/attachments';
import { markInbox } from '../workspaces/threads/inbox';
import { publishInbox } from '../workspaces/threads/inboxRows';
import { addedNoticeIdOf, clearAddedNotice, describeAddedNotice } from './addedNotices';
import { listBudgetRequests, saveBudgetRequest } from './budgetRequests';
import { getPersonName, IS_ADMIN, isAdmin, listRooms, type RoomContext } from './roomMembers';
import { replyIdOf } from './roomMessageSerializer';

/**
 * Mentions and added notices have no read state, so `read` removes them just as `done` does.
 * Approval and budget requests stay in the list after `read`.
 */
type Mark = 'read' | 'unread' | 'done';

/**
 * `isUnread` is 0 or 1, as SQLite returns comparisons, and `record` is the message as JSON.
 */
interface InboxMessage {
  id: string;
  isUnread: number;
  record: string;
}

/**
 * The requests belong to the account of the room, but the unread state belongs to the reader,
 * hence the two different account ids. The reader's condition is part of the LEFT JOIN because in
 * the WHERE clause it would drop requests that the reader has already read.
 */
const listApprovalRequests = ({ workspace, room }: RoomContext): InboxMessage[] =>
  workspace.db.all<InboxMessage>(
    `SELECT inbox.id, unread.inboxId IS NOT NULL AS isUnread, record
      FROM requests JOIN inbox USING (messageId) JOIN messages ON messages.id = messageId
      LEFT JOIN unread ON unread.inboxId = inbox.id AND unread.accountId = ?
      WHERE requests.accountId = ? AND requests.threadId = ? AND state = 'open'
        AND requests.kind = 'permission' AND NOT isDone`,
    workspace.person,
    room.id,
    room.threadId,
  );

/**
 * The row takes the id of the message, which `markRoomInboxRow` later compares with `mentionId`.
 * Without a mention that column is NULL, so the join gives no row.
 */
const findMention = ({ workspace, room }: RoomContext): InboxMessage[] =>
  workspace.db.all<InboxMessage>(
    `SELECT messages.id, 1 AS isUnread, record FROM members JOIN messages ON messages.id = mentionId
      WHERE home = ? AND person = ?`,
    room.id,
    workspace.person,
  );

function describeRow({ workspace, room }: RoomContext, { id, isUnread, record }: InboxMessage) {
  const message: MessageRecord = JSON.parse(record);
  const { id: messageId, at, card, authorId, turnId, wording } = message;
  const text = wording ? formatMarkdown(workspace, wording) : message.text;
  // The title is taken from the translated words of the card, then from the card's own title, and
  // without either it is the name of the author.
  const { title } = card?.words ? formatCard(workspace, card.words) : (card ?? {});
  return {
    id,
    kind: 'message',
    title: title ?? getPersonName(workspace, authorId ?? ''),
    text: withFileNames({ ...message, text }),
    at,
    unread: isUnread === 1,
    tab: 'inbox',
    room: {
      id: room.id,
      title: room.settings.title,
      messageId: turnId ? replyIdOf(turnId) : messageId,
    },
  };
}

/**
 * A person has one budget row per room, and its id stays the same when they ask again: person p2
 * in room r1 always gives `budget-r1-p2`.
 */
const budgetRowIdOf = ({ id }: Room, { by }: BudgetRequest): string => `budget-${id}-${by}`;

/**
 * Whether a request is unread depends on the reader: one admin reading it leaves it unread for the
 * others. A request without `readBy` is unread for all admins.
 */
const describeBudgetRequests = ({ workspace, room }: RoomContext) =>
  listBudgetRequests(room).map((request) => {
    const { title } = room.settings;
    const person = getPersonName(workspace, request.by);
    const text =
      "**{person}** asks you to raise the spending limit of the room “{room}”. You'll find it there under “Access & Caps”.";
    return {
      id: budgetRowIdOf(room, request),
      kind: 'message',
      title: person,
      text: formatMarkdown(workspace, { text, values: { person, room: title } }),
      at: request.at,
      unread: !request.readBy?.includes(workspace.person),
      tab: 'inbox',
      room: { id: room.id, title, tab: 'access' },
    };
  });

/** SQL condition for rooms that may have a row in the inbox of the member. */
const MAY_HAVE_ROWS = `(letInBy IS NOT NULL OR mentionId IS NOT NULL OR ${IS_ADMIN} AND (
  rooms.record ->> '$.budgetAsked' IS NOT NULL
  OR EXISTS (SELECT 1 FROM requests WHERE requests.accountId = home AND state = 'open')))`;

/**
 * Lists the inbox rows that a person gets from their rooms: being added to a room, approval
 * requests, requests for a larger budget, and the latest mention while they did not have the room
 * open.
 */
export const listRoomInbox = (w: Workspace) =>
  listRooms(w, MAY_HAVE_ROWS)
    .map((room) => ({ room, workspace: getRoomWorkspace(w, room) }))
    .flatMap((context) => {
      // The role is checked again because `MAY_HAVE_ROWS` also selects rooms for a mention or an
      // added notice, where the person may be an ordinary member who must not see requests.
      const isRoomAdmin = isAdmin(context.workspace, context.room);
      const requests = isRoomAdmin ? listApprovalRequests(context) : [];
      return [
        ...describeAddedNotice(context),
        ...requests.map((one) => ({ ...describeRow(context, one), waitsFor: 'approval' })),
        ...findMention(context).map((one) => describeRow(context, one)),
        ...(isRoomAdmin ? describeBudgetRequests(context) : []),
      ];
    });

/** People who have the room open get no inbox row for a mention. */
export function saveMentions(
  { workspace, room }: RoomContext,
  messageId: string,
  mentioned: string[],
): void {
  const viewers = workspace.events.listListeners(room.id);
  // The author gets no row for mentioning themselves.
  for (const person of mentioned.filter((one) => one !== workspace.person && !viewers.has(one))) {
    const sql = 'UPDATE members SET mentionId = ? WHERE home = ? AND person = ?';
    // No changed entry means that the mentioned person is not a member, so there is nothing to
    // announce. Otherwise the new mention has replaced an earlier one.
    if (workspace.db.run(sql, messageId, room.id, person) > 0)
      publishInbox(workspaceOf(workspace, person));
  }
}

/** The request stays until the limit is set again or an admin marks it as done. */
function markBudgetRequest(w: Workspace, room: Room, request: BudgetRequest, mark: Mark): void {
  // Taking the person out first keeps the list free of duplicates. With `readBy` [a, b], b marking
  // the request as read gives [a, b] again, and as unread gives [a].
  const others = (request.readBy ?? []).filter((one) => one !== w.person);
  const readBy = mark === 'read' ? [...others, w.person] : others;
  saveBudgetRequest(w, room, request.by, mark === 'done' ? undefined : { ...request, readBy });
}

/** Returns false if the row does not come from a room. */
export function markRoomInboxRow(w: Workspace, id: string, mark: Mark): boolean {
  const row = listRoomInbox(w).find((one) => one.id === id);
  if (!row) return false;
  w.db.transaction(() => {
    // Matching on `mentionId` as well keeps a newer mention if it arrived after the row was shown.
    // It also makes the update change nothing when the id belongs to an approval request.
    const sql = 'UPDATE members SET mentionId = NULL WHERE person = ? AND mentionId = ?';
    const room = requireRoom(w, row.room.id);
    const context = { room, workspace: getRoomWorkspace(w, room) };
    const request = listBudgetRequests(room).find((one) => id === budgetRowIdOf(room, one));
    // The order matters: budget rows and added notices are recognized by their ids before the
    // update for mentions runs, and what remains goes to `markInbox`.
    if (request) markBudgetRequest(w, room, request, mark);
    else if (id === addedNoticeIdOf(context)) mark === 'unread' || clearAddedNotice(context);
    else if (mark === 'unread' || w.db.run(sql, w.person, id) === 0) {
      markInbox(getRoomWorkspace(w, row.room), id, mark);
    }
    publishInbox(w);
  });
  return true;
}
