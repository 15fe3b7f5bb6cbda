import { type Workspace, workspaceOf } from '../context';
import { listInstances } from '../integrations/models/providers';
import { changeBot, findBot, publishBot } from '../workspaces/bots/bots';
import { lentInstanceId } from '../workspaces/bots/lentModelId';
import { findRoom, publishRoomEvent } from '../workspaces/rooms';
import { changeInvite, type Invite, requireInvite, requireOwnInvite } from './botInvites';
import {
  changeGrant,
  type Grant,
  getGrantState,
  isRevoked,
  listGrantsOfGuest,
  listGrantsOfInvite,
  NOTHING_ALLOWED,
  requireGrant,
  requireOwnGrant,
  type Side,
} from './grants';
import { isInviteBudgetUsedUp } from './inviteBudget';
import { getLentModel, requireKnownPrices } from './lentModel';
import { SharingError } from './sharingErrors';
import type { Cap, LentModel } from './terms';
import { stopEndedLoans } from './watchLoans';

export const accessActions = ['pause', 'resume', 'revoke'] as const;
export type AccessAction = (typeof accessActions)[number];

const statusAfter = { pause: 'paused', resume: 'active', revoke: 'revoked' } as const;

type BotOfGuest = Pick<Grant, 'guestId' | 'botId'>;

/** Sends the changed bots to the guests' pages, and stops turns that are no longer allowed. */
export function notifyGuests(w: Workspace, grants: BotOfGuest[]): void {
  w.db.afterCommit(() => {
    stopEndedLoans(w);
    for (const { guestId, botId } of grants) {
      const guest = workspaceOf(w, guestId);
      if (findBot(guest, botId)) publishBot(guest, botId);
      if (findRoom(w, guestId)) publishRoomEvent(w, guestId, 'participant');
    }
  });
}

export function changeInviteStatus(w: Workspace, id: string, action: AccessAction): void {
  const invite = requireOwnInvite(w, id);
  if (invite.status === 'revoked' && action !== 'revoke') {
    throw new SharingError('ERR_INVITE_REVOKED');
  }
  changeInvite(w, invite, { status: statusAfter[action] });
  notifyGuests(w, listGrantsOfInvite(w, id));
}

/** Ends all loans of a bot that its owner deletes, and removes it from the showcase. */
export function revokeInvitesOfBot(w: Workspace, botId: string): void {
  const { db, accountId } = w;
  const sql = "UPDATE botInvites SET status = 'revoked' WHERE botId = ? AND ownerId = ?";
  db.run(sql, botId, accountId);
  db.run('DELETE FROM listings WHERE botId = ? AND ownerId = ?', botId, accountId);
  const grants = db.all<BotOfGuest>(
    `SELECT guestId, grants.botId FROM grants JOIN botInvites ON botInvites.id = inviteId
      WHERE botInvites.botId = ? AND ownerId = ?`,
    botId,
    accountId,
  );
  notifyGuests(w, grants);
}

/**
 * Returns whether this side may change the status. Guests can undo only what they have set
 * themselves.
 */
export function canChangeGrant(
  { status, setBy }: Pick<Grant, 'status' | 'setBy'>,
  side: Side,
  action: AccessAction,
): boolean {
  if (action === 'revoke') return true;
  if (status === 'revoked' || status === 'pending_confirm') return false;
  return side === 'owner' || status === 'active' || setBy === 'guest';
}

export function changeGrantStatus(w: Workspace, id: string, action: AccessAction): void {
  const { grant, side } = requireOwnGrant(w, id);
  if (grant.leftPaused && side === 'owner' && action === 'resume') {
    // The guest can come back now.
    changeGrant(w, id, { leftPaused: false, stoppedAt: undefined });
    return;
  }
  if (!canChangeGrant(grant, side, action)) {
    const code = grant.status === 'revoked' ? 'ERR_GRANT_REVOKED' : 'ERR_GRANT_PAUSED';
    throw new SharingError(code);
  }
  const isEnded = grant.status === 'revoked';
  if (!isEnded || side === 'owner') {
    const isPausedByOwner = grant.status === 'paused' && grant.setBy === 'owner';
    const leftPaused = isPausedByOwner && side === 'guest';
    const stoppedAt = action === 'resume' ? undefined : w.clock.now();
    const change = { status: statusAfter[action], setBy: side, leftPaused };
    changeGrant(w, id, side === 'owner' ? { ...change, stoppedAt } : change);
  }
  notifyGuests(w, [grant]);
}

/** Ends the access by which a guest got a bot that they delete, as leaving it does. */
export function leaveDeletedBot(w: Workspace, botId: string): void {
  for (const grant of listGrantsOfGuest(w)) {
    if (grant.botId !== botId) continue;
    changeGrantStatus(w, grant.id, 'revoke');
    const { ownerId } = requireInvite(w, grant.inviteId);
    w.callbacks.clearAnsweredRequests(workspaceOf(w, ownerId));
  }
}

/** Activates the access of a guest who has confirmed the invite in Telegram. */
export function confirmGrant(engine: Workspace, id: string): void {
  const grant = requireGrant(engine, id);
  if (grant.status !== 'pending_confirm') return;
  changeGrant(engine, id, { status: 'active' });
  changeBot(workspaceOf(engine, grant.guestId), grant.botId, { hidden: false });
}

/** Runs `work` once for each idempotency key, however often the request is repeated. */
export function runOnce(w: Workspace, key: string | undefined, work: () => void): void {
  w.db.transaction(() => {
    if (key !== undefined) {
      w.db.run('DELETE FROM sharingKeys WHERE at < ?', w.clock.now() - 30 * DAY);
      const sql = 'INSERT OR IGNORE INTO sharingKeys (accountId, key, at) VALUES (?, ?, ?)';
      if (w.db.run(sql, w.accountId, key, w.clock.now()) === 0) return;
    }
    work();
  });
}

export function topUp(w: Workspace, id: string, delta: number): void {
  const invite = requireOwnInvite(w, id);
  const { cap } = invite.terms;
  if (cap.amount === null) return;
  const terms = { ...invite.terms, cap: { ...cap, amount: cap.amount + delta } };
  changeInvite(w, invite, { terms });
  notifyGuests(w, listGrantsOfInvite(w, id));
}

const GIFT_TOKENS = 500_000;

/**
 * Returns the renewed budget that guests get when the owner approves more. Undefined while some
 * of the current one is left.
 */
export function renewedCap(w: Workspace, invite: Invite): Cap | undefined {
  if (!isInviteBudgetUsedUp(w, invite)) return undefined;
  const { cap } = invite.terms;
  // Guests who got the bot from the showcase started with a budget of 0, so they get a default
  // amount.
  const amount = cap.unit === 'tokens' && cap.amount === 0 ? GIFT_TOKENS : cap.amount;
  return { ...cap, amount, countsFrom: w.clock.now() + 1 };
}

/** Returns false if some of the current budget is left, which then stays as it is. */
export function renewBudget(w: Workspace, id: string): boolean {
  const invite = requireOwnInvite(w, id);
  const cap = renewedCap(w, invite);
  if (!cap) return false;
  changeInvite(w, invite, { terms: { ...invite.terms, cap } });
  notifyGuests(w, listGrantsOfInvite(w, id));
  return true;
}

const DAY = 24 * 3600_000;

/**
 * Gives a guest more time: with the bot, or with the owner's model if the guest has the bot for
 * good. If that time is over already, the new one counts from now.
 */
export function extendGrant(w: Workspace, grantId: string, days: number): void {
  const { grant, invite, side } = requireOwnGrant(w, grantId);
  if (side !== 'owner') throw new SharingError('ERR_GRANT_NOT_FOUND');
  if (isRevoked(grant, invite)) throw new SharingError('ERR_GRANT_REVOKED');
  const { terms } = invite;
  const end = grant.endsAt ?? terms.cap.endsAt;
  if (end === undefined) return;
  const endsAt = Math.max(end, w.clock.now()) + days * DAY;
  const isOver = end <= w.clock.now();
  if (grant.endsAt !== null) changeGrant(w, grantId, { endsAt, ...(isOver && NOTHING_ALLOWED) });
  else changeInvite(w, invite, { terms: { ...terms, cap: { ...terms.cap, endsAt } } });
  notifyGuests(w, [grant]);
}

/**
 * Finds the model that the owner has chosen for the guests. Some pages send the id of a model
 * account, others the id of a model in the account that is already lent.
 */
function resolveModel(w: Workspace, { terms }: Invite, accountOrModelId: string): LentModel {
  const { lent } = terms;
  if (lent && lent.instanceId === accountOrModelId) return lent;
  const instances = listInstances(w);
  const same = instances.find(({ instanceId }) => instanceId === lent?.instanceId);
  const model = same?.models.options.find(({ id }) => id === accountOrModelId);
  if (lent && model) {
    const others = lent.models.filter(({ id }) => id !== accountOrModelId);
    const models = [{ id: accountOrModelId, label: model.label }, ...others];
    return { ...lent, variant: undefined, model: accountOrModelId, models };
  }
  const account = instances.find(({ instanceId }) => instanceId === accountOrModelId);
  const defaultModel = account?.models.options.find(({ id }) => id === account.models.default);
  if (!account || !defaultModel) throw new SharingError('ERR_MODEL_NOT_ALLOWED');
  return {
    instanceId: account.instanceId,
    model: defaultModel.id,
    models: [{ id: defaultModel.id, label: defaultModel.label }],
    providerLabel: account.displayName,
  };
}

export function swapModel(w: Workspace, id: string, accountOrModelId: string): void {
  const invite = requireOwnInvite(w, id);
  const lent = resolveModel(w, invite, accountOrModelId);
  requireKnownPrices(w, { lent, cap: invite.terms.cap });
  const grants = listGrantsOfInvite(w, id);
  changeInvite(w, invite, { terms: { ...invite.terms, lent } });
  for (const grant of grants) changeGrant(w, grant.id, { model: undefined });
  notifyGuests(w, grants);
}

export function chooseLentModel(w: Workspace, id: string, modelId: string, instanceId?: string) {
  const { grant, invite } = requireOwnGrant(w, id);
  const state = getGrantState(grant, invite, w.clock.now());
  if (state === 'ended') throw new SharingError('ERR_GRANT_REVOKED');
  if (state !== 'active') throw new SharingError('ERR_GRANT_PAUSED');
  const isSame = instanceId === undefined || instanceId === lentInstanceId(id);
  if (!isSame) throw new SharingError('ERR_PROVIDER_LOCKED');
  const chosen = getLentModel(invite.terms, modelId);
  if (chosen.model !== modelId) throw new SharingError('ERR_MODEL_NOT_ALLOWED');
  changeGrant(w, id, { model: modelId });
  notifyGuests(w, [grant]);
  return {
    allowed_model_id: modelId,
    model_label: chosen.models.find((one) => one.id === modelId)?.label,
    sponsor_instance_id: lentInstanceId(id),
  };
}
