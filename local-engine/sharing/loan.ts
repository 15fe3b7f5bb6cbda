import { isDeepStrictEqual } from 'node:util';
import { type Workspace, workspaceOf } from '../context';
import type { McpServer } from '../integrations/connectors/mcpServers';
import { type BotThread, modelSelectionOf } from '../integrations/models/modelSelection';
import { findAllowanceProblem } from '../integrations/starter/allowance';
import { isBlocked } from '../people/accountInvites';
import type { ModelSelection } from '../wire';
import { findBot } from '../workspaces/bots/bots';
import { isLentModel, lentInstanceId } from '../workspaces/bots/lentModelId';
import { changeInvite, type Invite, requireInvite } from './botInvites';
import { addAppSetups, hashSetup } from './computerTerms';
import {
  findGrantOfBot,
  type Grant,
  getEndReason,
  getGrantState,
  listGrantsOfGuest,
} from './grants';
import { getOwnerQuota, isInviteBudgetUsedUp } from './inviteBudget';
import { getLentModel } from './lentModel';
import { SharingError } from './sharingErrors';

/** What a bot of a guest borrows from its owner. */
export interface Loan {
  grant: Grant;
  invite: Invite;
  owner: Workspace;
}

/** The original bot in its owner's workspace. */
export const getOriginalBot = ({ owner, invite }: Loan) => ({ w: owner, botId: invite.botId });

export function findLoan(w: Workspace, botId: string): Loan | undefined {
  const grant = findGrantOfBot(w, botId);
  if (!grant) return undefined;
  const invite = requireInvite(w, grant.inviteId);
  return { grant, invite, owner: workspaceOf(w, invite.ownerId) };
}

/** Whether something is still lent by the same invitation. */
export const isSameLoan = (current: Loan | null, loan: Loan): boolean =>
  current?.grant.id === loan.grant.id;

const endTexts = {
  owner: 'The owner has ended your access to this bot. Your conversation is saved.',
  time: 'Your time with this bot is over. Your conversation is saved.',
};
const pauseTexts = {
  owner: 'The owner has paused this bot. You can continue once they resume it.',
  guest: 'You have paused this bot. Resume it, then ask again.',
  ownerBlocked: "The owner of this bot can't use Tolva at the moment, so it is paused.",
};

export function requireActiveLoan({ grant, invite, owner }: Loan): void {
  const now = owner.clock.now();
  const state = getGrantState(grant, invite, now);
  const bot = findBot(owner, invite.botId);
  if (state === 'ended' || !bot) {
    const reason = getEndReason(grant, invite, now);
    const text = reason === 'guest' ? undefined : endTexts[reason];
    throw new SharingError('ERR_LEASE_EXPIRED_READONLY', {}, text);
  }
  if (isBlocked(owner, owner.accountId))
    throw new SharingError('ERR_GRANT_PAUSED', {}, pauseTexts.ownerBlocked);
  if (state === 'active' && !bot.settings.hidden) return;
  const isByGuest = grant.status === 'paused' && grant.setBy === 'guest';
  const pauseText = state === 'pending' ? undefined : pauseTexts[isByGuest ? 'guest' : 'owner'];
  throw new SharingError('ERR_GRANT_PAUSED', {}, pauseText);
}

/** Whether the bot is lent and works now. */
export function isLoanActive(w: Workspace, botId: string): boolean {
  const loan = findLoan(w, botId);
  try {
    if (loan) requireActiveLoan(loan);
    return loan !== undefined;
  } catch (error) {
    if (error instanceof SharingError) return false;
    throw error;
  }
}

export function requireLoanBudget({ invite, owner }: Loan): void {
  const { lent, cap } = invite.terms;
  // Guests on the engine's shared free model do not use the owner's quota.
  const quota = lent && getOwnerQuota(owner, invite.botId);
  const stopPercent = cap.stopPct ?? Number.POSITIVE_INFINITY;
  if (quota && quota.percent >= stopPercent) {
    throw new SharingError('ERR_SPONSOR_QUOTA_PROTECTED', {
      sponsor_quota_stop_pct: stopPercent,
      current_quota_pct: Math.round(quota.percent),
      retry_after_sec: Math.ceil((quota.resetsAt - owner.clock.now()) / 1000),
    });
  }
  if (isInviteBudgetUsedUp(owner, invite)) throw new SharingError('ERR_CAP_EXCEEDED');
  const isQuotaUsedUp = lent ? quota && quota.percent >= 100 : findAllowanceProblem(owner);
  if (isQuotaUsedUp) throw new SharingError('ERR_SPONSOR_QUOTA_EXCEEDED');
}

/**
 * Returns the model that answers the guest now, with its id in the owner's workspace. Both the
 * owner and the guest may have changed it.
 */
export function getLentSelection(
  { grant, invite }: Loan,
  { effort }: ModelSelection,
): ModelSelection {
  const { instanceId, model: lent, variant } = getLentModel(invite.terms, grant.model);
  const isSame = lent === invite.terms.lent?.model;
  return {
    instanceId,
    model: lent,
    ...(isSame && variant && { variant }),
    ...(effort && { effort }),
  };
}

/** Returns "room" or "demo" if the bot was lent into one, and undefined otherwise. */
export const getHostedPlace = ({ w, botId }: Pick<BotThread, 'w' | 'botId'>) =>
  findLoan(w, botId)?.invite.terms.within;

/** Returns whether the bot was lent to a person, and not into a room or a demo. */
export function isLentToGuest({ w, botId }: Pick<BotThread, 'w' | 'botId'>): boolean {
  const loan = findLoan(w, botId);
  return loan !== undefined && !loan.invite.terms.within;
}

/**
 * The browser of a lent bot runs on the owner's computer, so the owner decides what it may do
 * there, and how long. Null means no browser.
 */
export function getBrowserAccess(w: Workspace, botId: string): 'act' | 'browse' | null {
  const loan = findLoan(w, botId);
  if (!loan) return 'act';
  return isLoanActive(w, botId) ? (loan.invite.terms.computer?.browser ?? null) : null;
}

/**
 * Returns a function that tells whether a program is lent. If its owner lets it work elsewhere, or gives its
 * name to another one, it is not, until they lend it again.
 */
export function findLentApps({ owner, invite }: Loan): (server: McpServer) => boolean {
  const { terms } = requireInvite(owner, invite.id);
  const computer = terms.computer && addAppSetups(owner, terms.computer);
  if (!isDeepStrictEqual(computer, terms.computer))
    changeInvite(owner, invite, { terms: { ...terms, computer } });
  return (server) => computer?.appSetups?.[server.name.toLowerCase()] === hashSetup(owner, server);
}

export const isModelLentTo = (w: Workspace, { instanceId, model }: ModelSelection): boolean =>
  listGrantsOfGuest(w).some(
    ({ id, inviteId }) =>
      lentInstanceId(id) === instanceId &&
      getLentModel(requireInvite(w, inviteId).terms, model).model === model,
  );

/** Throws if a lent bot could not answer a message now. Other bots always pass. */
export function requireAnswerable(scope: BotThread): void {
  const loan = findLoan(scope.w, scope.botId);
  if (!loan) return;
  requireActiveLoan(loan);
  // Guests who use a model of their own pay for it themselves.
  if (isLentModel(modelSelectionOf(scope))) requireLoanBudget(loan);
}
