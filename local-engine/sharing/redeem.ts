import { newId } from '../base/ids';
import { type Workspace, workspaceOf } from '../context';
import {
  changeBot,
  createBot,
  findBot,
  lookUpBot,
  needRoomForBot,
  publishBot,
} from '../homes/bots/bots';
import { lentInstanceOf } from '../homes/bots/lentModel';
import { noteVisit } from '../people/visits';
import { changeGrant, findGrant, type Grant, grantsOfGuest } from './grants';
import { type Invite, lookUpInvite, needOpen, readInviteOf } from './invites';
import { copyHistory } from './lentHistory';
import { lentModelOf } from './lentModel';
import { SharingRefusal } from './refusals';

const DAY = 24 * 3600_000;

export interface Claim {
  /** The code, or the token of the link. */
  words: string;
  /** The same claim always has the same result. */
  claimId: string;
}

export interface Redeemed {
  grant: Grant;
  invite: Invite;
  isRepeat: boolean;
  /** How many messages came with the bot. */
  copied: number;
}

/** Refuses whoever has had this invitation and has it no longer. Leaving is no end: the way back is
 * open. */
function needStillLent(w: Workspace, { status, setBy, endsAt }: Grant, invite: Invite): void {
  const isByOwner = setBy === 'owner';
  const isEnded = status === 'revoked' && isByOwner;
  if (isEnded || invite.status === 'revoked') throw new SharingRefusal('ERR_INVITE_REVOKED');
  if (status === 'paused' && isByOwner) throw new SharingRefusal('ERR_GRANT_PAUSED');
  if (endsAt !== null && endsAt <= w.clock.now()) throw new SharingRefusal('ERR_INVITE_EXPIRED');
  if (invite.status === 'paused') throw new SharingRefusal('ERR_INVITE_PAUSED');
}

/** Refuses an invitation that gives this person nothing. Whoever has a seat keeps it. */
export function needOpenFor(w: Workspace, invite: Invite): void {
  const known = grantsOfGuest(w).find(({ inviteId }) => inviteId === invite.id);
  if (known) needStillLent(w, known, invite);
  else needOpen(w, invite);
}

/** The bot that an invitation to the same one has brought before: its conversations go on. */
function findEarlierBot(w: Workspace, grants: Grant[], { ownerId, botId }: Invite) {
  for (const grant of grants) {
    const from = readInviteOf(w, grant.inviteId);
    const isSame = from.ownerId === ownerId && from.botId === botId;
    const bot = isSame && lookUpBot(w, grant.botId);
    if (bot) return bot;
  }
  return undefined;
}

interface Taking {
  id: string;
  invite: Invite;
  claimId: string;
  botId: string;
}

function addGrant(w: Workspace, { id, invite, claimId, botId }: Taking): void {
  noteVisit(w, invite.id, w.accountId);
  const { days, needsTelegram } = invite.terms;
  const now = w.clock.now();
  w.db.run(
    `INSERT INTO grants (id, inviteId, guestId, botId, claimId, status, setBy, takenAt, endsAt, record)
      VALUES (?, ?, ?, ?, ?, ?, 'owner', ?, ?, '{}')`,
    id,
    invite.id,
    w.accountId,
    botId,
    claimId,
    needsTelegram ? 'pending_confirm' : 'active',
    now,
    days === null ? null : now + days * DAY,
  );
}

/** Whoever comes back goes on where they were. */
function takeUp(w: Workspace, { id, status, setBy }: Grant, botId: string): void {
  const isBack = setBy === 'guest' && status !== 'pending_confirm';
  changeGrant(w, id, { botId, takenAt: w.clock.now(), ...(isBack && { status: 'active' }) });
}

/** Gives the guest a bot of their own, which borrows what the invitation lends. */
export function redeem(w: Workspace, { words, claimId }: Claim): Redeemed {
  return w.db.transaction(() => {
    const sql = 'SELECT id FROM grants WHERE guestId = ? AND claimId = ?';
    const claimed = w.db.first<{ id: string }>(sql, w.accountId, claimId);
    if (claimed) return { ...findGrant(w, claimed.id), isRepeat: true, copied: 0 };

    const invite = lookUpInvite(w, words);
    const { terms } = invite;
    if (invite.ownerId === w.accountId) throw new SharingRefusal('ERR_OWN_INVITE');
    needOpenFor(w, invite);

    const grants = grantsOfGuest(w);
    const known = grants.find(({ inviteId }) => inviteId === invite.id);
    const id = known?.id ?? newId();
    const { model } = lentModelOf(terms, known?.model);
    const modelSelection = { instanceId: lentInstanceOf(id), model };
    const owner = workspaceOf(w, invite.ownerId);
    const earlier = findEarlierBot(w, grants, invite);
    if (!earlier) needRoomForBot(w);
    const { color } = findBot(owner, invite.botId).settings;
    const looks = { name: terms.name, color, approvalMode: 'ask' };
    const bot = earlier ?? createBot(w, { ...looks, modelSelection });
    if (known) takeUp(w, known, bot.id);
    else addGrant(w, { id, invite, claimId, botId: bot.id });

    const taken = findGrant(w, id);
    // It appears once its guest has said yes there too.
    const hidden = taken.grant.status === 'pending_confirm';
    changeBot(w, bot.id, { hidden, modelSelection });
    const copied = earlier ? 0 : copyHistory(owner, invite.botId, w, bot, terms);
    publishBot(w, bot.id);
    return { ...taken, isRepeat: known !== undefined, copied };
  });
}
