/*
 * Turns the draft text and uploaded files of a room into one request, then shows the result in the
 * room store. The draft is confirmed only after the request has succeeded, so a failure reaches
 * the caller and the same message can be sent again. After that the sent message is merged in, and
 * if it wakes a bot, a placeholder stands where the answer will come.
 */
import { RoomsApi } from '../../../engine/endpoints/rooms';
import { normalizeRoomMessage } from '../../../engine/records/room';
import type {
  Room,
  RoomActiveTurn,
  RoomMessage,
  SentRoomMessage,
} from '../../../engine/records/roomTypes';
import { translate } from '../../../i18n/translate';
import { showToast } from '../../../shell/kit/ToastHost';
import { parseRoomMentions } from '../mentions';
import { isTurnFinished, makePlaceholder, mergeMessages } from '../roomMessages';
import { findMe } from '../roomRules';
import { patchRoom } from '../roomsStore';
import { roomFiles } from './roomDraftFiles';
import { confirmSent, roomTexts } from './roomDrafts';

type Turn = NonNullable<SentRoomMessage['turn']>;

function showTurn(room: Room, sent: RoomMessage | null, turn: Turn): void {
  const { id: turnId, nextName, payerLabel } = turn;
  const state = turn.isWorking ? 'working' : 'queued';
  const placeholder = makePlaceholder(turnId, sent?.seqNo ?? 0, {
    authorName: turn.botName ?? room.bots[0]?.handle ?? '@bot',
    turnState: state,
    nextName,
    payerLabel,
  });
  const own: RoomActiveTurn = { turnId, state, byMe: true };
  patchRoom(room.id, ({ messages, activeTurn }) => {
    // A fast bot may answer before the response to the user's message arrives.
    const reply = messages.find((one) => one.turnId === turnId && one.authorKind === 'bot');
    // A reply already in the list makes the placeholder needless, and a finished one leaves no
    // turn to wait for. An active turn that the store already has is kept.
    return {
      messages: reply || !placeholder ? messages : mergeMessages(messages, [placeholder]),
      activeTurn: activeTurn ?? (reply && isTurnFinished(reply.turnState) ? null : own),
    };
  });
  if (state === 'queued') showToast(translate('r20a.sent_queued'));
}

/** Sends the draft of a room. The draft stays if the request fails. */
export async function sendRoomMessage(room: Room): Promise<void> {
  const text = roomTexts.get(room.id).trim();
  // A file that is still uploading has no path, so flatMap leaves it out of this message.
  const paths = roomFiles.get(room.id).flatMap(({ uploaded }) => uploaded?.path ?? []);
  if (!text && paths.length === 0) return;
  const { bots, people, wakesBot } = parseRoomMentions(text, room);
  // An unchanged draft gets the same id again until confirmSent, so a repeated request still
  // stands for the same message.
  const id = roomTexts.getSendId(room.id, text, paths);
  const mentioned = [...bots, ...people];
  const { message, seqNo, turn } = await RoomsApi.send(room.id, text, mentioned, id, paths);
  confirmSent(room.id, id);
  const me = findMe(room.people);
  const authorName = me?.name ?? translate('r20a.you_label');
  // Used when the response carries no message; the client id then serves as the message id.
  const own = { id, seqNo, authorKind: 'person', authorId: me?.id, authorName, text };
  const sent = message ?? normalizeRoomMessage(own);
  if (sent) patchRoom(room.id, ({ messages }) => ({ messages: mergeMessages(messages, [sent]) }));
  if (turn && wakesBot) showTurn(room, sent, turn);
}
