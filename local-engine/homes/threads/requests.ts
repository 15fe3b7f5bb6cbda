import { Refusal } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import type { MessageRecord } from '../../wire';
import { addInboxRow, tellRoomAdmins } from './inboxRows';

export type RequestKind =
  | 'permission'
  | 'question'
  | 'widget'
  | 'secret'
  | 'signIn'
  | 'mutation'
  /** Not the person in the conversation decides, but the owner of what is needed. */
  | 'owner'
  /** Somebody asks for a bot or for more of it. The answer is given among the codes and accesses. */
  | 'access';

/** Something in a message that waits for the user. Its content and its outcome stand in the
 * message; this row says where it is and whether it is still open. */
export interface Request {
  /** The id that the card or the change at a service has, else that of the message. */
  id: string;
  botId: string;
  threadId: string;
  messageId: string;
  kind: RequestKind;
  state: 'open' | 'closed';
}

const columns = 'id, botId, threadId, messageId, kind, state';

function kindOf(message: MessageRecord): RequestKind | null {
  const { card, widget, secret, signIn, mutation, ownerAsked } = message;
  if (ownerAsked) return 'owner';
  if (card && !card.answered) return card.requestType ?? (card.tool ? 'permission' : 'question');
  if (widget && !widget.settled) return 'widget';
  if (secret) return 'secret';
  if (mutation) return 'mutation';
  return signIn ? 'signIn' : null;
}

/** Notes what a new message of a bot asks for, also in the inbox. */
export function noteRequest(w: Workspace, botId: string, threadId: string, message: MessageRecord) {
  const kind = kindOf(message);
  if (!kind || message.role !== 'bot') return;
  const { card, mutation, ownerAsked } = message;
  const id = card?.requestId ?? mutation?.intentId ?? ownerAsked?.wishId ?? message.id;
  const state = card?.autoApplied || ownerAsked ? 'closed' : 'open';
  addRequest(w, { id, botId, threadId, messageId: message.id, kind, state });
}

export function addRequest(w: Workspace, request: Request): void {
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
  if (state === 'closed') return;
  addInboxRow(w, botId, threadId, messageId);
  tellRoomAdmins(w);
}

export const findRequest = (w: Workspace, threadId: string, id: string): Request | undefined =>
  w.db.first<Request>(
    `SELECT ${columns} FROM requests WHERE (id = ? OR messageId = ?) AND threadId = ? AND accountId = ?
      ORDER BY rowid DESC`,
    id,
    id,
    threadId,
    w.accountId,
  );

/** An open request by its own id, wherever it was asked. */
export const findOpenRequest = (w: Workspace, id: string): Request | undefined =>
  w.db.first<Request>(
    `SELECT ${columns} FROM requests WHERE id = ? AND accountId = ? AND state = 'open'`,
    id,
    w.accountId,
  );

export const openRequests = (w: Workspace, threadId: string): Request[] =>
  w.db.all<Request>(
    `SELECT ${columns} FROM requests WHERE accountId = ? AND threadId = ? AND state = 'open'`,
    w.accountId,
    threadId,
  );

/** Who waits for an answer of the owner, in whichever thread it was told. */
export const openWishes = (w: Workspace): Request[] =>
  w.db.all<Request>(
    `SELECT ${columns} FROM requests WHERE accountId = ? AND state = 'open' AND kind = 'access'`,
    w.accountId,
  );

export function needOpenRequest(w: Workspace, threadId: string, id: string): Request {
  const request = findRequest(w, threadId, id);
  if (!request) throw new Refusal(404, 'request_not_found', 'This request does not exist.');
  if (request.state === 'open') return request;
  throw new Refusal(409, 'already_decided', 'This was already decided.');
}

/** Whether a card of this bot has ever asked for an action. */
export const hasAskedFor = (w: Workspace, botId: string, allowKey: string): boolean =>
  w.db.first(
    `SELECT 1 FROM requests JOIN messages ON messages.id = messageId
      WHERE requests.botId = ? AND requests.accountId = ? AND record ->> '$.card.allowKey' = ?`,
    botId,
    w.accountId,
    allowKey,
  ) !== undefined;

export function closeRequest(w: Workspace, { messageId }: Request): void {
  w.db.run("UPDATE requests SET state = 'closed' WHERE messageId = ?", messageId);
  w.db.run('UPDATE inbox SET isDone = 1 WHERE messageId = ?', messageId);
  const sql = 'DELETE FROM unread WHERE inboxId = (SELECT id FROM inbox WHERE messageId = ?)';
  w.db.run(sql, messageId);
  tellRoomAdmins(w);
}
