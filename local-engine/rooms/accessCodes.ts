import type { Workspace } from '../context';
import { requireInvite } from '../sharing/botInvites';
import { type Grant, getGrantState, listCurrentGrants } from '../sharing/grants';
import { type Redeemed, redeem } from '../sharing/redeem';
import { listBots } from '../workspaces/bots/bots';
import { joinRoom } from './roomInvites';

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

function joinRoomByLink(w: Workspace, token: string) {
  const { id } = joinRoom(w, token);
  return {
    status: 'active',
    provider: 'tolva',
    bot_id: null,
    grant_id: null,
    room_id: id,
    redirect_path: null,
    idempotent_replay: false,
  };
}

export function activateCode(w: Workspace, code: string, claimId: string) {
  if (/\/g\/[^/]+$/.test(code)) return joinRoomByLink(w, codeFromLink(code));
  const { grant, invite, isRepeat }: Redeemed = redeem(w, { code: codeFromLink(code), claimId });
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
