import { type Workspace, workspaceOf } from '../context';
import { lookUpBot } from '../homes/bots/bots';
import { isLentModel, lentInstanceOf } from '../homes/bots/lentModel';
import { isShut } from '../people/invitations';
import { type Place, selectionOf } from '../reach/models/selection';
import { findObstacle } from '../reach/starter/allowance';
import type { ModelSelection } from '../wire';
import { isUsedUp, quotaOf } from './budget';
import { endedBy, findGrantOf, type Grant, grantsOfGuest, stateOf } from './grants';
import { type Invite, readInviteOf } from './invites';
import { lentModelOf } from './lentModel';
import { SharingRefusal } from './refusals';

/** What a guest's bot has of somebody else. */
export interface Loan {
  grant: Grant;
  invite: Invite;
  /** The home of whoever lends it. */
  owner: Workspace;
}

/** The bot that is lent, at its owner's. */
export const lenderOf = ({ owner, invite }: Loan) => ({ w: owner, botId: invite.botId });

/** Nothing for a bot that was never lent. */
export function findLoan(w: Workspace, botId: string): Loan | undefined {
  const grant = findGrantOf(w, botId);
  if (!grant) return undefined;
  const invite = readInviteOf(w, grant.inviteId);
  return { grant, invite, owner: workspaceOf(w, invite.ownerId) };
}

const ends = {
  owner: 'The owner has ended your access to this bot. Everything that was said is kept.',
  time: 'Your time with this bot is over. Everything that was said is kept.',
};
const pauses = {
  owner: 'The owner has paused this bot. You can go on once they let it.',
  guest: 'You have paused this bot. Let it go on, then ask again.',
  putOut: 'The owner of this bot cannot use Tolva at the moment, so it rests.',
};

/** Refuses a bot that its owner no longer lends, or not at this moment. */
export function needLent({ grant, invite, owner }: Loan): void {
  const now = owner.clock.now();
  const state = stateOf(grant, invite, now);
  const bot = lookUpBot(owner, invite.botId);
  if (state === 'ended' || !bot) {
    const by = endedBy(grant, invite, now);
    const told = by === 'guest' ? undefined : ends[by];
    throw new SharingRefusal('ERR_LEASE_EXPIRED_READONLY', {}, told);
  }
  if (isShut(owner, owner.accountId))
    throw new SharingRefusal('ERR_GRANT_PAUSED', {}, pauses.putOut);
  if (state === 'active' && !bot.settings.hidden) return;
  const isByGuest = grant.status === 'paused' && grant.setBy === 'guest';
  const who = state === 'pending' ? undefined : pauses[isByGuest ? 'guest' : 'owner'];
  throw new SharingRefusal('ERR_GRANT_PAUSED', {}, who);
}

/** Refuses a request for which the owner pays no more. */
export function needBudget({ invite, owner }: Loan): void {
  const { lent, cap } = invite.terms;
  // The shared pool costs the owner nothing.
  const quota = lent && quotaOf(owner, invite.botId);
  const stop = cap.stopPct ?? Number.POSITIVE_INFINITY;
  if (quota && quota.percent >= stop) {
    throw new SharingRefusal('ERR_SPONSOR_QUOTA_PROTECTED', {
      sponsor_quota_stop_pct: stop,
      current_quota_pct: Math.round(quota.percent),
      retry_after_sec: Math.ceil((quota.resetsAt - owner.clock.now()) / 1000),
    });
  }
  if (isUsedUp(owner, invite)) throw new SharingRefusal('ERR_CAP_EXCEEDED');
  const isEmpty = lent ? quota && quota.percent >= 100 : findObstacle(owner);
  if (isEmpty) throw new SharingRefusal('ERR_SPONSOR_QUOTA_EXCEEDED');
}

/** The model that answers the guest now, as its owner knows it: either may have changed it. */
export function lentChoice({ grant, invite }: Loan, { effort }: ModelSelection): ModelSelection {
  const { instanceId, model: lent, variant } = lentModelOf(invite.terms, grant.model);
  const isSame = lent === invite.terms.lent?.model;
  return {
    instanceId,
    model: lent,
    ...(isSame && variant && { variant }),
    ...(effort && { effort }),
  };
}

/** Whether a bot speaks in a home to which nobody signs in. */
export const withinOf = ({ w, botId }: Pick<Place, 'w' | 'botId'>) =>
  findLoan(w, botId)?.invite.terms.within;

/** Whether a bot works for somebody to whom another person lends it. */
export function isAtGuest({ w, botId }: Pick<Place, 'w' | 'botId'>): boolean {
  const loan = findLoan(w, botId);
  return loan !== undefined && !loan.invite.terms.within;
}

/** What a bot may do in a browser: it runs on the computer of whoever lends the bot. */
export function browserRight(w: Workspace, botId: string): 'act' | 'browse' | null {
  const loan = findLoan(w, botId);
  return loan ? (loan.invite.terms.computer?.browser ?? null) : 'act';
}

/** Whether somebody lends this model to the person. */
export const isLentTo = (w: Workspace, { instanceId, model }: ModelSelection): boolean =>
  grantsOfGuest(w).some(
    ({ id, inviteId }) =>
      lentInstanceOf(id) === instanceId &&
      lentModelOf(readInviteOf(w, inviteId).terms, model).model === model,
  );

/** Refuses a message to a lent bot that could not answer it. */
export function needAnswerable(place: Place): void {
  const loan = findLoan(place.w, place.botId);
  if (!loan) return;
  needLent(loan);
  // On a model of their own guests pay themselves.
  if (isLentModel(selectionOf(place))) needBudget(loan);
}
