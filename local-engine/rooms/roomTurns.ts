/*
 * Lets people in a room stop and retry a bot's answers, decide the approval requests those answers
 * raise, and pause the whole room. The operations on a single turn first look it up for the given
 * room and check who is asking, then change the rows and publish a room event inside one
 * transaction. Pausing reuses the stop path for the running turn. Retrying and pausing both end by
 * offering the room's thread to the queue.
 */
import { ApiError, notFound } from '../base/http/apiError';
import { decide, withdrawRequest } from '../bot/approvals/decide';
import { startNextQueued } from '../bot/turn/receiveMessage';
import { type Workspace, workspaceOf } from '../context';
import { changeRoom, publishRoomEvent } from '../workspaces/rooms';
import { closeQueueItem } from '../workspaces/threads/queue';
import { alreadyDecided, findRequest, type UserRequest } from '../workspaces/threads/userRequests';
import { listRoomBots } from './roomBots';
import { isAdmin, type RoomContext, requireRoomAdmin } from './roomMembers';
import { hashCard, isAwaitingDecision } from './roomMessageSerializer';
import { findRoomMessage, listTurnMessages } from './roomMessages';
import { queueAnswer } from './sendRoomMessage';
import { findTurn, type TurnRow } from './turnRows';

function requireTurn({ workspace, room }: RoomContext, id: string): TurnRow {
  const turn = findTurn(workspace, room, id);
  if (!turn) throw notFound('turn');
  return turn;
}

/**
 * The asker passes without any role; everybody else needs to be an admin. Retrying deliberately
 * skips this check.
 */
function requireTurnControl({ workspace, room }: RoomContext, { askedBy }: TurnRow): void {
  if (askedBy === workspace.person || isAdmin(workspace, room)) return;
  const text = 'Only the person who asked for this answer, or an admin, can do that.';
  throw new ApiError(403, 'not_your_turn', text);
}

function withdrawApprovalRequests({ workspace, room }: RoomContext, turn: TurnRow): void {
  for (const { id } of listTurnMessages(workspace, room, turn).filter(isAwaitingDecision)) {
    const request = findRequest(workspace, room.threadId, id);
    if (request) withdrawRequest(workspace, request);
  }
}

export function stopTurn(context: RoomContext, id: string): void {
  const { workspace, room } = context;
  const row = requireTurn(context, id);
  requireTurnControl(context, row);
  workspace.db.transaction(() => {
    const running = workspace.turns.get(room.threadId);
    workspace.db.run('UPDATE turns SET stoppedBy = ? WHERE id = ?', workspace.person, id);
    // The ids are compared because the thread may be running a different turn. If A runs and B
    // waits, stopping B leaves A alone and falls through to the queue branch.
    if (running?.id === id) running.stop();
    else if (row.state === 'done') {
      // A finished turn can still have open approval requests, so stopping it means withdrawing
      // those before its state changes.
      withdrawApprovalRequests(context, row);
      workspace.db.run("UPDATE turns SET state = 'stopped' WHERE id = ?", id);
    } else closeQueueItem(workspace, id, 'removed');
    publishRoomEvent(workspace, room.id, 'turn', { turnId: id, state: 'stopped' });
  });
}

/**
 * Repeats a failed or stopped turn, which any member may do. The new answer replaces the old one.
 */
export function retryTurn(context: RoomContext, id: string): void {
  const { workspace, room } = context;
  const row = requireTurn(context, id);
  const question = row.afterId && findRoomMessage(workspace, room, row.afterId);
  const hasFailed = row.state === 'broken' || row.state === 'stopped';
  const isBotHere = listRoomBots(workspace).some(({ bot }) => bot.id === row.botId);
  if (!hasFailed || !question || !isBotHere) {
    throw new ApiError(409, 'nothing_to_retry', 'This answer has not failed.');
  }
  workspace.db.transaction(() => {
    // The new state also blocks a second retry of the same turn, since only 'broken' and 'stopped'
    // count as failed above.
    workspace.db.run("UPDATE turns SET state = 'retried' WHERE id = ?", id);
    // An event without a turn id makes pages reload the room, which removes the old answer.
    publishRoomEvent(workspace, room.id, 'turn');
    queueAnswer(context, row.botId, question);
    startNextQueued(workspace, room.threadId);
  });
}

function findApproval(context: RoomContext, turn: TurnRow, approvalId: string) {
  const { workspace, room } = context;
  const request = findRequest(workspace, room.threadId, approvalId);
  // Matching against the messages of this turn ties the approval to the turn named by the caller.
  // Without a request the compared id is undefined, and the check below reports not found.
  const message = listTurnMessages(workspace, room, turn).find(
    ({ id }) => id === request?.messageId,
  );
  if (!request || !message) throw notFound('approval');
  if (request.state === 'closed') throw alreadyDecided();
  if (!message.ownerAsked) return { w: workspace, request, card: message.card };
  const bot = listRoomBots(workspace).find((one) => one.bot.id === turn.botId);
  // A bot that is no longer in the room yields undefined here, so that case is refused as well.
  if (bot?.ownerId !== workspace.person) {
    throw new ApiError(403, 'not_yours', 'Only the owner of what the bot needs can decide this.');
  }
  const owner = workspaceOf(workspace, bot.ownerId);
  return { w: owner, request: findOwnerRequest(owner, approvalId), card: message.ownerAsked.card };
}

/**
 * Finds the open request in the owner's account whose card carries the room's request id as its
 * wishId. No open row means that the owner's side is already settled.
 */
function findOwnerRequest(owner: Workspace, requestId: string): UserRequest {
  const row = owner.db.first<{ id: string; threadId: string }>(
    `SELECT requests.id, requests.threadId FROM requests JOIN messages ON messages.id = messageId
      WHERE requests.accountId = ? AND state = 'open' AND record ->> '$.card.guestWish.wishId' = ?`,
    owner.accountId,
    requestId,
  );
  const request = row && findRequest(owner, row.threadId, row.id);
  if (!request) throw alreadyDecided();
  return request;
}

export interface RoomDecision {
  approvalId: string;
  isApproved: boolean;
  /** The hash of the card that the person was shown. */
  operationHash?: string | undefined;
}

export function decideInRoom(context: RoomContext, turnId: string, decision: RoomDecision) {
  const { approvalId, isApproved, operationHash } = decision;
  const { w, request, card } = findApproval(context, requireTurn(context, turnId), approvalId);
  // When the decision belongs to a bot's owner, findApproval has already compared the person, so
  // the admin role is demanded only for requests held by the room's own workspace.
  if (w === context.workspace) requireRoomAdmin(context);
  // The comparison happens only when the caller sent a hash and the message has a card.
  if (operationHash && card && operationHash !== hashCard(card)) {
    throw new ApiError(409, 'approval_changed', 'This is not what you were shown. Look again.');
  }
  return w.db.transaction(() => {
    publishRoomEvent(context.workspace, context.room.id, 'c9');
    return decide(w, request.threadId, request.id, { behavior: isApproved ? 'allow' : 'deny' });
  });
}

/**
 * While a room is paused, its queued turns wait. The running turn is stopped and keeps the text
 * that it has written.
 */
export function pauseRoom(context: RoomContext, isPaused: boolean): void {
  const { workspace, room } = context;
  workspace.db.transaction(() => {
    changeRoom(workspace, room, { isPaused });
    // When resuming, this is false and nothing gets stopped.
    const running = isPaused && workspace.turns.get(room.threadId);
    if (running) stopTurn(context, running.id);
    publishRoomEvent(workspace, room.id, 'budget');
    // Waiting for the commit lets the queue see the stored pause flag.
    workspace.db.afterCommit(() => startNextQueued(workspace, room.threadId));
  });
}
