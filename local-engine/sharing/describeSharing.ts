import { localeOf, translate } from '../base/texts/language';
import { timeZoneOf } from '../base/texts/timeZone';
import { type Workspace, workspaceOf } from '../context';
import { emailOf } from '../people/authenticator';
import { lentInstanceId } from '../workspaces/bots/lentModelId';
import { findDeclinedRequest } from './accessRequests';
import { type Invite, isClosedToNewGuests } from './botInvites';
import { describeComputerTerms } from './computerTerms';
import {
  type Grant,
  getEndReason,
  getGrantState,
  isRevoked,
  listGrantsOfGuest,
  listGrantsOfInvite,
} from './grants';
import {
  getFirstUse,
  getGrantUsage,
  getInviteUsage,
  getOwnerQuota,
  hasUnpricedUsage,
  isInviteBudgetUsedUp,
} from './inviteBudget';
import { getLentModel } from './lentModel';
import { findLoan } from './loan';
import type { Redeemed } from './redeem';
import type { Terms } from './terms';

const DAY = 24 * 3600_000;

const formatAmount = (amount: number): string => {
  if (amount >= 1e6) return `${+(amount / 1e6).toFixed(3)}M`;
  return amount >= 1000 ? `${+(amount / 1000).toFixed(2)}K` : `${amount}`;
};

function describeCap(w: Workspace, invite: Invite, used: number) {
  const { unit, amount, period, stopPct } = invite.terms.cap;
  const label = unit === 'usd' ? `$${amount}` : `${formatAmount(amount ?? 0)} tokens`;
  return {
    cap_unit: unit,
    cap_amount: amount,
    cap_period: period,
    sponsor_quota_stop_pct: stopPct,
    used_amount: used,
    ...(amount !== null && {
      limit_label: label,
      usage_pct: isInviteBudgetUsedUp(w, invite) ? 100 : (used / amount) * 100,
    }),
  };
}

function describeContents(terms: Terms, chosen?: string) {
  const { history, hasLogs, hasKnowledge, sponsorName, lent } = terms;
  const { models, model, providerLabel } = getLentModel(terms, chosen);
  return {
    routing_mode: lent ? 'sponsor_subscription' : 'managed_pool',
    provider_label: providerLabel,
    model_label: models.find(({ id }) => id === model)?.label ?? model,
    allowed_model_id: model,
    allowed_models: models,
    ...(lent?.family && { locked_provider: lent.family }),
    ...(sponsorName && { sponsor_display_name: sponsorName }),
    history_scope: history,
    include_action_logs: hasLogs,
    include_knowledge: hasKnowledge,
    share_contents_v3: {
      subscription: lent !== undefined,
      history_scope: history,
      action_logs: hasLogs,
      knowledge: hasKnowledge,
    },
  };
}

/**
 * A bot counts as rented only if it is offered to everybody. A bot for chosen people is a gift.
 * So is a bot that a guest kept after a demo, because its owner pays for nothing yet.
 */
const getShareKind = ({ tier, cap }: Terms) =>
  cap.amount !== 0 && tier === 'public_sealed' ? 'rent' : 'gift';

function formatEndDate(w: Workspace, { id, terms }: Invite): string[] {
  const grant = listGrantsOfGuest(w).find(({ inviteId }) => inviteId === id);
  const endsAt = grant ? grant.endsAt : terms.days && w.clock.now() + terms.days * DAY;
  if (!endsAt) return [];
  const locale = { dateStyle: 'long', timeZone: timeZoneOf(w) } as const;
  const day = new Date(endsAt).toLocaleDateString(localeOf(w), locale);
  return [translate(w, 'until {day}', { day })];
}

/** What a person sees before they accept an invite. */
export function describePreview(w: Workspace, invite: Invite) {
  const { terms } = invite;
  return {
    bot_name: terms.name,
    trust_tier: terms.tier,
    ...(terms.sponsorName && { invited_by: terms.sponsorName }),
    summary_lines: [
      ['With the bot', 'Chat', ...formatEndDate(w, invite)].join(' · '),
      // The client recognizes this line. What is lent of the owner's computer is in `computer_scopes`.
      ...(terms.computer ? [] : ['This computer · access off']),
    ],
    cta_label: 'Add bot',
    requires_telegram_confirm: terms.needsTelegram === true,
    ...describeContents(terms),
    ...describeCapForGuest(w, invite, getInviteUsage(w, invite)),
    allow_owner_bridge: terms.computer !== null,
    ...(terms.computer && { computer_scopes: describeComputerTerms(terms.computer) }),
  };
}

/**
 * Returns whether the owner's own usage is known. Only then can guests be stopped before they use
 * up the owner's quota.
 */
const hasKnownQuota = (w: Workspace, { ownerId, botId, terms }: Invite): boolean =>
  terms.lent !== undefined && getOwnerQuota(workspaceOf(w, ownerId), botId) !== undefined;

/**
 * The budget as a guest sees it. It leaves out the percentage at which guests are stopped to
 * protect the owner's quota, if that limit has no effect.
 */
function describeCapForGuest(w: Workspace, invite: Invite, used: number) {
  const cap = describeCap(w, invite, used);
  return hasKnownQuota(w, invite) ? cap : { ...cap, sponsor_quota_stop_pct: null };
}

const inviteUrl = (origin: string, { token }: Invite): string => `${origin}/i/${token}`;

/**
 * Returns when the invite is completely over: its code no longer works, and the access of all
 * guests has ended. Null if one of them has no end. For a guest who has the bot for good, the
 * owner's model counts.
 */
function getLatestEnd({ expiresAt, terms }: Invite, grants: Grant[]): number | null {
  if (terms.cap.endsAt !== undefined) return terms.cap.endsAt;
  const ends = [expiresAt, ...grants.map(({ endsAt }) => endsAt)];
  return ends.some((end) => end === null) ? null : Math.max(...ends.map(Number));
}

/**
 * An invite as its owner sees it: how much the guests have used, but nothing from their
 * conversations.
 */
export function describeInvite(w: Workspace, invite: Invite, origin: string) {
  const { id, code, status, createdAt, botId, terms } = invite;
  const grants = listGrantsOfInvite(w, id);
  const used = getInviteUsage(w, invite);
  const link = inviteUrl(origin, invite);
  return {
    invite_id: id,
    bot_id: botId,
    code,
    invite_url: link,
    short_url: link,
    status,
    trust_tier: terms.tier,
    created_at: createdAt,
    expires_at: getLatestEnd(invite, grants),
    max_redemptions: terms.seats,
    shut_to_new: isClosedToNewGuests(w, invite),
    snapshot: { name: terms.name },
    ...describeContents(terms),
    ...(terms.lent && { sponsor_instance_id: terms.lent.instanceId }),
    ...describeCap(w, invite, used),
    quota_known: hasKnownQuota(w, invite),
    invite_used_amount: used,
    has_unpriced: hasUnpricedUsage(w, invite),
    allow_owner_bridge: terms.computer !== null,
    allow_shared_files: terms.hasFiles,
    ...(terms.computer && { computer_scopes: describeComputerTerms(terms.computer) }),
    grants: grants.map((grant) => ({
      grant_id: grant.id,
      guest_email: emailOf(w, grant.guestId),
      status: grant.status,
      created_at: grant.takenAt,
      expires_at: grant.endsAt,
      used_amount: getGrantUsage(w, invite, grant.id),
    })),
  };
}

const leaseStates = {
  pending: 'pending_confirm',
  active: 'active',
  paused: 'paused',
  ended: 'expired_readonly',
};

export function describeLease(w: Workspace, grant: Grant, invite: Invite) {
  const { terms } = invite;
  const used = getInviteUsage(w, invite);
  const isInDollars = terms.cap.unit === 'usd';
  const cap = describeCapForGuest(w, invite, used);
  const firstUse = getFirstUse(w, grant.id);
  const now = w.clock.now();
  const state = getGrantState(grant, invite, now);
  return {
    lease_id: grant.id,
    grant_id: grant.id,
    invite_id: invite.id,
    // The id with which the guest asks the owner for more time or a larger budget.
    ...(!isRevoked(grant, invite) && { listing_id: grant.id }),
    bot_id: grant.botId,
    status: leaseStates[state],
    ...(state === 'ended' && { ended_by: getEndReason(grant, invite, now) }),
    // The side that has paused the access can resume it.
    ...(grant.status === 'paused' && { paused_by: grant.setBy }),
    expires_at: grant.endsAt,
    share_kind: getShareKind(terms),
    ...describeContents(terms, grant.model),
    sponsor_instance_id: lentInstanceId(grant.id),
    ...cap,
    ...(isInDollars && { budget_cap_usd: terms.cap.amount, budget_used_usd: used }),
    ...('usage_pct' in cap && { budget_pct: cap.usage_pct }),
    ...(firstUse && { first_task_completed_at: firstUse }),
    local_bridge_allowed: terms.computer !== null,
  };
}

export function describeRedeemed(
  w: Workspace,
  { grant, invite, isRepeat, copiedMessages }: Redeemed,
) {
  const { status: _, bot_id, lease_id, ...lease } = describeLease(w, grant, invite);
  const isWaiting = grant.status === 'pending_confirm';
  return {
    ...lease,
    // Only access with an end can be extended.
    ...(invite.terms.days !== null && { lease_id }),
    status: isWaiting ? 'pending_confirm' : 'active',
    ...(!isWaiting && { redeemer_bot_id: bot_id }),
    history_transferred_count: copiedMessages,
    idempotent_replay: isRepeat,
  };
}

interface SharedFields {
  shared?: object;
  refusedRequest?: string;
}

/**
 * Returns what the client gets about the loan of a bot, even after the loan has ended.
 * `refusedRequest` is set if the owner has just declined the guest's request for more.
 */
export function describeSharedBot(w: Workspace, botId: string): SharedFields {
  const loan = findLoan(w, botId);
  if (!loan) return {};
  const { grant, invite } = loan;
  const refusedRequest = findDeclinedRequest(w, grant.id);
  const answer = refusedRequest ? { refusedRequest } : {};
  const { share_kind, budget_cap_usd, budget_used_usd, ...lease } = describeLease(w, grant, invite);
  const money = { cap_usd: budget_cap_usd, used_usd: budget_used_usd };
  const shared = { ...lease, kind: share_kind, ...(budget_cap_usd !== undefined && money) };
  return { shared, ...answer };
}
