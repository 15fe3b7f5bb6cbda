import { newId } from '../base/ids';
import { type Workspace, workspaceOf } from '../context';
import { recordVisit } from '../people/visits';
import type { ModelSelection } from '../wire';
import {
  changeBot,
  createBot,
  findBot,
  publishBot,
  requireBelowBotLimit,
  requireBot,
} from '../workspaces/bots/bots';
import { lentInstanceId } from '../workspaces/bots/lentModelId';
import { type Invite, requireInvite, requireInviteByCode, requireOpenInvite } from './botInvites';
import {
  changeGrant,
  type Grant,
  listGrantsOfGuest,
  NOTHING_ALLOWED,
  requireOwnGrant,
} from './grants';
import { copyHistory, findOpenFiles } from './lentHistory';
import { getLentModel } from './lentModel';
import { limitCodeGuesses } from './limitCodeGuesses';
import { SharingError } from './sharingErrors';

const DAY = 24 * 3600_000;

export interface Claim {
  /** The code, or the token of the link. */
  code: string;
  /** An idempotency key: the same key always returns the same result. */
  claimId: string;
}

export interface Redeemed {
  grant: Grant;
  invite: Invite;
  isRepeat: boolean;
  copiedMessages: number;
}

/**
 * Returns why a guest cannot come back: the owner has stopped this access, or its time is over. Guests who
 * left by themselves can, but not from a pause of the owner.
 */
function findProblem(w: Workspace, grant: Grant, invite: Invite) {
  const { status, setBy, endsAt, leftPaused } = grant;
  const isByOwner = setBy === 'owner';
  const isEnded = status === 'revoked' && isByOwner;
  if (isEnded || invite.status === 'revoked') return 'ERR_INVITE_REVOKED';
  if (leftPaused || (status === 'paused' && isByOwner)) return 'ERR_GRANT_PAUSED';
  if (endsAt !== null && endsAt <= w.clock.now()) return 'ERR_INVITE_EXPIRED';
  return invite.status === 'paused' ? 'ERR_INVITE_PAUSED' : null;
}

function requireValidGrant(w: Workspace, grant: Grant, invite: Invite): void {
  const problem = findProblem(w, grant, invite);
  if (problem) throw new SharingError(problem);
}

const isForSameBot = (one: Invite, other: Invite): boolean =>
  one.ownerId === other.ownerId && one.botId === other.botId;

/**
 * Returns the access to which a guest comes back who enters a code again. Of several invitations to a bot, the
 * one that was accepted last counts, also if it is over, so no code leads back to earlier terms.
 */
function findReturn(w: Workspace, grants: Grant[], invite: Invite) {
  if (!grants.some(({ inviteId }) => inviteId === invite.id)) return undefined;
  return grants
    .map((grant) => ({ grant, invite: requireInvite(w, grant.inviteId) }))
    .find((other) => isForSameBot(other.invite, invite));
}

/**
 * Throws if this person cannot use the invite. Existing guests keep their seat. If the owner has
 * stopped a guest's access to a bot, all invites to this bot that existed then are closed to them.
 */
export function requireUsableInvite(w: Workspace, invite: Invite): void {
  const grants = listGrantsOfGuest(w);
  const known = findReturn(w, grants, invite);
  if (known) requireValidGrant(w, known.grant, known.invite);
  else requireOpenInvite(w, invite);
  for (const other of grants) {
    if (other.stoppedAt === undefined || other.stoppedAt < invite.createdAt) continue;
    const otherInvite = requireInvite(w, other.inviteId);
    if (isForSameBot(otherInvite, invite)) requireValidGrant(w, other, otherInvite);
  }
}

/**
 * Returns the bot that the person got by an earlier invite for the same original bot. Its
 * conversations continue.
 */
function findEarlierBot(w: Workspace, grants: Grant[], invite: Invite) {
  for (const grant of grants) {
    const isSame = isForSameBot(requireInvite(w, grant.inviteId), invite);
    const bot = isSame && findBot(w, grant.botId);
    if (bot) return bot;
  }
  return undefined;
}

interface NewGrant {
  id: string;
  invite: Invite;
  claimId: string;
  botId: string;
}

function addGrant(w: Workspace, { id, invite, claimId, botId }: NewGrant): void {
  recordVisit(w, invite.id, w.accountId);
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

function renewGrant(w: Workspace, grant: Grant, { terms }: Invite, botId: string): void {
  const { id, status, setBy } = grant;
  const isReturning = setBy === 'guest' && status !== 'pending_confirm';
  // A guest can leave before the confirmation, so coming back needs one as well.
  const next = status === 'revoked' && terms.needsTelegram ? 'pending_confirm' : 'active';
  changeGrant(w, id, {
    ...{ botId, takenAt: w.clock.now() },
    ...(isReturning && { status: next }),
    ...(status === 'revoked' && NOTHING_ALLOWED),
  });
}

/** The model that a guest's bot uses with this access. */
export const lentSelectionOf = (
  { id, model: chosen }: Pick<Grant, 'id' | 'model'>,
  { terms }: Invite,
): ModelSelection => ({
  instanceId: lentInstanceId(id),
  model: getLentModel(terms, chosen).model,
});

/**
 * Creates a bot in the guest's workspace that borrows what the invite lends. Of the files in a lent history,
 * it gets only `openFiles`.
 */
export function redeem(
  w: Workspace,
  { code, claimId }: Claim,
  openFiles = new Set<string>(),
): Redeemed {
  return w.db.transaction(() => {
    const sql = 'SELECT id FROM grants WHERE guestId = ? AND claimId = ?';
    const claimed = w.db.first<{ id: string }>(sql, w.accountId, claimId);
    if (claimed) return { ...requireOwnGrant(w, claimed.id), isRepeat: true, copiedMessages: 0 };

    const entered = requireInviteByCode(w, code);
    if (entered.ownerId === w.accountId) throw new SharingError('ERR_OWN_INVITE');
    requireUsableInvite(w, entered);

    const grants = listGrantsOfGuest(w);
    const { grant: existing, invite = entered } = findReturn(w, grants, entered) ?? {};
    const { terms } = invite;
    const id = existing?.id ?? newId();
    const modelSelection = lentSelectionOf({ id, model: existing?.model }, invite);
    const owner = workspaceOf(w, invite.ownerId);
    const earlierBot = findEarlierBot(w, grants, invite);
    if (!earlierBot) requireBelowBotLimit(w);
    const { color } = requireBot(owner, invite.botId).settings;
    const appearance = { name: terms.name, color, approvalMode: 'ask' };
    const bot = earlierBot ?? createBot(w, { ...appearance, modelSelection });
    if (existing) renewGrant(w, existing, invite, bot.id);
    else addGrant(w, { id, invite, claimId, botId: bot.id });

    const redeemed = requireOwnGrant(w, id);
    // The bot stays hidden until the guest has confirmed the invite in Telegram.
    const hidden = redeemed.grant.status === 'pending_confirm';
    changeBot(w, bot.id, { hidden, modelSelection });
    const copiedMessages = earlierBot
      ? 0
      : copyHistory({ owner, guest: w, openFiles }, invite.botId, bot, terms);
    publishBot(w, bot.id);
    return { ...redeemed, isRepeat: existing !== undefined, copiedMessages };
  });
}

/** Redeems a code that a person has entered, with the files of the history. */
export async function redeemCode(w: Workspace, claim: Claim): Promise<Redeemed> {
  const invite = limitCodeGuesses(w, () => requireInviteByCode(w, claim.code));
  const hasBot = findEarlierBot(w, listGrantsOfGuest(w), invite) !== undefined;
  if (hasBot || invite.ownerId === w.accountId) return redeem(w, claim);
  requireUsableInvite(w, invite);
  const owner = workspaceOf(w, invite.ownerId);
  return redeem(w, claim, await findOpenFiles(owner, invite));
}
