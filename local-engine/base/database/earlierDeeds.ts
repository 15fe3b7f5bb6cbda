/*
 * Fits deeds and chats that are already stored to a schema that finds repeated actions by hash.
 * The SQL adds the columns and fills in what it can, then three passes go on through the given
 * database. Chats that begin alike are merged into one family, completed deeds get their hash, and
 * open questions are linked to an earlier deed with the same family and hash. That last pass reads
 * what the other two have stored.
 */
import { hashAction } from '../hashAction';
import type { Database } from './database';

/** An entry of the migrations. `completeEarlierDeeds` completes it, because SQL has no hashes. */
export const earlierDeeds = `
  -- "action" is the hash of what was done. What failed or was undone has none, so it does not count.
  ALTER TABLE deeds ADD COLUMN at INTEGER NOT NULL DEFAULT 0;
  ALTER TABLE deeds ADD COLUMN action TEXT;
  CREATE INDEX deedsByAction ON deeds (family, action) WHERE action IS NOT NULL;
  UPDATE deeds SET at = messages.at FROM messages WHERE messages.id = messageId;
  UPDATE deeds SET what = 'failed' FROM messages WHERE messages.id = messageId AND what = 'done'
    AND json_valid(record) AND record ->> '$.tool.ok' IS 0
    AND record ->> '$.tool.output' NOT LIKE 'This was cut off before its result came.%';

  UPDATE messages SET record = json_set(record, '$.firstAskedAt', first.at) FROM (
      SELECT threadId, parentId, MIN(at) AS at FROM messages
        WHERE json_valid(record) AND record ->> '$.role' = 'user'
        GROUP BY threadId, parentId HAVING COUNT(*) > 1
    ) AS first
    WHERE messages.threadId = first.threadId AND messages.parentId IS first.parentId
      AND messages.at > first.at AND json_valid(record) AND record ->> '$.role' = 'user';
`;

interface Chat {
  id: string;
  family: string;
  /** Identifies the first message, of which a copy keeps the time and the text. */
  start: string;
}

/**
 * Copies were only known by the turns that they had from their original, so some that had none, and
 * copies of these, had families of their own.
 */
function joinFamilies(db: Database): void {
  // Leads from a merged family to the one it went into. A family without an entry stands for
  // itself, which ends the recursion of `resolve`.
  const joined = new Map<string, string>();
  const resolve = (family: string): string => {
    const next = joined.get(family);
    return next === undefined ? family : resolve(next);
  };
  const join = (one: string, other: string) => {
    // Links only the ends of two chains, and never an end to itself: a loop would make `resolve`
    // recurse for ever.
    const [from, to] = [resolve(one), resolve(other)];
    if (from !== to) joined.set(from, to);
  };
  const chats = db.all<Chat>(
    `SELECT threads.id, IFNULL(threads.record ->> '$.family', threads.id) AS family,
        json_array(botId, at, messages.record ->> '$.text') AS start
      FROM threads CROSS JOIN messages ON threadId = threads.id AND parentId IS NULL
      WHERE botId IS NOT NULL AND json_valid(threads.record) AND json_valid(messages.record)
      ORDER BY threads.createdAt, threads.rowid`,
  );
  const starts = new Map<string, string>();
  for (const { id, family, start } of chats) {
    // Say A and B start alike and name no family in their records. A is noted for that start, then
    // B finds A there and `joined` gets B to A, so B resolves to A.
    join(id, family);
    join(family, starts.get(start) ?? family);
    starts.set(start, family);
  }
  // `family` is still the value read before the merge, so chats that keep theirs are not written.
  const strangers = chats.filter(({ id, family }) => resolve(id) !== family);
  for (const { id } of strangers) {
    const sql = "UPDATE threads SET record = json_set(record, '$.family', ?) WHERE id = ?";
    db.run(sql, resolve(id), id);
    db.run('UPDATE deeds SET family = ? WHERE threadId = ?', resolve(id), id);
  }
  // Must follow the updates above, because `noteCopies` finds chats by the family in their
  // records.
  for (const family of new Set(strangers.map(({ id }) => resolve(id)))) noteCopies(db, family);
}

/** Copied messages keep their time, which no two messages of a chat share. */
function noteCopies(db: Database, family: string): void {
  const originals = new Map<number, string>();
  const rows = db.all<{ id: string; at: number; isKnown: number }>(
    `SELECT messages.id, at, messages.record ->> '$.copyOf' IS NOT NULL AS isKnown
      FROM threads CROSS JOIN messages ON threadId = threads.id AND json_valid(messages.record)
      WHERE threads.id = ?1 OR (json_valid(threads.record) AND threads.record ->> '$.family' = ?1)
      ORDER BY messages.seq`,
    family,
  );
  for (const { id, at, isKnown } of rows) {
    // Rows come in the order of `seq`, so the first message with a time counts as the original. If
    // m1 and m7 both have the time 100, m7 gets m1 as `copyOf`, unless it names an original
    // already.
    const original = originals.get(at);
    if (!original) originals.set(at, id);
    else if (!isKnown) {
      const sql = "UPDATE messages SET record = json_set(record, '$.copyOf', ?) WHERE id = ?";
      db.run(sql, original, id);
    }
  }
}

/** The parts of a message that say what it does or asks for. */
const action = "json_object('call', record -> '$.call', 'card', record -> '$.card') AS action";

/**
 * Relies on the SQL above having run: deeds that it set to 'failed' no longer match.
 */
function hashActions(db: Database): void {
  const rows = db.all<{ seq: number; action: string }>(
    `SELECT deeds.seq, ${action} FROM deeds JOIN messages ON messages.id = messageId
      WHERE what = 'done' AND json_valid(record) AND NOT EXISTS (
        SELECT 1 FROM deeds AS undo WHERE undo.messageId = messages.id AND undo.what = 'undone')`,
  );
  for (const { seq, action } of rows)
    db.run('UPDATE deeds SET action = ? WHERE seq = ?', readAction(action), seq);
}

/**
 * `json_object` writes null for a part that the record lacks. It is turned into undefined before
 * hashing.
 */
const readAction = (json: string): string | null => {
  const { call, card } = JSON.parse(json);
  return hashAction({ call: call ?? undefined, card: card ?? undefined });
};

/** Open questions know what had been done when they were written. */
function noteKnownDeeds(db: Database): void {
  const rows = db.all<{ id: string; threadId: string; at: number; action: string }>(
    `SELECT messages.id, messages.threadId, at, ${action}
      FROM requests JOIN messages ON messages.id = messageId
      WHERE state = 'open' AND json_valid(record)`,
  );
  for (const { id, threadId, at, action } of rows) {
    // The newest earlier deed wins. A null action equals nothing in SQL, so such a question finds
    // no deed and its record stays unchanged.
    const known = db.first<{ id: string }>(
      `SELECT deeds.id FROM threads JOIN deeds ON family = IFNULL(record ->> '$.family', threads.id)
        WHERE threads.id = ? AND action = ? AND at < ? ORDER BY deeds.seq DESC LIMIT 1`,
      ...[threadId, readAction(action), at],
    );
    const sql = "UPDATE messages SET record = json_set(record, '$.knownDeed', ?) WHERE id = ?";
    if (known) db.run(sql, known.id, id);
  }
}

export function completeEarlierDeeds(db: Database): void {
  joinFamilies(db);
  hashActions(db);
  noteKnownDeeds(db);
}
