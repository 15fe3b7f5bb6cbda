import { localDateTimeOf } from '../../base/texts/timeZone';
import type { Workspace } from '../../context';
import type { Candidate } from './cleanUpCandidates';

const DAY = 24 * 3600_000;
/** The history of a routine shows this many runs, so they stay. */
const RUNS_IN_HISTORY = 20;
const MIN_AGE_DAYS = 7;
/** Packing more runs in one step would noticeably block the engine. */
const MAX_BUNDLE_SIZE = 200;

interface RunRow {
  id: string;
  routineId: string;
  name: string;
  botId: string;
  scheduledFor: number;
  bytes: number;
}

/** Runs of one routine that are packed and restored together. */
export type RunBundle = Candidate & Required<Pick<Candidate, 'runs'>>;

/**
 * Returns finished runs that no history shows and whose threads were not used afterwards. The
 * time limit changes only once a day, so that a preview stays valid while other routines run.
 */
const listOldRuns = ({ db, accountId, clock }: Workspace): RunRow[] =>
  db.all<RunRow>(
    `SELECT old.id, routineId, old.record ->> '$.routineName' AS name,
        old.record ->> '$.botId' AS botId, scheduledFor,
        octet_length(old.record) + (SELECT TOTAL(octet_length(record)) FROM messages
          WHERE messages.threadId = old.threadId) AS bytes
      FROM (SELECT *, ROW_NUMBER()
          OVER (PARTITION BY routineId ORDER BY scheduledFor DESC, rowid DESC) AS place
          FROM runs WHERE accountId = ?1) AS old
        LEFT JOIN threads ON threads.id = old.threadId
      WHERE place > ${RUNS_IN_HISTORY} AND scheduledFor < ?2
        AND old.record ->> '$.status' IN ('completed', 'failed', 'cancelled', 'missed')
        AND (threads.id IS NULL OR archivedAt > 0 AND updatedAt <= old.record ->> '$.finishedAt'
          AND threads.record ->> '$.pinned' IS NOT 1 AND threads.record ->> '$.projectId' IS NULL
          AND NOT EXISTS (SELECT 1 FROM requests WHERE threadId = threads.id AND state = 'open'))
      ORDER BY routineId, scheduledFor, old.id`,
    accountId,
    (Math.floor(clock.now() / DAY) - MIN_AGE_DAYS) * DAY,
  );

export function bundleOldRuns(w: Workspace): RunBundle[] {
  const bundles: (RunBundle & { routineId: string; rows: RunRow[] })[] = [];
  for (const row of listOldRuns(w)) {
    const last = bundles.at(-1);
    if (last?.routineId === row.routineId && last.rows.length < MAX_BUNDLE_SIZE)
      last.rows.push(row);
    else {
      const { id, botId, routineId } = row;
      bundles.push({ id, botId, routineId, label: '', bytes: 0, runs: [], rows: [row] });
    }
  }
  return bundles.map(({ id, botId, rows }) => {
    const days = [rows[0], rows.at(-1)].map((row) => localDateTimeOf(w, row?.scheduledFor ?? 0)[0]);
    return {
      id,
      botId,
      label: `${rows.at(-1)?.name} · ${[...new Set(days)].join(' – ')}`,
      bytes: rows.reduce((sum, row) => sum + row.bytes, 0),
      runs: rows.map((row) => row.id),
    };
  });
}
