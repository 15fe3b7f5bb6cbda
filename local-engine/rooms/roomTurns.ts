import { notFound, Refusal } from '../base/http/refusal';
import { decide, withoutRequests } from '../bot/asking/decide';
import { startNext } from '../bot/turn/conversation';
import { type Workspace, workspaceOf } from '../context';
import { changeRoom, tellRoom } from '../homes/rooms';
import { changeMessage } from '../homes/threads/messages';
import { leaveQueue } from '../homes/threads/queue';
import { closeRequest, findRequest, type Request } from '../homes/threads/requests';
import type { MessageRecord } from '../wire';
import { hashOfCard, isOpen } from './describeMessages';
import { isAdmin, needRoomAdmin, type Place } from './people';
import { findPlaced, listPlacedOf } from './placed';
import { listRoomBots } from './roomBots';
import { ask } from './say';
import { lookUpTurn, type TurnRow } from './turnRows';

function findTurn({ home, room }: Place, id: string): TurnRow {
  const turn = lookUpTurn(home, room, id);
  if (!turn) throw notFound('turn');
  return turn;
}

/** Whoever has asked for an answer may stop it; admins may always. */
function needOwnTurn({ home, room }: Place, { askedBy }: TurnRow): void {
  if (askedBy === home.person || isAdmin(home, room)) return;
  const text = 'Only who has asked for this answer, or an admin, may do that.';
  throw new Refusal(403, 'not_your_turn', text);
}

/** Nobody is asked any more for the yes that a turn waits for. */
function withdrawWishes({ home, room }: Place, turn: TurnRow): void {
  for (const { id } of listPlacedOf(home, room, turn).filter(isOpen)) {
    const request = findRequest(home, room.threadId, id);
    if (request) closeRequest(home, request);
    // The owner of a tool may still answer in a thread of their own.
    home.db.run('DELETE FROM requests WHERE messageId = ?', id);
    const change = (message: MessageRecord) => ({
      ...withoutRequests(message),
      ownerAsked: undefined,
    });
    changeMessage(home, room.threadId, id, change);
  }
}

export function stopTurn(place: Place, id: string): void {
  const { home, room } = place;
  const row = findTurn(place, id);
  needOwnTurn(place, row);
  home.db.transaction(() => {
    const running = home.turns.of(room.threadId);
    home.db.run('UPDATE turns SET stoppedBy = ? WHERE id = ?', home.person, id);
    if (running?.id === id) running.stop();
    else if (row.state === 'done') {
      withdrawWishes(place, row);
      home.db.run("UPDATE turns SET state = 'stopped' WHERE id = ?", id);
    } else leaveQueue(home, id, 'removed');
    tellRoom(home, room.id, 'turn', { turnId: id, state: 'stopped' });
  });
}

/** Asks the same again, as anybody in the room could; the answer that failed gives way to the new one. */
export function retryTurn(place: Place, id: string): void {
  const { home, room } = place;
  const row = findTurn(place, id);
  const question = row.afterId && findPlaced(home, room, row.afterId);
  const isOver = row.state === 'broken' || row.state === 'stopped';
  if (!isOver || !question) {
    throw new Refusal(409, 'nothing_to_retry', 'This answer has not failed.');
  }
  home.db.transaction(() => {
    home.db.run("UPDATE turns SET state = 'retried' WHERE id = ?", id);
    // Which turn it was is told to nobody: the pages read the room anew.
    tellRoom(home, room.id, 'turn');
    ask(place, row.botId, question);
    startNext(home, room.threadId);
  });
}

/** The card of an approval, and the home of whoever decides about it. */
function findApproval(place: Place, turn: TurnRow, approvalId: string) {
  const { home, room } = place;
  const request = findRequest(home, room.threadId, approvalId);
  const said = listPlacedOf(home, room, turn).find(({ id }) => id === request?.messageId);
  if (!request || !said) throw notFound('approval');
  if (!said.ownerAsked) return { w: home, request, card: said.card };
  const bot = listRoomBots(home).find((one) => one.bot.id === turn.botId);
  if (bot?.ownerId !== home.person) {
    throw new Refusal(403, 'not_yours', 'Only the owner of what the bot needs decides about it.');
  }
  const owner = workspaceOf(home, bot.ownerId);
  return { w: owner, request: findWish(owner, approvalId), card: said.ownerAsked.card };
}

/** What the owner reads of it in a thread of their own. */
function findWish(owner: Workspace, wishId: string): Request {
  const row = owner.db.first<{ id: string; threadId: string }>(
    `SELECT requests.id, requests.threadId FROM requests JOIN messages ON messages.id = messageId
      WHERE requests.accountId = ? AND state = 'open' AND record ->> '$.card.guestWish.wishId' = ?`,
    owner.accountId,
    wishId,
  );
  const request = row && findRequest(owner, row.threadId, row.id);
  if (!request) throw new Refusal(409, 'already_decided', 'This was already decided.');
  return request;
}

export interface RoomDecision {
  approvalId: string;
  isApproved: boolean;
  /** Names what the person was shown. */
  operationHash?: string | undefined;
}

/** Takes the decision of an admin, or of the person to whom belongs what a bot wants to use. */
export function decideInRoom(place: Place, turnId: string, decision: RoomDecision): void {
  const { approvalId, isApproved, operationHash } = decision;
  const { w, request, card } = findApproval(place, findTurn(place, turnId), approvalId);
  if (w === place.home) needRoomAdmin(place);
  if (operationHash && card && operationHash !== hashOfCard(card)) {
    throw new Refusal(409, 'approval_changed', 'This is not what you were shown. Look again.');
  }
  w.db.transaction(() => {
    decide(w, request.threadId, request.id, { behavior: isApproved ? 'allow' : 'deny' });
    tellRoom(place.home, place.room.id, 'c9');
  });
}

/** Nothing new begins in a paused room; what was waiting goes on afterwards. The answer that runs ends
 * with what it has written. */
export function pauseRoom(place: Place, isPaused: boolean): void {
  const { home, room } = place;
  home.db.transaction(() => {
    changeRoom(home, room, { isPaused });
    const running = isPaused && home.turns.of(room.threadId);
    if (running) stopTurn(place, running.id);
    tellRoom(home, room.id, 'budget');
    home.db.afterCommit(() => startNext(home, room.threadId));
  });
}
