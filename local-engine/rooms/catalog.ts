/*
 * Shows a person the bots lent to them and lets them in by a link or code. `listCatalog` joins
 * current grants with the names of the person's bots, and `activate` sends a room link to
 * `enterRoom` and anything else to `redeem`. Both paths of `activate` return the same fields, so a
 * page tells a room from a bot by which of `room_id` and `grant_id` is set.
 */
import type { Workspace } from '../context';
import { listBots } from '../homes/bots/bots';
import { currentGrants, type Grant, stateOf } from '../sharing/grants';
import { readInviteOf } from '../sharing/invites';
import { type Redeemed, redeem } from '../sharing/redeem';
import { joinRoom } from './invites';

/** The bots that others have lent to a person, as the list of private bots shows them. */
export function listCatalog(w: Workspace) {
  // Read once as a map from id to name, so that each grant finds its title without another search.
  const bots = new Map(listBots(w).map(({ id, settings }) => [id, settings.name]));
  const describe = (grant: Grant) => {
    const invite = readInviteOf(w, grant.inviteId);
    const state = stateOf(grant, invite, w.clock.now());
    const title = bots.get(grant.botId);
    // An empty array makes `flatMap` leave the grant out. A bot missing from the map is skipped
    // even if its grant still runs.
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
  return currentGrants(w).flatMap(describe);
}

/** A link, or what stands behind its last slash. */
const wordsIn = (code: string): string => code.trim().split('/').at(-1) ?? '';

/** Whoever comes by the link of a room is in, and finds it open. */
function enterRoom(w: Workspace, token: string) {
  // A throw from `joinRoom` passes through, so `active` is reported only once joining has
  // succeeded.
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

export function activate(w: Workspace, code: string, claimId: string) {
  // A link ending in `/g/abc` joins the room with `abc`. The bare word `abc` does not match and is
  // redeemed instead.
  if (/\/g\/[^/]+$/.test(code)) return enterRoom(w, wordsIn(code));
  const { grant, invite, isRepeat }: Redeemed = redeem(w, { words: wordsIn(code), claimId });
  // The bot's id is held back while the grant waits; `grant_id` is given in both cases.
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
