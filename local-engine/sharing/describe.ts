import { localeOf, phrase } from '../base/words/language';
import { timeZoneOf } from '../base/words/timeZone';
import { type Workspace, workspaceOf } from '../context';
import { lentInstanceOf } from '../homes/bots/lentModel';
import { emailOf } from '../people/authenticator';
import { refusedRequestOf } from './accessRequests';
import { firstUseOf, hasUnpriced, quotaOf, usedByGrant, usedOf } from './budget';
import { describeComputerTerms } from './computerTerms';
import { endedBy, type Grant, grantsOfGuest, grantsOfInvite, isTakenBack, stateOf } from './grants';
import { type Invite, isShutToNew } from './invites';
import { lentModelOf } from './lentModel';
import { findLoan } from './loan';
import type { Redeemed } from './redeem';
import type { Terms } from './terms';

const DAY = 24 * 3600_000;

const inShort = (amount: number): string => {
  if (amount >= 1e6) return `${+(amount / 1e6).toFixed(3)}M`;
  return amount >= 1000 ? `${+(amount / 1000).toFixed(2)}K` : `${amount}`;
};

/** Who is bound to how much, and what of it is used. */
function describeCap({ cap }: Terms, used: number) {
  const { unit, amount, period, stopPct } = cap;
  const label = unit === 'usd' ? `$${amount}` : `${inShort(amount ?? 0)} tokens`;
  return {
    cap_unit: unit,
    cap_amount: amount,
    cap_period: period,
    sponsor_quota_stop_pct: stopPct,
    used_amount: used,
    ...(amount !== null && {
      limit_label: label,
      usage_pct: amount > 0 ? Math.min(100, (used / amount) * 100) : 100,
    }),
  };
}

/** What a share gives, in the words that all screens of it read. */
function describeContents(terms: Terms, chosen?: string) {
  const { history, hasLogs, hasKnowledge, sponsorName, lent } = terms;
  const { models, model, providerLabel } = lentModelOf(terms, chosen);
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

/** Only what is offered to everybody is rented. Whoever was chosen has it as a gift, and whoever has only
 * tried it: there the owner pays for nothing yet. */
const kindOf = ({ tier, cap }: Terms) =>
  cap.amount !== 0 && tier === 'public_sealed' ? 'rent' : 'gift';

const computerLine = ({ computer }: Terms): string =>
  computer ? 'This computer · browser, files' : 'This computer · access off';

/** Until when somebody has the bot who takes the invitation now. */
function sayEnd(w: Workspace, { id, terms }: Invite): string[] {
  const known = grantsOfGuest(w).find(({ inviteId }) => inviteId === id);
  const endsAt = known ? known.endsAt : terms.days && w.clock.now() + terms.days * DAY;
  if (!endsAt) return [];
  const locale = { dateStyle: 'long', timeZone: timeZoneOf(w) } as const;
  const day = new Date(endsAt).toLocaleDateString(localeOf(w), locale);
  return [phrase(w, 'until {day}', { day })];
}

/** What somebody sees before joining. */
export function describePreview(w: Workspace, invite: Invite) {
  const { terms } = invite;
  return {
    bot_name: terms.name,
    trust_tier: terms.tier,
    ...(terms.sponsorName && { invited_by: terms.sponsorName }),
    summary_lines: [
      ['With the bot', 'Chat', ...sayEnd(w, invite)].join(' · '),
      computerLine(terms),
    ],
    cta_label: 'Add bot',
    requires_telegram_confirm: terms.needsTelegram === true,
    ...describeContents(terms),
    ...describeCapForGuest(w, invite, usedOf(w, invite)),
    allow_owner_bridge: terms.computer !== null,
    ...(terms.computer && { computer_scopes: describeComputerTerms(terms.computer) }),
  };
}

/** Whether it is known how much the owner has used of their quota, so that the rest can be protected. */
const knowsQuota = (w: Workspace, { ownerId, botId, terms }: Invite): boolean =>
  terms.lent !== undefined && quotaOf(workspaceOf(w, ownerId), botId) !== undefined;

/** The budget as a guest reads it: no protection is promised where there is none. */
function describeCapForGuest(w: Workspace, invite: Invite, used: number) {
  const cap = describeCap(invite.terms, used);
  return knowsQuota(w, invite) ? cap : { ...cap, sponsor_quota_stop_pct: null };
}

const linkTo = (origin: string, { token }: Invite): string => `${origin}/i/${token}`;

/** The later of the ends that the owner has set: that of the code, or that of a guest. */
function lastEnd({ expiresAt }: Invite, grants: Grant[]): number | null {
  const ends = [expiresAt, ...grants.map(({ endsAt }) => endsAt)];
  return ends.some((end) => end === null) ? null : Math.max(...ends.map(Number));
}

/** An invitation as its owner reads it: sums, and nothing that was said. */
export function describeInvite(w: Workspace, invite: Invite, origin: string) {
  const { id, code, status, createdAt, botId, terms } = invite;
  const grants = grantsOfInvite(w, id);
  const used = usedOf(w, invite);
  const link = linkTo(origin, invite);
  return {
    invite_id: id,
    bot_id: botId,
    code,
    invite_url: link,
    short_url: link,
    status,
    trust_tier: terms.tier,
    created_at: createdAt,
    expires_at: lastEnd(invite, grants),
    max_redemptions: terms.seats,
    shut_to_new: isShutToNew(w, invite),
    snapshot: { name: terms.name },
    ...describeContents(terms),
    ...(terms.lent && { sponsor_instance_id: terms.lent.instanceId }),
    ...describeCap(terms, used),
    quota_known: knowsQuota(w, invite),
    invite_used_amount: used,
    has_unpriced: hasUnpriced(w, invite),
    allow_owner_bridge: terms.computer !== null,
    allow_shared_files: terms.hasFiles,
    ...(terms.computer && { computer_scopes: describeComputerTerms(terms.computer) }),
    grants: grants.map((grant) => ({
      grant_id: grant.id,
      guest_email: emailOf(w, grant.guestId),
      status: grant.status,
      created_at: grant.takenAt,
      expires_at: grant.endsAt,
      used_amount: usedByGrant(w, invite, grant.id),
    })),
  };
}

const leaseStates = {
  pending: 'pending_confirm',
  active: 'active',
  paused: 'paused',
  ended: 'expired_readonly',
};

/** What one guest has, as the guest and the owner read it. */
export function describeLease(w: Workspace, grant: Grant, invite: Invite) {
  const { terms } = invite;
  const used = usedOf(w, invite);
  const isInDollars = terms.cap.unit === 'usd';
  const cap = describeCapForGuest(w, invite, used);
  const firstUse = firstUseOf(w, grant.id);
  const now = w.clock.now();
  const state = stateOf(grant, invite, now);
  return {
    lease_id: grant.id,
    grant_id: grant.id,
    invite_id: invite.id,
    // Under this name the guest asks the owner for more.
    ...(!isTakenBack(grant, invite) && { listing_id: grant.id }),
    bot_id: grant.botId,
    status: leaseStates[state],
    ...(state === 'ended' && { ended_by: endedBy(grant, invite, now) }),
    // Whoever has paused it goes on with a press.
    ...(grant.status === 'paused' && { paused_by: grant.setBy }),
    expires_at: grant.endsAt,
    share_kind: kindOf(terms),
    ...describeContents(terms, grant.model),
    sponsor_instance_id: lentInstanceOf(grant.id),
    ...cap,
    ...(isInDollars && { budget_cap_usd: terms.cap.amount, budget_used_usd: used }),
    ...('usage_pct' in cap && { budget_pct: cap.usage_pct }),
    ...(firstUse && { first_task_completed_at: firstUse }),
    local_bridge_allowed: terms.computer !== null,
  };
}

/** What a guest has just taken. */
export function describeRedeemed(w: Workspace, { grant, invite, isRepeat, copied }: Redeemed) {
  const { status: _, bot_id, lease_id, ...lease } = describeLease(w, grant, invite);
  const isWaiting = grant.status === 'pending_confirm';
  return {
    ...lease,
    // For a time, which can be made longer.
    ...(invite.terms.days !== null && { lease_id }),
    status: isWaiting ? 'pending_confirm' : 'active',
    ...(!isWaiting && { redeemer_bot_id: bot_id }),
    history_transferred_count: copied,
    idempotent_replay: isRepeat,
  };
}

interface SharedFields {
  shared?: object;
  refusedRequest?: string;
}

/** What the record of a bot tells of its loan, also once that has ended, and whether its owner has
 * just refused more. */
export function describeShared(w: Workspace, botId: string): SharedFields {
  const loan = findLoan(w, botId);
  if (!loan) return {};
  const { grant, invite } = loan;
  const refusedRequest = refusedRequestOf(w, grant.id);
  const answer = refusedRequest ? { refusedRequest } : {};
  const { share_kind, budget_cap_usd, budget_used_usd, ...lease } = describeLease(w, grant, invite);
  const money = { cap_usd: budget_cap_usd, used_usd: budget_used_usd };
  const shared = { ...lease, kind: share_kind, ...(budget_cap_usd !== undefined && money) };
  return { shared, ...answer };
}
