import { isNonBlankText, isNumber } from '../../engine/records/coerce';
import type { Invite } from '../../engine/records/invite';
import type { Lease } from '../../engine/records/lease';
import { formatTime } from '../../i18n/formatTime';
import { translate } from '../../i18n/translate';
import { sponsorTokenPresets } from '../limitSettings';
import { mergeLimits } from '../limits';
import { formatLimit, formatTokenAmount, limitPeriodText } from '../limitTexts';
import { presetById, type SharePreset } from '../sharePresets';

interface ExtendableLease {
  id: string;
  endsAt: number | null;
}

/** An invite as the access console lists it. */
export interface InviteRow extends Invite {
  name: string;
  preset: SharePreset | undefined;
  /** The leases of the guests whose access can be extended. */
  leases: ExtendableLease[];
}

export function buildInviteRows(invites: Invite[], leases: Lease[]): InviteRow[] {
  const leaseByGrant = new Map(
    leases.flatMap(({ id, grantId, endsAt }) => (id ? [[grantId, { id, endsAt }] as const] : [])),
  );
  return invites.map((invite) => {
    const { label, botName, code, grants } = invite;
    const preset = presetById(invite.tier);
    const extendableGrants = preset?.days ? grants.filter(({ isRevoked }) => !isRevoked) : [];
    return {
      ...invite,
      name: [label, botName, code].find(isNonBlankText) ?? translate('Код'),
      preset,
      leases: extendableGrants.flatMap(({ id }) => leaseByGrant.get(id) ?? []),
    };
  });
}

/**
 * Returns the idempotency key of a top-up. It contains the budget that the owner sees, so that a
 * top-up counts once if its answer was lost and the owner repeats it, also in a second window that
 * still shows the old budget.
 */
export const topUpKey = ({ id, budget }: InviteRow, amount: number): string =>
  `top-up ${id} ${budget} ${amount}`;

/** Like `topUpKey()`, with the end date that the owner sees. */
export const extensionKey = ({ id, endsAt }: ExtendableLease): string => `extend ${id} ${endsAt}`;

/** Returns what a top-up changes. */
export function raiseBudget({ budget, limit }: InviteRow, amount: number): Partial<InviteRow> {
  const cap = (budget ?? 0) + amount;
  return {
    budget: cap,
    limit: limit && mergeLimits(limit, { unit: limit.unit, unitKnown: limit.unitKnown, cap }),
  };
}

/** Returns what 30 more days change. */
export function extendAccess({ endsAt, leases }: InviteRow): Partial<InviteRow> {
  const extend = (end: number | null) => end && Math.max(end, Date.now()) + 30 * 24 * 3600_000;
  return {
    endsAt: extend(endsAt),
    leases: leases.map((lease) => ({ ...lease, endsAt: extend(lease.endsAt) })),
  };
}

export const formatDollars = (amount: number): string =>
  `$${Number.isInteger(amount) ? amount : amount.toFixed(2)}`;

export const shortDate = (at: number): string =>
  formatTime(at, { day: '2-digit', month: '2-digit' });

/** Returns the unit in which the budget can be raised, or null if there is no limit. */
export function budgetUnit({ spent, budget }: InviteRow): 'usd' | 'tokens' | null {
  if (budget === null) return null;
  return spent === null ? 'tokens' : 'usd';
}

/** Rounds up to two significant digits. */
function roundUp(amount: number): number {
  const unit = 10 ** Math.max(0, Math.floor(Math.log10(amount)) - 1);
  return Math.ceil(amount / unit) * unit;
}

/**
 * Returns the amounts that can be added to a limit: 50, 100 and 200 % of it. The last answer may
 * have exceeded the limit, so the excess is added to each amount.
 */
export function getTokenTopUps({ budget, limit }: Pick<InviteRow, 'budget' | 'limit'>): number[] {
  const overrun = Math.max(0, (limit?.used ?? 0) - (budget ?? 0));
  const steps = budget
    ? [0.5, 1, 2].map((part) => part * budget)
    : Object.values(sponsorTokenPresets);
  return steps.map((step) => roundUp(overrun + step));
}

/** Formats the used amount, the limit and the end date. */
export function describeUsage({ spent, hasUnpriced, budget, limit, endsAt }: InviteRow): string {
  const period = limitPeriodText(limit?.period);
  const stop = limit?.stopPct;
  const cost = () => {
    if (spent === null) return translate('расход {value0}', { value0: formatLimit(limit) ?? '' });
    const value0 = formatDollars(spent);
    return budget === null
      ? translate('расход {value0}', { value0 })
      : translate('расход {value0} / {value1}', { value0, value1: formatDollars(budget) });
  };
  return [
    cost(),
    spent !== null && hasUnpriced && translate('цена неизвестна'),
    spent === null && period,
    spent === null && isNumber(stop) && translate('seq85.console_stop', { value0: stop }),
    endsAt !== null && translate('до {value0}', { value0: shortDate(endsAt) }),
  ]
    .filter(Boolean)
    .join(' · ');
}

/**
 * Formats what one guest has used. The limit is not repeated, because all guests of an invite
 * share it.
 */
export function describeGuestUsage(
  { email, used }: Invite['grants'][number],
  invite: Invite,
): string {
  const who = email ? maskEmail(email) : translate('Гость');
  const amount = invite.spent === null ? formatTokenAmount(used) : formatDollars(used);
  return `${who} · ${amount}`;
}

/** Hides most of an e-mail address. Its owner can still be recognized. */
export function maskEmail(address: string): string {
  const [name = '', host] = address.split('@');
  return host === undefined ? '•••' : `${name.slice(0, 1)}•••@${host}`;
}
