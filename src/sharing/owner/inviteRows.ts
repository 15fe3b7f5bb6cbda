import {
  asRecord,
  asSentText,
  collect,
  isFilledText,
  isNumber,
  isRecord,
  nonEmptyText,
  oneOf,
  type RawRecord,
} from '../../engine/records/coerce';
import { formatTime } from '../../i18n/formatTime';
import { translate } from '../../i18n/translate';
import { type LimitRecord, normalizeLimit } from '../limits';
import { formatLimit, limitPeriodText } from '../limitTexts';
import { presetById, type SharePreset } from '../presets';
import { readTime } from './subscriptions';

/** What an owner has lent by one link, as the console lists it. */
export interface Invite {
  id: string;
  name: string;
  botName: string;
  code: string;
  link: string | null;
  preset: SharePreset | undefined;
  status: 'active' | 'paused' | 'revoked';
  endsAt: number | null;
  /** In dollars; null where the limit counts tokens. */
  spent: number | null;
  /** In what the limit counts; null is no limit. */
  budget: number | null;
  limit: LimitRecord | undefined;
  grantIds: string[];
  /** The owner's account that answers the guests; null where the shared pool does. */
  accountId: string | null;
  /** Of those guests whose time can be made longer. */
  leaseIds: string[];
  slug: string | null;
  creatorId: string | null;
}

const numberIn = (...values: unknown[]): number | null => values.find(isNumber) ?? null;

/** What all guests have used, where the engine tells it of each. */
function sumUsed(grants: RawRecord[]): number | undefined {
  const amounts = grants.map((grant) => grant.used_amount);
  return amounts.length > 0 && amounts.every(isNumber)
    ? amounts.reduce((sum, amount) => sum + amount, 0)
    : undefined;
}

function readLimit(row: RawRecord, grants: RawRecord[]): LimitRecord | undefined {
  const { invite_used_amount: used, used_amount: own } = row;
  const cap = numberIn(row.invite_total_cap, row.cap_amount);
  return normalizeLimit({
    ...row,
    ...(cap !== null && { cap_amount: cap }),
    // Nothing is kept of a quota that nobody knows.
    ...(row.quota_known === false && { sponsor_quota_stop_pct: null }),
    used_amount: used ?? own ?? sumUsed(grants),
  });
}

function readInvite(value: unknown, leases: ReadonlyMap<string, string>): Invite | null {
  const row = asRecord(value);
  const id = nonEmptyText(row.invite_id);
  if (!id) return null;
  const grants = collect(row.grants, (grant) => (isRecord(grant) ? grant : null));
  const preset = presetById(row.trust_tier);
  const limit = readLimit(row, grants);
  const isInTokens = limit?.unit === 'tokens' && limit.unitKnown;
  const sum = grants.reduce((all, grant) => all + (numberIn(grant.used_amount) ?? 0), 0);
  const botName = asSentText(asRecord(row.snapshot).name);
  const code = asSentText(row.code);
  const canExtend = preset?.id === 'client_scoped' || preset?.id === 'public_sealed';
  return {
    id,
    name: [row.label, botName, code].find(isFilledText) ?? translate('Код'),
    botName,
    code,
    link: nonEmptyText(row.invite_url) ?? nonEmptyText(row.short_url),
    preset,
    status: oneOf(row.status, ['paused', 'revoked']) ?? 'active',
    endsAt: readTime(row.expires_at),
    spent: isInTokens ? null : (numberIn(row.invite_used_amount) ?? sum),
    budget: numberIn(row.invite_total_cap, row.cap_amount),
    limit,
    grantIds: grants.flatMap(({ grant_id }) => nonEmptyText(grant_id) ?? []),
    accountId:
      row.routing_mode === 'managed_pool'
        ? null
        : (nonEmptyText(row.sponsor_instance_id) ?? nonEmptyText(row.allowed_model_id)),
    leaseIds: canExtend
      ? grants.flatMap((grant) =>
          grant.status === 'revoked' ? [] : (leases.get(String(grant.grant_id)) ?? []),
        )
      : [],
    slug: nonEmptyText(row.listing_slug),
    creatorId: nonEmptyText(row.ref_creator_id),
  };
}

export function readInvites(dashboard: RawRecord, leases: RawRecord): Invite[] {
  const leaseOf = new Map(
    collect(leases.items, (item) => {
      const { grant_id, lease_id } = asRecord(item);
      const leaseId = nonEmptyText(lease_id);
      return leaseId ? ([String(grant_id), leaseId] as const) : null;
    }),
  );
  return collect(dashboard.rows, (row) => readInvite(row, leaseOf));
}

export const formatDollars = (amount: number): string =>
  `$${Number.isInteger(amount) ? amount : amount.toFixed(2)}`;

export const shortDate = (at: number): string =>
  formatTime(at, { day: '2-digit', month: '2-digit' });

/** In what the budget counts that can be made larger; null where there is no limit. */
export function budgetUnit({ spent, budget }: Invite): 'usd' | 'tokens' | null {
  if (budget === null) return null;
  return spent === null ? 'tokens' : 'usd';
}

/** What has been spent, of how much, and until when. */
export function describeUse({ spent, budget, limit, endsAt }: Invite): string {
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
    spent === null && period,
    spent === null && isNumber(stop) && translate('seq85.console_stop', { value0: stop }),
    endsAt !== null && translate('до {value0}', { value0: shortDate(endsAt) }),
  ]
    .filter(Boolean)
    .join(' · ');
}

/** An address that shows only whose it may be. */
export function maskEmail(address: string): string {
  const [name = '', host] = address.split('@');
  return host === undefined ? '•••' : `${name.slice(0, 1)}•••@${host}`;
}
