import { momentOf } from '../../base/words/timeZone';
import type { Workspace } from '../../context';
import type { Candidate } from './candidates';

const DAY = 24 * 3600_000;
/** What the history of a routine shows stays. */
const SHOWN = 20;
const YOUNG_DAYS = 7;
/** So many are packed at once while nobody notices. */
const TOGETHER = 200;

interface RunRow {
  id: string;
  routineId: string;
  name: string;
  botId: string;
  scheduledFor: number;
  bytes: number;
}

/** Some runs of one routine, which go and come back together. */
export type RunBundle = Candidate & Required<Pick<Candidate, 'runs'>>;

/** Runs that have ended, that no history shows and that nobody went on with. The same all day long, so
 * that a preview holds while others run. */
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
      WHERE place > ${SHOWN} AND scheduledFor < ?2
        AND old.record ->> '$.status' IN ('completed', 'failed', 'cancelled', 'missed')
        AND (threads.id IS NULL OR archivedAt > 0 AND updatedAt <= old.record ->> '$.finishedAt'
          AND threads.record ->> '$.pinned' IS NOT 1 AND threads.record ->> '$.projectId' IS NULL
          AND NOT EXISTS (SELECT 1 FROM requests WHERE threadId = threads.id AND state = 'open'))
      ORDER BY routineId, scheduledFor, old.id`,
    accountId,
    (Math.floor(clock.now() / DAY) - YOUNG_DAYS) * DAY,
  );

export function bundleOldRuns(w: Workspace): RunBundle[] {
  const bundles: (RunBundle & { routineId: string; rows: RunRow[] })[] = [];
  for (const row of listOldRuns(w)) {
    const last = bundles.at(-1);
    if (last?.routineId === row.routineId && last.rows.length < TOGETHER) last.rows.push(row);
    else {
      const { id, botId, routineId } = row;
      bundles.push({ id, botId, routineId, label: '', bytes: 0, runs: [], rows: [row] });
    }
  }
  return bundles.map(({ id, botId, rows }) => {
    const days = [rows[0], rows.at(-1)].map((row) => momentOf(w, row?.scheduledFor ?? 0)[0]);
    return {
      id,
      botId,
      label: `${rows.at(-1)?.name} · ${[...new Set(days)].join(' – ')}`,
      bytes: rows.reduce((sum, row) => sum + row.bytes, 0),
      runs: rows.map((row) => row.id),
    };
  });
}
