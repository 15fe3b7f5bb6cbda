import type { Workspace } from '../../context';
import type { MessageRecord } from '../../wire';
import { findMessage } from '../../workspaces/threads/messages';
import { isApprovedCall, type ThreadContext } from '../../workspaces/threads/threadContext';
import { isSaid } from './pendingCalls';

/**
 * The kind of a message that exists only in prompts and tells the model what the user has decided.
 */
export const DECISION = 'decision';

interface DecisionTurn {
  questionId: string;
  /** The turn that continues with the decision, and the message above it. Null until it starts. */
  turnId: string | null;
  afterId: string | null;
  startedAt: number | null;
}

/** Returns the turns of a thread that continue after a decision, those that still wait last. */
const listDecisionTurns = ({ db }: Workspace, threadId: string): DecisionTurn[] =>
  db.all<DecisionTurn>(
    `SELECT * FROM (
      SELECT messageId AS questionId, turns.id AS turnId, afterId, startedAt
        FROM turns JOIN requests ON requests.id = requestId AND requests.threadId = turns.threadId
        WHERE turns.threadId = ?1
      UNION ALL SELECT messageId, NULL, NULL, NULL
        FROM queue JOIN requests ON requests.id = requestId AND requests.threadId = queue.threadId
        WHERE queue.threadId = ?1 AND queue.state = 'waiting'
    ) ORDER BY startedAt IS NULL, startedAt`,
    threadId,
  );

/** Returns a question as it was before the user has decided. */
const reopen = (question: MessageRecord): MessageRecord => {
  const { card, widget, secret, signIn, mutation, ownerAsked } = question;
  return {
    ...question,
    card: card && !ownerAsked ? { ...card, answered: undefined } : undefined,
    widget: widget && { ...widget, settled: undefined },
    secret: secret && { target: secret.target },
    signIn: signIn && {},
    mutation: mutation && { ...mutation, outcome: undefined },
  };
};

const makeNews = (message: MessageRecord, changes: Partial<MessageRecord>): MessageRecord => ({
  ...message,
  kind: DECISION,
  text: '',
  callsBehind: undefined,
  attachments: undefined,
  saidBefore: undefined,
  ...changes,
});

const makeDecision = (question: MessageRecord, turnId: string, at: number): MessageRecord => {
  const { id, name, input } = question.call as NonNullable<MessageRecord['call']>;
  const call = { id, name, input };
  return makeNews(question, { id: `${turnId}.${DECISION}`, turnId, at, call });
};

/** Returns the messages up to `start` whose change the user has undone after it. */
const listUndone = (w: Workspace, threadId: string, start: string | null): MessageRecord[] =>
  w.db
    .all<{ record: string }>(
      `SELECT record FROM requests JOIN messages ON messages.id = messageId
        WHERE messages.threadId = ?1 AND seq <= (SELECT seq FROM messages WHERE id = ?2)
          AND record ->> '$.card.undoneAt' > (SELECT at FROM messages WHERE id = ?2)`,
      threadId,
      start,
    )
    .map(({ record }) => JSON.parse(record));

/**
 * Adds the decisions that the user has made after the model had already read the open question:
 * other messages were written since, or the question was summarized. They follow as something new,
 * as a further call with its result, and the question stays as the model has read it. A change that
 * the user has undone stays too, and a note follows.
 */
export function addLateDecisions(
  w: Workspace,
  threadId: string,
  { branch, from }: Pick<ThreadContext, 'branch' | 'from'>,
): MessageRecord[] {
  const start = (branch[0] ? branch[0].parentId : from) ?? null;
  const turns = new Map(listDecisionTurns(w, threadId).map((turn) => [turn.questionId, turn]));
  const changed = new Map<string, MessageRecord>();
  const decisions = new Map<string, MessageRecord[]>();
  for (const { questionId, turnId, afterId, startedAt } of turns.values()) {
    const index = branch.findIndex(({ id }) => id === questionId);
    const shown = branch[index];
    const end = branch.findIndex(({ id }) => id === afterId);
    const step = branch.findLast(
      ({ kind, call }) => kind === 'activity' && call && call.id === shown?.call?.id,
    );
    if (!turnId || !afterId || (end < 0 && afterId !== start)) {
      // The decision waits for the end of a running turn, or its action was done in another version
      // of the conversation.
      const isElsewhere = shown && !step && (!turnId || isApprovedCall(shown));
      if (isElsewhere) changed.set(questionId, reopen(shown));
      continue;
    }
    // The values of a form are also a message of the user directly above the answer.
    const isForm = ({ id }: MessageRecord) => shown?.widget !== undefined && id === afterId;
    const since = branch.slice(index + 1, end + 1).filter((one) => !isForm(one));
    if (shown && !since.some(isSaid)) continue;
    const question = shown ?? findMessage(w, threadId, questionId);
    if (!question?.call) continue;
    const decision = makeDecision(question, turnId, startedAt ?? question.at);
    decisions.set(afterId, [...(decisions.get(afterId) ?? []), decision]);
    if (shown) changed.set(questionId, reopen(shown));
    // Without its reasoning, the call gets an id of its own.
    if (step) changed.set(step.id, { ...step, call: decision.call });
  }
  const undone = branch.filter(({ card }) => card?.undoneAt !== undefined);
  for (const message of [...listUndone(w, threadId, start), ...undone]) {
    const { id, card } = message;
    const undoneAt = Number(card?.undoneAt);
    const index = Math.max(
      branch.indexOf(message),
      branch.findLastIndex(({ at }) => at <= undoneAt),
    );
    const afterId = branch[index]?.id ?? start ?? '';
    const note = makeNews(message, { id: `${id}.${DECISION}`, call: undefined });
    decisions.set(afterId, [...(decisions.get(afterId) ?? []), note]);
    if (card) changed.set(id, { ...message, card: { ...card, undone: undefined } });
  }
  return [
    ...(decisions.get(start ?? '') ?? []),
    ...branch.flatMap((one) => [changed.get(one.id) ?? one, ...(decisions.get(one.id) ?? [])]),
  ];
}
