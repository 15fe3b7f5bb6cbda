/*
 * Reports model usage over a range of days, and reads and writes the spend rules and limits of a
 * workspace. Days are read in the time zone of the workspace. Both writing routes answer with the
 * state read again after saving, not with the submitted input.
 */
import { Hono } from 'hono';
import { BadInput } from '../base/http/apiError';
import { readInput } from '../base/http/input';
import { parseDay, startOfDay } from '../base/texts/startOfDay';
import { timeZoneOf } from '../base/texts/timeZone';
import type { ApiEnv } from '../context';
import { reportUsage } from '../integrations/models/modelUsage';
import { describeSpendRules, saveSpendRules } from '../integrations/models/spendCaps';
import { listBots } from '../workspaces/bots/bots';
import { releaseHeldRoutines } from '../workspaces/routines/routines';
import { readLimits, readStoredLimits, saveLimits } from '../workspaces/settings/limits';
import { readSpendRules } from '../workspaces/settings/spendRules';

/**
 * A day that cannot be parsed becomes an error that names the query field, so the report only gets
 * numbers.
 */
function readDay(text: string | undefined, field: string, timeZone: string): number {
  const day = parseDay(text ?? '', timeZone);
  if (day === null) throw new BadInput(field, 'must be a day such as 2026-12-31');
  return day;
}

export const usage = new Hono<ApiEnv>()
  .get('/usage', (c) => {
    const { from, to, groupBy } = c.req.query();
    const timeZone = timeZoneOf(c.var.workspace);
    const start = readDay(from, 'from', timeZone);
    // The range ends where the day after `to` starts, so `to` itself is included: the same day in
    // both fields covers that whole day.
    const end = startOfDay(readDay(to, 'to', timeZone), timeZone, 1);
    // Another value is not an error. It falls back to "bot", and the answer names the grouping
    // that was used.
    const grouping = groupBy === 'model' ? 'model' : 'bot';
    const report = reportUsage(c.var.workspace, { start, end }, grouping);
    return c.json({ from, to, groupBy: grouping, ...report, billing: { currency: 'USD' } });
  })
  .get('/usage/caps', (c) => c.json(describeSpendRules(c.var.workspace)))
  .put('/usage/caps', async (c) => {
    const w = c.var.workspace;
    saveSpendRules(
      w,
      readSpendRules(
        await readInput(c),
        listBots(w).map(({ id }) => id),
      ),
    );
    // Must follow the save, so that held routines are judged by the new rules.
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
