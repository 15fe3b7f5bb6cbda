import { Hono } from 'hono';
import { BadInput } from '../base/http/apiError';
import { type Input, readInput } from '../base/http/input';
import { parseDay, startOfDay } from '../base/texts/startOfDay';
import { timeZoneOf } from '../base/texts/timeZone';
import type { ApiEnv, Workspace } from '../context';
import { reportUsage } from '../integrations/models/modelUsage';
import {
  CAP_FIELDS,
  describeSpendRules,
  type SpendLimits,
  type SpendRules,
  STOP_RULES,
  saveSpendRules,
} from '../integrations/models/spendCaps';
import { listBots } from '../workspaces/bots/bots';
import { releaseHeldRoutines } from '../workspaces/routines/routines';
import { type Limits, readStoredLimits, saveLimits } from '../workspaces/settings/limits';
import { readSentFields } from '../workspaces/settings/settingsInput';

function readDay(text: string | undefined, field: string, timeZone: string): number {
  const day = parseDay(text ?? '', timeZone);
  if (day === null) throw new BadInput(field, 'must be a day such as 2026-12-31');
  return day;
}

function readSpendLimits(input: Input | undefined): SpendLimits {
  const limits: SpendLimits = {};
  if (!input) return limits;
  for (const field of CAP_FIELDS) {
    const limit = input.optionalNumber(field);
    if (!limit) continue;
    if (field.endsWith('Tokens') && !Number.isInteger(limit)) {
      throw input.bad(field, 'must be a whole number');
    }
    limits[field] = limit;
  }
  return limits;
}

/** Settings for deleted bots are ignored. */
function readSpendRules(w: Workspace, input: Input): SpendRules {
  const bots = input.record('bots');
  const limited = listBots(w).flatMap(({ id }) => {
    const limits = readSpendLimits(bots.optionalRecord(id));
    return Object.keys(limits).length > 0 ? [[id, limits] as const] : [];
  });
  return {
    stops: input.oneOf('stops', STOP_RULES),
    server: readSpendLimits(input.record('server')),
    bots: Object.fromEntries(limited),
  };
}

const readLimits = (input: Input): Partial<Limits> => {
  const count = (field: string): number => {
    const value = input.number(field, 1);
    if (!Number.isInteger(value)) throw input.bad(field, 'must be a whole number');
    return value;
  };
  return readSentFields<Limits>(input, {
    maxBots: count,
    excludeArchivedBots: (field) => input.flag(field),
    fileStorageGb: count,
    maxFileSizeMb: count,
    maxMcpServers: count,
    maxSections: count,
    maxRunningTurns: count,
  });
};

export const usage = new Hono<ApiEnv>()
  .get('/usage', (c) => {
    const { from, to, groupBy } = c.req.query();
    const timeZone = timeZoneOf(c.var.workspace);
    const start = readDay(from, 'from', timeZone);
    const end = startOfDay(readDay(to, 'to', timeZone), timeZone, 1);
    const grouping = groupBy === 'model' ? 'model' : 'bot';
    const report = reportUsage(c.var.workspace, { start, end }, grouping);
    return c.json({ from, to, groupBy: grouping, ...report, billing: { currency: 'USD' } });
  })
  .get('/usage/caps', (c) => c.json(describeSpendRules(c.var.workspace)))
  .put('/usage/caps', async (c) => {
    const w = c.var.workspace;
    saveSpendRules(w, readSpendRules(w, await readInput(c)));
    releaseHeldRoutines(w);
    return c.json(describeSpendRules(w));
  })
  // Only subscription accounts have usage windows, and this engine cannot connect any.
  .get('/plan-usage', (c) => c.json({ accounts: [], checkedAt: c.var.workspace.clock.now() }))
  .get('/tolva-limits', (c) => c.json({ limits: readStoredLimits(c.var.workspace) }))
  .patch('/tolva-limits', async (c) => {
    const w = c.var.workspace;
    saveLimits(w, readLimits(await readInput(c)));
    return c.json({ limits: readStoredLimits(w) });
  });
