import { type Context, Hono } from 'hono';
import { readInput } from '../base/http/input';
import { notFound, Refusal } from '../base/http/refusal';
import type { ApiEnv } from '../context';
import { ownsComputer } from '../people/access';
import { forgetCrash, listCrashes } from '../reach/reports/crashes';
import { makeFeedback, makeReport, needReceiver, sendReport } from '../reach/reports/reports';

const LOGS = ['crashes.jsonl'];

/** The log tells of the whole engine, not of one account. */
const mayReadLogs = ({ var: { workspace, caller } }: Context<ApiEnv>): boolean =>
  ownsComputer(workspace) && caller.scopes.includes('admin');

export const reports = new Hono<ApiEnv>()
  // Every page asks this when it opens. Who could not send a report is offered none.
  .get('/tolva-reports/pending-crashes', (c) => {
    const { dataFolder, reportsUrl } = c.var.workspace.settings;
    const isOffered = reportsUrl && mayReadLogs(c);
    return c.json({ ok: true, crashes: isOffered ? listCrashes(dataFolder) : [] });
  })
  .post('/tolva-reports/submit', async (c) => {
    const w = c.var.workspace;
    needReceiver(w);
    const { fields } = await readInput(c);
    const report = makeReport(w, fields, mayReadLogs(c));
    if (fields.previewOnly === true) {
      return c.json({ ok: true, payload: report, sourcesRead: report.techLogTail ? LOGS : [] });
    }
    if (fields.optInConfirmed !== true) {
      throw new Refusal(400, 'opt_in_required', 'Nothing is sent without a yes.');
    }
    const done = await sendReport(w, report);
    if (report.crashId) forgetCrash(w.settings.dataFolder, String(report.crashId));
    return c.json({ ok: true, ...done });
  })
  .post('/tolva-reports/dismiss/:id', (c) => {
    const { dataFolder } = c.var.workspace.settings;
    if (!forgetCrash(dataFolder, c.req.param('id'))) throw notFound('crash');
    return c.json({ ok: true });
  })
  .post('/feedback', async (c) => {
    const input = await readInput(c);
    const text = input.text('text', { max: 20_000 });
    await sendReport(c.var.workspace, makeFeedback(text, input.optionalText('source')));
    return c.json({ ok: true });
  });
