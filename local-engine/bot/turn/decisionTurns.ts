import type { Workspace } from '../../context';
import type { MessageRecord } from '../../wire';

/** The latest turn that continues after the user's decision about a question. */
export interface DecisionTurn {
  /** The message with the question. */
  questionId: string;
  /** Null until the turn starts. */
  turnId: string | null;
  /** The message above the turn. */
  afterId: string | null;
  startedAt: number | null;
}

/** The turns of a thread that continue after a decision, in all versions of the conversation. */
export class DecisionTurns {
  private readonly turns: Map<string, DecisionTurn>;

  /** `start` leaves out the turns that had ended before this message. */
  constructor(
    private readonly w: Workspace,
    private readonly threadId: string,
    start: string | null = null,
  ) {
    // The turns are compared by their order, because the clock may have been wrong for a while.
    const turns = w.db.all<DecisionTurn>(
      `SELECT * FROM (
        SELECT messageId AS questionId, turns.id AS turnId, afterId, startedAt, turns.rowid AS place
          FROM turns JOIN requests ON requests.id = requestId AND requests.threadId = turns.threadId
          WHERE turns.threadId = ?1 AND turns.rowid >= IFNULL((
            SELECT rowid FROM turns WHERE id = (
              SELECT turnId FROM (
                SELECT turnId FROM messages
                  WHERE threadId = ?1 AND seq <= (SELECT seq FROM messages WHERE id = ?2)
                  ORDER BY seq DESC LIMIT 100
              ) WHERE turnId IS NOT NULL LIMIT 1
            )
          ), 0)
        UNION ALL SELECT messageId, NULL, NULL, NULL, NULL
          FROM queue JOIN requests ON requests.id = requestId AND requests.threadId = queue.threadId
          WHERE queue.threadId = ?1 AND queue.state = 'waiting'
      ) ORDER BY place IS NULL, place`,
      threadId,
      start,
    );
    this.turns = new Map(turns.map((turn) => [turn.questionId, turn]));
  }

  list = (): DecisionTurn[] => [...this.turns.values()];

  /** Returns the turn that has continued after the decision about a question. */
  findTurnId = (questionId: string): string | undefined =>
    this.turns.get(questionId)?.turnId ?? undefined;

  readMessages = (turnId: string): MessageRecord[] =>
    this.w.db
      .all<{ record: string }>(
        `SELECT record FROM messages INDEXED BY messagesOfTurn
          WHERE turnId = ? AND threadId = ? ORDER BY seq`,
        turnId,
        this.threadId,
      )
      .map(({ record }) => JSON.parse(record));

  /**
   * Returns the steps and cards of a turn, and of the turns that continue after its questions. In an
   * altered backup, a question may continue in its own turn, so each turn is read only once.
   */
  readWork(turnId: string, seen = new Set<string>()): MessageRecord[] {
    if (seen.has(turnId)) return [];
    seen.add(turnId);
    return this.readMessages(turnId).flatMap((one) => {
      const next = one.call && this.findTurnId(one.id);
      return [...(one.call || one.card ? [one] : []), ...(next ? this.readWork(next, seen) : [])];
    });
  }

  /**
   * Returns what has become of the call of a question and of those behind it: the steps with their
   * results, and further questions, each behind the results of its own calls.
   */
  readOutcomes(
    { id, call, callsBehind = [] }: MessageRecord,
    seen = new Set<string>(),
  ): MessageRecord[] {
    const turnId = seen.has(id) ? undefined : this.findTurnId(id);
    seen.add(id);
    const messages = turnId ? this.readMessages(turnId) : [];
    return [...(call ? [call] : []), ...callsBehind].flatMap((one) => {
      // Some model servers reuse a few ids, so a later step can have the same one.
      const found = messages.find((message) => message.call?.id === one.id);
      if (!found) return [];
      return found.kind === 'activity' ? [found] : [...this.readOutcomes(found, seen), found];
    });
  }
}
