import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { RELEASE } from '../../../src/engine/release';
import { scrubText } from '../../../src/engine/scrubText';
import { type Fields, textIn } from '../../base/http/input';
import { Refusal } from '../../base/http/refusal';
import { newId } from '../../base/ids';
import { patient } from '../../base/patience';
import type { Workspace } from '../../context';
import { crashLog } from './crashes';

/** All that a report may hold, and nothing else. */
const fields = [
  'kind',
  'category',
  'severity',
  'tolvaVersion',
  'buildNumber',
  'engineVersion',
  'webShellTag',
  'platform',
  'arch',
  'description',
  'crashId',
  'reasonCode',
  'summary',
  'stackTrace',
  'contactOptIn',
];
const freeTexts = ['description', 'summary', 'stackTrace'];

const WINDOW = 10 * 60_000;
const MOST = 5;
/** When reports left, by the data folder of their engine. */
const sent = new Map<string, number[]>();

/** The address that takes reports. Without one there are none. */
export function needReceiver({ settings }: Workspace): string {
  if (settings.reportsUrl) return settings.reportsUrl;
  throw new Refusal(404, 'not_available', 'This engine sends no reports.');
}

/** The report as it would leave, to the last character. */
export function makeReport(w: Workspace, sentFields: Fields, mayReadLogs: boolean): Fields {
  const report: Fields = {};
  for (const name of fields) {
    const value = sentFields[name];
    if (typeof value !== 'string' && typeof value !== 'number') continue;
    report[name] = freeTexts.includes(name) ? scrubText(String(value)).slice(0, 4000) : value;
  }
  const tail = mayReadLogs && sentFields.includeTechLogs ? crashLog(w.settings.dataFolder) : '';
  return tail ? { ...report, techLogTail: tail } : report;
}

/** What somebody writes to the makers without a fault to tell of. */
export const makeFeedback = (text: string, source = ''): Fields => ({
  kind: 'feedback',
  source,
  tolvaVersion: RELEASE.version,
  description: scrubText(text),
});

function needPatience({ settings, clock }: Workspace): void {
  const now = clock.now();
  const recent = (sent.get(settings.dataFolder) ?? []).filter((at) => now - at < WINDOW);
  if (recent.length >= MOST) throw new Refusal(429, 'rate_limited', 'Too many reports in a row.');
  sent.set(settings.dataFolder, [...recent, now]);
}

/** The report that told of the same crash. */
function findSent(folder: string, crashId: string): string | undefined {
  if (!crashId) return undefined;
  return readdirSync(folder).find(
    (file) => JSON.parse(readFileSync(join(folder, file), 'utf8')).crashId === crashId,
  );
}

/** Sends a report and keeps it as a file, so that anybody can look up what has left. */
export async function sendReport(w: Workspace, report: Fields) {
  const receiver = needReceiver(w);
  const folder = join(w.settings.dataFolder, 'reports');
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const known = findSent(folder, textIn(report, 'crashId'));
  if (known) return { reportId: known.replace('.json', ''), deduplicated: true };
  needPatience(w);
  const reportId = newId();
  const body = JSON.stringify(report);
  const answer = await fetch(receiver, {
    method: 'POST',
    headers: { 'content-type': 'application/json', 'idempotency-key': reportId },
    body,
    redirect: 'error',
    signal: AbortSignal.timeout(patient(10_000)),
  }).catch(() => null);
  await answer?.body?.cancel();
  if (!answer?.ok) throw new Refusal(502, 'report_rejected', 'The report was not accepted.');
  writeFileSync(join(folder, `${reportId}.json`), body, { mode: 0o600 });
  return { reportId, deduplicated: false };
}
