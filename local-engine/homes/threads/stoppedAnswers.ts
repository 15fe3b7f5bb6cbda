import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import type { MessageRecord } from '../../wire';

export interface StoppedAnswer {
  turnId: string;
  botId: string;
  text: string;
  at: number;
  /** The message below which it stands. */
  afterId: string;
}

/** What bots had written in a thread when they were stopped. It is no message of its own. */
export const listStopped = (
  { db }: Workspace,
  threadId: string,
  messages: Pick<MessageRecord, 'id' | 'turnId'>[],
): StoppedAnswer[] =>
  db
    .all<StoppedAnswer>(
      `SELECT id AS turnId, botId, partialText AS text, endedAt AS at, afterId FROM turns
        WHERE threadId = ? AND state = 'stopped' AND partialText IS NOT NULL ORDER BY endedAt`,
      threadId,
    )
    .map((answer) => {
      const last = messages.findLast(({ turnId }) => turnId === answer.turnId);
      return { ...answer, afterId: last?.id ?? answer.afterId };
    });

/** Puts a copy of such an answer into another thread, below the copy of its message. */
export function copyStopped(
  { db, accountId }: Workspace,
  threadId: string,
  { botId, text, at, afterId }: Omit<StoppedAnswer, 'turnId'>,
): void {
  db.run(
    `INSERT INTO turns
      (id, accountId, botId, threadId, state, startedAt, endedAt, partialText, afterId)
      VALUES (?, ?, ?, ?, 'stopped', ?, ?, ?, ?)`,
    newId(),
    accountId,
    botId,
    threadId,
    at,
    at,
    text,
    afterId,
  );
}
