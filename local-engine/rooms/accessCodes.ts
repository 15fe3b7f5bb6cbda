/*
 * Lists the bots a person has on loan and opens what a link or code leads to. Rooms and bots share
 * one shape of answer: a room fills `room_id` and leaves the bot fields null, a bot does the
 * reverse. While a grant waits for confirmation, its `bot_id` stays null in the list and in the
 * answer to a code alike.
 */
import type { Workspace } from '../context';
import { requireInvite } from '../sharing/botInvites';
import { type Grant, getGrantState, listCurrentGrants } from '../sharing/grants';
import { limitCodeGuesses } from '../sharing/limitCodeGuesses';
import { redeemCode } from '../sharing/redeem';
import { listBots } from '../workspaces/bots/bots';
import type { Room } from '../workspaces/rooms';
import {
  describeRoomInvite,
  findRoomOfMember,
  joinRoom,
  requireInviteForPerson,
} from './roomInvites';

/**
 * Starts from the current grants and takes each title from the person's own list of bots. A grant
 * that has ended, or whose bot is not in that list, yields an empty array, which `flatMap` drops.
 */
export function listBorrowedBots(w: Workspace) {
  const bots = new Map(listBots(w).map(({ id, settings }) => [id, settings.name]));
  const describe = (grant: Grant) => {
    const invite = requireInvite(w, grant.inviteId);
    const state = getGrantState(grant, invite, w.clock.now());
    const title = bots.get(grant.botId);
    if (state === 'ended' || title === undefined) return [];
    const isWaiting = state === 'pending';
    return {
      catalog_bot_id: invite.id,
      slug: '',
      title,
      tagline: '',
      access_mode: 'hidden_link_only',
      activation_provider: invite.terms.needsTelegram ? 'telegram' : 'tolva',
      status: isWaiting ? 'pending_confirm' : 'active',
      bot_id: isWaiting ? null : grant.botId,
      grant_id: grant.id,
    };
  };
  return listCurrentGrants(w).flatMap(describe);
}

const codeFromLink = (code: string): string => code.trim().split('/').at(-1) ?? '';

const describeOpenedRoom = ({ id }: Room) => ({
  status: 'active',
  provider: 'tolva',
  bot_id: null,
  grant_id: null,
  room_id: id,
  redirect_path: null,
  idempotent_replay: false,
});

/** Opens the room for its members. Others learn what they are invited to, and have not joined yet. */
export function previewRoomLink(w: Workspace, link: string) {
  const token = codeFromLink(link);
  const room = findRoomOfMember(w, token);
  if (room) return describeOpenedRoom(room);
  // Runs before the room is described, so that a throw here keeps the description from being
  // returned.
  requireInviteForPerson(w, token);
  return { room: describeRoomInvite(w, token, w.person) };
}

/**
 * The form of the link decides: `/g/` before the last part means a room, and everything else is
 * redeemed as the code of a bot. A bare room token without `/g/` therefore takes the second path.
 */
export async function activateCode(w: Workspace, code: string, claimId: string) {
  const token = codeFromLink(code);
  if (/\/g\/[^/]+$/.test(code))
    return describeOpenedRoom(limitCodeGuesses(w, () => joinRoom(w, token)));
  // `claimId` goes along with the code, and `isRepeat` comes back to the page as
  // `idempotent_replay`.
  const { grant, invite, isRepeat } = await redeemCode(w, { code: token, claimId });
  const isWaiting = grant.status === 'pending_confirm';
  return {
    status: isWaiting ? 'pending_confirm' : 'active',
    provider: invite.terms.needsTelegram ? 'telegram' : 'tolva',
    bot_id: isWaiting ? null : grant.botId,
    grant_id: grant.id,
    room_id: null,
    redirect_path: null,
    idempotent_replay: isRepeat,
  };
}
