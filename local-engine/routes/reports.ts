/*
 * Offers stored crashes to the client, turns one into a report and sends it once the person
 * agrees; written feedback takes the same sending path. One submit route serves both preview and
 * sending, so both payloads come from `createReport`. `canReadLogs` decides whether crashes are
 * listed and is also passed on when a report is built.
 */
import { type Context, Hono } from 'hono';
import { ApiError, notFound } from '../base/http/apiError';
import { readInput } from '../base/http/input';
import type { ApiEnv } from '../context';
import { deleteCrash, listCrashes } from '../integrations/reports/crashes';
import {
  createFeedback,
  createReport,
  requireReportsUrl,
  sendReport,
} from '../integrations/reports/reports';
import { isComputerOwner } from '../people/access';

const LOGS = ['crashes.jsonl'];

/** The log covers the whole engine, not only one account. */
const canReadLogs = ({ var: { workspace, caller } }: Context<ApiEnv>): boolean =>
  isComputerOwner(workspace) && caller.scopes.includes('admin');

export const reports = new Hono<ApiEnv>()
  // The client asks for new crashes whenever it opens. The list is empty if it could not send a
  // report about them.
  .get('/tolva-reports/pending-crashes', (c) => {
    const { dataFolder, reportsUrl } = c.var.workspace.settings;
    const isOffered = reportsUrl && canReadLogs(c);
    return c.json({ ok: true, crashes: isOffered ? listCrashes(dataFolder) : [] });
  })
  .post('/tolva-reports/submit', async (c) => {
    const w = c.var.workspace;
    requireReportsUrl(w);
    const { fields } = await readInput(c);
    const report = createReport(w, fields, canReadLogs(c));
    // Returns before the approval check, so the person can see the payload first. A preview sends
    // nothing and leaves the crash in place.
    if (fields.previewOnly === true) {
      return c.json({ ok: true, payload: report, sourcesRead: report.techLogTail ? LOGS : [] });
    }
    if (fields.optInConfirmed !== true) {
      throw new ApiError(400, 'opt_in_required', "Nothing is sent without the user's approval.");
    }
    const done = await sendReport(w, report);
    // Runs only after `sendReport` has resolved. If sending throws, the crash stays stored and can
    // be submitted again.
    if (report.crashId) deleteCrash(w.settings.dataFolder, String(report.crashId));
    return c.json({ ok: true, ...done });
  })
  .post('/tolva-reports/dismiss/:id', (c) => {
    const { dataFolder } = c.var.workspace.settings;
    if (!deleteCrash(dataFolder, c.req.param('id'))) throw notFound('crash');
    return c.json({ ok: true });
  })
  .post('/feedback', async (c) => {
    const input = await readInput(c);
    const text = input.text('text', { max: 20_000 });
    await sendReport(c.var.workspace, createFeedback(text, input.optionalText('source')));
    return c.json({ ok: true });
  });
