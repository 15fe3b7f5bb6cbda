import type { UsageCap } from '../../../src/engine/records/providerTypes';
import { readRecord } from '../../base/database/readRecord';
import { ApiError } from '../../base/http/apiError';
import { asFields } from '../../base/http/input';
import { startOfDay, startOfMonth } from '../../base/texts/startOfDay';
import { workspaceTimeZoneOf } from '../../base/texts/timeZone';
import type { Workspace } from '../../context';
import { listBots } from '../../workspaces/bots/bots';
import {
  CAP_FIELDS,
  type CapField,
  type SpendLimits,
  type SpendRules,
  STOP_RULES,
} from '../../workspaces/settings/spendRules';
import { readUsageSince } from './modelUsage';

const WARN_PERCENT = 80;

/** Stored limits can come from an edited backup, and guests of the account read them too. */
function readLimits(stored: unknown): SpendLimits {
  const limits = asFields(stored);
  const isLimit = (field: CapField) => Number.isFinite(limits[field]) && Number(limits[field]) > 0;
  return Object.fromEntries(CAP_FIELDS.filter(isLimit).map((field) => [field, limits[field]]));
}

export function readSpendRules(w: Workspace): SpendRules {
  const row = w.db.first<{ record: string }>(
    'SELECT record FROM spendRules WHERE accountId = ?',
    w.accountId,
  );
  const { stops, server, bots } = row ? readRecord(row.record) : {};
  return {
    stops: STOP_RULES.find((rule) => rule === stops) ?? 'unattended',
    server: readLimits(server),
    bots: Object.fromEntries(
      Object.entries(asFields(bots)).map(([id, limits]) => [id, readLimits(limits)]),
    ),
  };
}

export function saveSpendRules(w: Workspace, rules: SpendRules): void {
  w.db.run(
    `INSERT INTO spendRules (accountId, record) VALUES (?, ?)
      ON CONFLICT (accountId) DO UPDATE SET record = excluded.record`,
    w.accountId,
    JSON.stringify(rules),
  );
}

/**
 * Returns the limits that apply. Those from the environment variables take precedence over the
 * saved ones.
 */
function readEffectiveRules(w: Workspace): SpendRules {
  const saved = readSpendRules(w);
  const { stops, server } = w.settings.pinnedCaps ?? {};
  return { ...saved, stops: stops ?? saved.stops, server: { ...saved.server, ...server } };
}

function readCap(w: Workspace, field: CapField, limit: number, botId?: string): UsageCap {
  const isDaily = field.startsWith('daily');
  const startOf = isDaily ? startOfDay : startOfMonth;
  const [now, timeZone] = [w.clock.now(), workspaceTimeZoneOf(w)];
  const unit = field.endsWith('Usd') ? 'usd' : 'tokens';
  const used = readUsageSince(w, startOf(now, timeZone), botId)[unit];
  const percent = (used / limit) * 100;
  return {
    id: `${botId ?? 'server'}.${field}`,
    scope: botId ? 'bot' : 'server',
    ...(botId && { botId }),
    period: isDaily ? 'day' : 'month',
    unit,
    limit,
    used,
    percent,
    warn: percent >= WARN_PERCENT,
    reached: used >= limit,
    resetsAt: startOf(now, timeZone, 1),
  };
}

const readCaps = (w: Workspace, limits: SpendLimits = {}, botId?: string): UsageCap[] =>
  CAP_FIELDS.flatMap((field) => {
    const limit = limits[field];
    return limit ? [readCap(w, field, limit, botId)] : [];
  });

function listCaps(w: Workspace): UsageCap[] {
  const { server, bots } = readEffectiveRules(w);
  return [...readCaps(w, server), ...listBots(w).flatMap(({ id }) => readCaps(w, bots[id], id))];
}

export function describeSpendRules(w: Workspace) {
  const { stops: savedStops, server, bots } = readSpendRules(w);
  const pinned = w.settings.pinnedCaps;
  return {
    stops: pinned?.stops ?? savedStops,
    savedStops,
    server,
    bots,
    env: {
      stops: pinned?.stops !== undefined,
      server: Object.keys(pinned?.server ?? {}),
      values: { stops: pinned?.stops, server: pinned?.server ?? {} },
    },
    caps: listCaps(w),
  };
}

export function hasDollarCap(w: Workspace, botId: string): boolean {
  const { server, bots } = readEffectiveRules(w);
  return [server, bots[botId]].some((limits) => limits?.dailyUsd || limits?.monthlyUsd);
}

/**
 * Returns the cap that is closest to its limit, of those that apply to a bot: its own and the
 * server's.
 */
export function findMostUsedCap(w: Workspace, botId: string): UsageCap | undefined {
  const { server, bots } = readEffectiveRules(w);
  return [...readCaps(w, server), ...readCaps(w, bots[botId], botId)].sort(
    (one, other) => other.percent - one.percent,
  )[0];
}

/** Returns the cap that stops a bot now. If there are several, it is the one that resets last. */
export function findBlockingCap(
  w: Workspace,
  botId: string,
  isUnattended: boolean,
): UsageCap | undefined {
  const { stops, server, bots } = readEffectiveRules(w);
  if (stops === 'unattended' && !isUnattended) return undefined;
  return [...readCaps(w, server), ...readCaps(w, bots[botId], botId)]
    .filter(({ reached }) => reached)
    .sort((one, other) => other.resetsAt - one.resetsAt)[0];
}

/**
 * Throws if a cap stops new requests to paid speech services. Dictation and reading aloud belong
 * to no bot, so only the caps for all of Tolva apply to them.
 */
export function requireSpeechWithinCaps(w: Workspace, botId = ''): void {
  if (!findBlockingCap(w, botId, false)) return;
  throw new ApiError(402, 'spend_cap_reached', 'A spending cap is used up.');
}
