import type { Workspace } from '../../context';
import { inOneLine } from '../threads/oneLine';
import { describeQueues } from '../threads/queue';
import { findThread } from '../threads/threads';
import { findBot } from './bots';

const MOST_HANDOVERS = 50;

/** What a bot works on: the name of the thread, or, as a main thread has none, the last request. */
function nameWork(w: Workspace, botId: string, threadId: string): string {
  const { title } = findThread(w, threadId);
  if (findBot(w, botId).threadId !== threadId) return title;
  const request = w.db.first<{ text: string }>(
    `SELECT record ->> '$.text' AS text FROM messages
      WHERE threadId = ? AND record ->> '$.role' = 'user' ORDER BY seq DESC LIMIT 1`,
    threadId,
  );
  return inOneLine(request?.text ?? '') || title;
}

/** The tasks that bots gave to each other, the last one first. */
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
      MOST_HANDOVERS,
    )
    .map(({ title, ...handover }) => ({
      ...handover,
      label: [`${handover.from} → ${handover.to}`, title].filter(Boolean).join(': '),
    }));

/** What the bots do now, what waits behind it, and what they handed to each other. */
export function describeTeamMap(w: Workspace) {
  const running = w.turns.ofAccount(w.accountId).map(({ id, botId, threadId, startedAt }) => ({
    id,
    botId,
    threadId,
    at: startedAt,
    label: nameWork(w, botId, threadId),
  }));
  const queued = Object.entries(describeQueues(w)).flatMap(([threadId, items]) => {
    const { botId, title } = findThread(w, threadId);
    return items.map(({ queueId, text }) => ({
      id: queueId,
      botId,
      threadId,
      label: inOneLine(text) || title,
    }));
  });
  return { running, queued, collaborations: listHandovers(w) };
}
