import type { Workspace } from '../../context';
import type { MessageRecord } from '../../wire';

interface StoppedAnswer {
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
  messages: MessageRecord[],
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
