import type { UsageCap } from '../../../src/engine/records/providerTypes';
import { homeZoneOf } from '../../base/words/timeZone';
import type { Workspace } from '../../context';
import { listBots } from '../../homes/bots/bots';
import { startOfDay, startOfMonth } from '../../homes/routines/days';
import { usedSince } from './usage';

export const STOP_RULES = ['unattended', 'everything'] as const;
export const CAP_FIELDS = ['dailyUsd', 'monthlyUsd', 'dailyTokens', 'monthlyTokens'] as const;

/** What ends when a cap is used up: automatic work alone, or everything. */
export type StopRule = (typeof STOP_RULES)[number];
type CapField = (typeof CAP_FIELDS)[number];
/** An absent field sets no limit. */
export type SpendLimits = Partial<Record<CapField, number>>;

export interface SpendRules {
  stops: StopRule;
  server: SpendLimits;
  bots: Record<string, SpendLimits>;
}

const WARN_FROM = 80;

export function readSpendRules(w: Workspace): SpendRules {
  const row = w.db.first<{ record: string }>(
    'SELECT record FROM spendRules WHERE accountId = ?',
    w.accountId,
  );
  return { stops: 'unattended', server: {}, bots: {}, ...(row && JSON.parse(row.record)) };
}

export function saveSpendRules(w: Workspace, rules: SpendRules): void {
  w.db.run(
    `INSERT INTO spendRules (accountId, record) VALUES (?, ?)
      ON CONFLICT (accountId) DO UPDATE SET record = excluded.record`,
    w.accountId,
    JSON.stringify(rules),
  );
}

/** What holds: the environment of the engine comes before what was saved. */
function rulesInForce(w: Workspace): SpendRules {
  const saved = readSpendRules(w);
  const { stops, server } = w.settings.pinnedCaps ?? {};
  return { ...saved, stops: stops ?? saved.stops, server: { ...saved.server, ...server } };
}

function readCap(w: Workspace, field: CapField, limit: number, botId?: string): UsageCap {
  const isDaily = field.startsWith('daily');
  const startOf = isDaily ? startOfDay : startOfMonth;
  const [now, timeZone] = [w.clock.now(), homeZoneOf(w)];
  const unit = field.endsWith('Usd') ? 'usd' : 'tokens';
  const used = usedSince(w, startOf(now, timeZone), botId)[unit];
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
    warn: percent >= WARN_FROM,
    reached: used >= limit,
    resetsAt: startOf(now, timeZone, 1),
  };
}

const readCaps = (w: Workspace, limits: SpendLimits = {}, botId?: string): UsageCap[] =>
  CAP_FIELDS.flatMap((field) => {
    const limit = limits[field];
    return limit ? [readCap(w, field, limit, botId)] : [];
  });

/** Every cap in force, with what is used of it. */
function listCaps(w: Workspace): UsageCap[] {
  const { server, bots } = rulesInForce(w);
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

/** Whether a cap in dollars is to hold what a bot spends. */
export function hasDollarCap(w: Workspace, botId: string): boolean {
  const { server, bots } = rulesInForce(w);
  return [server, bots[botId]].some((limits) => limits?.dailyUsd || limits?.monthlyUsd);
}

/** The cap of a bot, or of all bots, of which the most is used. */
export function highestCap(w: Workspace, botId: string): UsageCap | undefined {
  const { server, bots } = rulesInForce(w);
  return [...readCaps(w, server), ...readCaps(w, bots[botId], botId)].sort(
    (one, other) => other.percent - one.percent,
  )[0];
}

/** The cap that keeps a bot from beginning now; of several the one that lasts longest. */
export function findStoppingCap(
  w: Workspace,
  botId: string,
  isUnattended: boolean,
): UsageCap | undefined {
  const { stops, server, bots } = rulesInForce(w);
  if (stops === 'unattended' && !isUnattended) return undefined;
  return [...readCaps(w, server), ...readCaps(w, bots[botId], botId)]
    .filter(({ reached }) => reached)
    .sort((one, other) => other.resetsAt - one.resetsAt)[0];
}
