import { isNonBlankText, isNumber } from '../../engine/records/coerce';
import type { Invite } from '../../engine/records/invite';
import type { Lease } from '../../engine/records/lease';
import { formatTime } from '../../i18n/formatTime';
import { translate } from '../../i18n/translate';
import { sponsorTokenPresets } from '../limitSettings';
import { formatLimit, limitPeriodText, tokensText } from '../limitTexts';
import { presetById, type SharePreset } from '../presets';

/** What an owner has lent by one link, as the console lists it. */
export interface InviteRow extends Invite {
  name: string;
  preset: SharePreset | undefined;
  /** Of those guests whose time can be made longer. */
  leaseIds: string[];
}

export function listInvites(invites: Invite[], leases: Lease[]): InviteRow[] {
  const leaseOf = new Map(leases.map(({ id, grantId }) => [grantId, id]));
  return invites.map((invite) => {
    const { label, botName, code, grants } = invite;
    const preset = presetById(invite.tier);
    const lasting = preset?.days ? grants.filter(({ isRevoked }) => !isRevoked) : [];
    return {
      ...invite,
      name: [label, botName, code].find(isNonBlankText) ?? translate('Код'),
      preset,
      leaseIds: lasting.flatMap(({ id }) => leaseOf.get(id) ?? []),
    };
  });
}

export const formatDollars = (amount: number): string =>
  `$${Number.isInteger(amount) ? amount : amount.toFixed(2)}`;

export const shortDate = (at: number): string =>
  formatTime(at, { day: '2-digit', month: '2-digit' });

/** In what the budget counts that can be made larger; null where there is no limit. */
export function budgetUnit({ spent, budget }: InviteRow): 'usd' | 'tokens' | null {
  if (budget === null) return null;
  return spent === null ? 'tokens' : 'usd';
}

/** To two digits, as one reads it. */
function roundUp(amount: number): number {
  const unit = 10 ** Math.max(0, Math.floor(Math.log10(amount)) - 1);
  return Math.ceil(amount / unit) * unit;
}

/** By how much a limit can be raised: half as much again, as much again, and twice that. The last answer
 * may have gone beyond the limit, and nobody gets on with less than that. */
export function tokenSteps({ budget, limit }: Pick<InviteRow, 'budget' | 'limit'>): number[] {
  const beyond = Math.max(0, (limit?.used ?? 0) - (budget ?? 0));
  const steps = budget
    ? [0.5, 1, 2].map((part) => part * budget)
    : Object.values(sponsorTokenPresets);
  return steps.map((step) => roundUp(beyond + step));
}

/** What has been spent, of how much, and until when. */
export function describeUse({ spent, hasUnpriced, budget, limit, endsAt }: InviteRow): string {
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

/** What one guest has used of the limit that all share. */
export function describeGuest({ email, used }: Invite['grants'][number], invite: Invite): string {
  const who = email ? maskEmail(email) : translate('Гость');
  const amount = invite.spent === null ? tokensText(used) : formatDollars(used);
  return `${who} · ${amount}`;
}

/** An address that shows only whose it may be. */
export function maskEmail(address: string): string {
  const [name = '', host] = address.split('@');
  return host === undefined ? '•••' : `${name.slice(0, 1)}•••@${host}`;
}
