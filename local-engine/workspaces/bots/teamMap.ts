/*
 * Collects what the bots of an account are doing: turns that run, messages that wait in queues,
 * and tasks handed from one bot to another. Each entry gets a single label to show, taken from a
 * message, a thread title or the names of the two bots. The data is read afresh on each call and
 * nothing is stored.
 */
import type { Workspace } from '../../context';
import { describeQueues } from '../threads/queue';
import { requireThread } from '../threads/threads';
import { toSingleLine } from '../threads/toSingleLine';
import { requireBot } from './bots';

const MAX_HANDOVERS = 50;

/**
 * Returns the title of the thread. The main thread of a bot has no title of its own, so the
 * user's last message is used.
 */
function getThreadTitle(w: Workspace, botId: string, threadId: string): string {
  const { title } = requireThread(w, threadId);
  // Other threads have a title that describes them, so the query below runs just for a main
  // thread.
  if (requireBot(w, botId).threadId !== threadId) return title;
  const request = w.db.first<{ text: string }>(
    `SELECT record ->> '$.text' AS text FROM messages
      WHERE threadId = ? AND record ->> '$.role' = 'user' ORDER BY seq DESC LIMIT 1`,
    threadId,
  );
  // A main thread without a message from the user, or with a blank one, falls back to its stored
  // title.
  return toSingleLine(request?.text ?? '') || title;
}

/** Tasks that bots have given to each other, newest first. */
const listHandovers = (w: Workspace) =>
  w.db
    .all<{ id: string; at: number; from: string; to: string } & Record<string, string | null>>(
      `SELECT part.id, part.createdAt AS at,
          asker.record ->> '$.botName' AS "from", part.record ->> '$.botName' AS "to",
          threads.botId, threads.id AS threadId, threads.title
        FROM jobs AS part
        JOIN jobs AS asker ON asker.id = part.record ->> '$.parentId'
        LEFT JOIN threads ON threads.id = part.record ->> '$.threadId'
        WHERE part.accountId = ? ORDER BY part.createdAt DESC, part.rowid DESC LIMIT ?`,
      w.accountId,
      MAX_HANDOVERS,
    )
    .map(({ title, ...handover }) => ({
      ...handover,
      label: [`${handover.from} → ${handover.to}`, title].filter(Boolean).join(': '),
    }));

export function describeTeamMap(w: Workspace) {
  const running = w.turns.listByAccount(w.accountId).map(({ id, botId, threadId, startedAt }) => ({
    id,
    botId,
    threadId,
    at: startedAt,
    label: getThreadTitle(w, botId, threadId),
  }));
  // Queues are keyed by thread, so the thread is looked up once and its bot and title serve all
  // its items.
  const queued = Object.entries(describeQueues(w)).flatMap(([threadId, items]) => {
    const { botId, title } = requireThread(w, threadId);
    return items.map(({ queueId, text }) => ({
      id: queueId,
      botId,
      threadId,
      label: toSingleLine(text) || title,
    }));
  });
  // Parts of a job without a parent do not appear as handovers, because the join needs an asker.
  // If the thread is gone, the title is null and the label shrinks from `Ida → Otto: Taxes` to
  // `Ida → Otto`.
  return { running, queued, collaborations: listHandovers(w) };
}
