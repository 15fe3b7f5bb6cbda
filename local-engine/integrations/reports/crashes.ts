import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { redactReport } from '../../../src/engine/redactReport';
import { RELEASE } from '../../../src/engine/release';
import { newId } from '../../base/ids';

export interface Crash {
  crashId: string;
  occurredAt: string;
  tolvaVersion: string;
  buildNumber: number;
  reasonCode: string;
  summary: string;
  stackTrace: string;
}

const FILE = 'crashes.jsonl';
const MAX_CRASHES = 20;

/** Returns the newest crash first. Incomplete lines are left out. */
export function listCrashes(folder: string): Crash[] {
  const file = join(folder, FILE);
  const lines = existsSync(file) ? readFileSync(file, 'utf8').split('\n') : [];
  return lines.flatMap((line): Crash[] => {
    try {
      return [JSON.parse(line)];
    } catch {
      return [];
    }
  });
}

function writeCrashes(folder: string, crashes: Crash[]): void {
  const lines = crashes.map((crash) => `${JSON.stringify(crash)}\n`);
  writeFileSync(join(folder, FILE), lines.join(''), { mode: 0o600 });
}

/** Records an uncaught error, so that the user can report it. */
export function recordCrash(folder: string, error: unknown): void {
  const { name, message, stack } = error instanceof Error ? error : new Error(String(error));
  const crash: Crash = {
    crashId: newId(),
    occurredAt: new Date().toISOString(),
    tolvaVersion: RELEASE.version,
    buildNumber: RELEASE.build,
    reasonCode: name,
    summary: redactReport(message).slice(0, 300),
    stackTrace: redactReport(stack ?? '').slice(0, 4000),
  };
  try {
    // A crash that repeats is listed only once.
    const others = listCrashes(folder).filter((one) => one.stackTrace !== crash.stackTrace);
    writeCrashes(folder, [crash, ...others].slice(0, MAX_CRASHES));
  } catch {
    // The crash could not be saved. The terminal already shows the original error, and the engine
    // continues.
  }
}

export function deleteCrash(folder: string, crashId: string): boolean {
  const known = listCrashes(folder);
  const left = known.filter((crash) => crash.crashId !== crashId);
  if (left.length === known.length) return false;
  writeCrashes(folder, left);
  return true;
}

/** Returns the latest stack traces, which a report may include. */
export const readCrashLog = (folder: string): string =>
  listCrashes(folder)
    .slice(0, 3)
    .map(({ occurredAt, stackTrace }) => `${occurredAt} ${stackTrace}`)
    .join('\n')
    .slice(0, 6000);
