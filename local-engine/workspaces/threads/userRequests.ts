import { ApiError } from '../../base/http/apiError';
import type { Workspace } from '../../context';
import type { CardRecord, MessageRecord } from '../../wire';
import { addInboxRow, notifyRoomAdmins, publishInbox } from './inboxRows';

export type RequestKind =
  | 'permission'
  | 'question'
  | 'widget'
  | 'secret'
  | 'signIn'
  | 'mutation'
  /**
   * The owner of the requested resource decides, on a card of their own, and not the person in the
   * conversation.
   */
  | 'owner'
  /**
   * A guest asks for access to a bot, or for a higher limit. The owner answers on the page "Codes
   * & access", not in the chat.
   */
  | 'access';

/**
 * Something in a message that waits for the user. The message holds the content and the result;
 * this row only says where it is and whether it is still open.
 */
export interface UserRequest {
  /**
   * The id of the request on the card, or of the change to a connected service. Other requests
   * have the id of their message.
   */
  id: string;
  botId: string;
  threadId: string;
  messageId: string;
  kind: RequestKind;
  state: 'open' | 'closed';
}

const columns = 'id, botId, threadId, messageId, kind, state';

function getRequestKind(message: MessageRecord): RequestKind | null {
  const { card, widget, secret, signIn, mutation, ownerAsked } = message;
  if (ownerAsked) return 'owner';
  if (card && !card.answered) return card.requestType ?? (card.tool ? 'permission' : 'question');
  if (widget && !widget.settled) return 'widget';
  if (secret) return 'secret';
  if (mutation) return 'mutation';
  return signIn ? 'signIn' : null;
}

/** Adds a request, also to the inbox, if a new message of a bot asks for something. */
export function addMessageRequest(
  w: Workspace,
  botId: string,
  threadId: string,
  message: MessageRecord,
) {
  const kind = getRequestKind(message);
  if (!kind || message.role !== 'bot') return;
  const { card, mutation, ownerAsked } = message;
  const id = card?.requestId ?? mutation?.intentId ?? ownerAsked?.wishId ?? message.id;
  const state = card?.autoApplied ? 'closed' : 'open';
  addRequest(w, { id, botId, threadId, messageId: message.id, kind, state });
}

/** Whether somebody in the conversation has to answer the request. */
export const isWaitingForUser = ({ kind, state }: Pick<UserRequest, 'kind' | 'state'>): boolean =>
  state === 'open' && kind !== 'owner';

export function addRequest(w: Workspace, request: UserRequest): void {
  const { id, botId, threadId, messageId, kind, state } = request;
  w.db.run(
    `INSERT INTO requests (id, accountId, botId, threadId, messageId, kind, state)
      VALUES (?, ?, ?, ?, ?, ?, ?)`,
    id,
    w.accountId,
    botId,
    threadId,
    messageId,
    kind,
    state,
  );
  if (!isWaitingForUser(request)) return;
  addInboxRow(w, botId, threadId, messageId);
  notifyRoomAdmins(w);
}

export const findRequest = (w: Workspace, threadId: string, id: string): UserRequest | undefined =>
  w.db.first<UserRequest>(
    `SELECT ${columns} FROM requests WHERE (id = ? OR messageId = ?) AND threadId = ? AND accountId = ?
      ORDER BY rowid DESC`,
    id,
    id,
    threadId,
    w.accountId,
  );

/** Finds an open request by its own id, in all threads. */
export const findOpenRequest = (w: Workspace, id: string): UserRequest | undefined =>
  w.db.first<UserRequest>(
    `SELECT ${columns} FROM requests WHERE id = ? AND accountId = ? AND state = 'open'`,
    id,
    w.accountId,
  );

export const listOpenRequests = (w: Workspace, threadId: string): UserRequest[] =>
  w.db.all<UserRequest>(
    `SELECT ${columns} FROM requests WHERE accountId = ? AND threadId = ? AND state = 'open'`,
    w.accountId,
    threadId,
  );

/** Returns the requests of guests that wait for the owner's answer, in all threads. */
export const listOpenAccessRequests = (w: Workspace): UserRequest[] =>
  w.db.all<UserRequest>(
    `SELECT ${columns} FROM requests WHERE accountId = ? AND state = 'open' AND kind = 'access'`,
    w.accountId,
  );

export const alreadyDecided = () =>
  new ApiError(409, 'already_decided', 'This has already been decided.');

export function requireOpenRequest(w: Workspace, threadId: string, id: string): UserRequest {
  const request = findRequest(w, threadId, id);
  if (!request) throw new ApiError(404, 'request_not_found', 'This request does not exist.');
  if (isWaitingForUser(request)) return request;
  if (request.state === 'open') {
    throw new ApiError(403, 'not_yours', 'Only the owner of what the bot needs can decide this.');
  }
  throw alreadyDecided();
}

/** Whether a card of this bot has ever asked for the action. */
export const hasAskedForAction = (w: Workspace, botId: string, allowKey: string): boolean =>
  w.db.first(
    `SELECT 1 FROM requests JOIN messages ON messages.id = messageId
      WHERE requests.botId = ? AND requests.accountId = ? AND record ->> '$.card.allowKey' = ?`,
    botId,
    w.accountId,
    allowKey,
  ) !== undefined;

/** What a bot says about its question to an owner once the question was withdrawn. */
export const describeEndedOwnerRequest = ({ words, title }: CardRecord) => ({
  text: 'I have asked the owner of this bot: **{title}**',
  values: { title: words?.head ?? title },
});

/** Gives a request another id, so that answers to the earlier one no longer reach it. */
export function changeRequestId(w: Workspace, messageId: string, id: string): void {
  w.db.run('UPDATE requests SET id = ? WHERE messageId = ?', id, messageId);
  // It shows the question, and phones open a change to a service from there by its id.
  publishInbox(w);
  notifyRoomAdmins(w);
}

export function closeRequest(w: Workspace, { messageId }: UserRequest): void {
  w.db.run("UPDATE requests SET state = 'closed' WHERE messageId = ?", messageId);
  w.db.run('UPDATE inbox SET isDone = 1 WHERE messageId = ?', messageId);
  const sql = 'DELETE FROM unread WHERE inboxId = (SELECT id FROM inbox WHERE messageId = ?)';
  w.db.run(sql, messageId);
  notifyRoomAdmins(w);
}
