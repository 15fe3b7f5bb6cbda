import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import type { MessageRecord } from '../../wire';

export interface StoppedAnswer {
  turnId: string;
  botId: string;
  text: string;
  at: number;
  /** Id of the message above the answer. */
  afterId: string;
}

/**
 * Returns what bots had written in a thread when they were stopped. These texts are stored with
 * their turns, not as messages.
 */
export const listStoppedAnswers = (
  { db }: Workspace,
  threadId: string,
  messages: Pick<MessageRecord, 'id' | 'turnId'>[],
): StoppedAnswer[] => {
  const lastIds = new Map(messages.map(({ id, turnId }) => [turnId, id]));
  return db
    .all<StoppedAnswer>(
      `SELECT id AS turnId, botId, partialText AS text, endedAt AS at, afterId FROM turns
        WHERE threadId = ? AND state = 'stopped' AND partialText IS NOT NULL ORDER BY endedAt`,
      threadId,
    )
    .map((answer) => ({ ...answer, afterId: lastIds.get(answer.turnId) ?? answer.afterId }));
};

/** Copies a stopped answer into another thread. `afterId` is the id of a message there. */
export function copyStoppedAnswer(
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
