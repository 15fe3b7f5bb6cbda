import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { redactReport } from '../../../src/engine/redactReport';
import { RELEASE } from '../../../src/engine/release';
import { ApiError } from '../../base/http/apiError';
import { type Fields, getText } from '../../base/http/input';
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import { sendToOperator } from '../sendToOperator';
import { readCrashLog } from './crashes';

/** A report contains only these fields. */
const reportFields = [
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

const RATE_LIMIT_WINDOW_MS = 10 * 60_000;
const MAX_REPORTS = 5;
/** When reports were sent, by data folder. Used to limit their number. */
const sentTimes = new Map<string, number[]>();

/**
 * Returns the address to which reports are sent. Throws if none is configured, which is the
 * default.
 */
export function requireReportsUrl({ settings }: Workspace): string {
  if (settings.reportsUrl) return settings.reportsUrl;
  throw new ApiError(404, 'not_available', 'This engine sends no reports.');
}

/** Returns the report exactly as it will be sent. */
export function createReport(w: Workspace, sentFields: Fields, mayReadLogs: boolean): Fields {
  const report: Fields = {};
  for (const name of reportFields) {
    const value = sentFields[name];
    if (typeof value !== 'string' && typeof value !== 'number') continue;
    report[name] = freeTexts.includes(name) ? redactReport(String(value)).slice(0, 4000) : value;
  }
  const tail = mayReadLogs && sentFields.includeTechLogs ? readCrashLog(w.settings.dataFolder) : '';
  return tail ? { ...report, techLogTail: tail } : report;
}

/** Feedback for the developers, without an error. */
export const createFeedback = (text: string, source = ''): Fields => ({
  kind: 'feedback',
  source,
  tolvaVersion: RELEASE.version,
  description: redactReport(text),
});

function checkRateLimit({ settings, clock }: Workspace): void {
  const now = clock.now();
  const recent = (sentTimes.get(settings.dataFolder) ?? []).filter(
    (at) => now - at < RATE_LIMIT_WINDOW_MS,
  );
  if (recent.length >= MAX_REPORTS)
    throw new ApiError(429, 'rate_limited', 'Too many reports in a row.');
  sentTimes.set(settings.dataFolder, [...recent, now]);
}

/** A report that was cut off, for example by a full disk, counts as none. */
function readCrashId(path: string): unknown {
  try {
    return JSON.parse(readFileSync(path, 'utf8')).crashId;
  } catch {
    return undefined;
  }
}

/** Returns the earlier report of the same crash. */
function findSentReport(folder: string, crashId: string): string | undefined {
  if (!crashId) return undefined;
  return readdirSync(folder).find((file) => readCrashId(join(folder, file)) === crashId);
}

/** Sends a report and stores it as a file, so that the user can see what was sent. */
export async function sendReport(w: Workspace, report: Fields) {
  const url = requireReportsUrl(w);
  const folder = join(w.settings.dataFolder, 'reports');
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const known = findSentReport(folder, getText(report, 'crashId'));
  if (known) return { reportId: known.replace('.json', ''), deduplicated: true };
  checkRateLimit(w);
  const reportId = newId();
  const body = JSON.stringify(report);
  const response = await sendToOperator(url, body, { 'idempotency-key': reportId });
  if (!response?.ok) throw new ApiError(502, 'report_rejected', 'The report was not accepted.');
  writeFileSync(join(folder, `${reportId}.json`), body, { mode: 0o600 });
  return { reportId, deduplicated: false };
}
