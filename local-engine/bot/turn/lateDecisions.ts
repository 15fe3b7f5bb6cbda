import type { Workspace } from '../../context';
import type { MessageRecord } from '../../wire';
import { findMessage } from '../../workspaces/threads/messages';
import type { ThreadContext } from '../../workspaces/threads/threadContext';
import { DecisionTurns } from './decisionTurns';
import { isSaid } from './pendingCalls';

/**
 * The kind of a message that exists only in prompts and tells the model what the user has decided.
 */
export const DECISION = 'decision';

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

/** Whether nothing was said between a question and the message above the turn that continues it. */
function isDirectlyBelow(
  w: Workspace,
  threadId: string,
  question: MessageRecord,
  afterId: string | null,
): boolean {
  const last = findMessage(w, threadId, afterId ?? '');
  return question.id === (question.widget ? last?.parentId : last?.id);
}

/** Returns the messages up to `start` whose change the user has undone after it. */
const listUndone = (w: Workspace, threadId: string, start: string | null): MessageRecord[] =>
  w.db
    .all<{ record: string }>(
      `SELECT record FROM messages INDEXED BY undoneChanges
        WHERE threadId = ?1 AND instr(record, '"undoneAt":')
          AND seq <= (SELECT seq FROM messages WHERE id = ?2)
          AND record ->> '$.card.undoneAt' > (SELECT at FROM messages WHERE id = ?2)`,
      threadId,
      start,
    )
    .map(({ record }) => JSON.parse(record));

/**
 * Adds the decisions that the user has made after the model had already read the open question:
 * other messages were written since, or the question was summarized. They follow as something new,
 * as a further call with its result, and the question stays as the model has read it. So does a
 * decision that was made in another version of the conversation: it follows the messages that this
 * version had at the time. A change that the user has undone stays too, and a note follows.
 */
export function addLateDecisions(
  w: Workspace,
  threadId: string,
  { branch, from }: Pick<ThreadContext, 'branch' | 'from'>,
): MessageRecord[] {
  const start = (branch[0] ? branch[0].parentId : from) ?? null;
  const startAt = (start && findMessage(w, threadId, start)?.at) || 0;
  const turns = new DecisionTurns(w, threadId, start);
  const places = new Map<string | null, number>(branch.map(({ id }, index) => [id, index]));
  if (start) places.set(start, -1);
  const shownTurns = new Set(branch.map(({ turnId }) => turnId));
  const changed = new Map<string, MessageRecord>();
  const news = new Map<number, MessageRecord[]>();
  const addNews = (place: number, message: MessageRecord) => {
    const parentId = branch[place]?.id ?? start;
    news.set(place, [...(news.get(place) ?? []), { ...message, parentId }]);
  };
  const findPlaceAt = (time: number) => branch.findLastIndex(({ at }) => at <= time);

  for (const turn of turns.list()) {
    const { questionId, turnId, afterId } = turn;
    const index = places.get(questionId) ?? -1;
    const shown = branch[index];
    if (!turnId) {
      // The decision waits for the end of a running turn.
      if (shown) changed.set(questionId, reopen(shown));
      continue;
    }
    const place = places.get(afterId);
    const isHere = shownTurns.has(turnId);
    if (isHere && place === undefined) continue;
    const question = shown ?? findMessage(w, threadId, questionId);
    // What was asked and decided in another version follows with the user's next message.
    if (!question || (!shown && place === undefined && question.at > startAt)) continue;
    const messages = isHere ? [] : turns.readMessages(turnId);
    const at = messages[0]?.at ?? turn.startedAt ?? question.at;
    const isElsewhere = messages.length > 0 || place === undefined;
    if (isElsewhere && at <= startAt) continue;
    const elsewhere = isElsewhere ? turns.readOutcomes(question) : undefined;
    // The values of a form are also a message of the user directly above the answer.
    const isForm = ({ id }: MessageRecord) => question.widget !== undefined && id === afterId;
    const isLate =
      place === undefined
        ? !isDirectlyBelow(w, threadId, question, afterId)
        : branch.slice(index + 1, place + 1).some((one) => isSaid(one) && !isForm(one));
    if (shown && !isLate) {
      if (elsewhere?.length) changed.set(questionId, { ...shown, elsewhere });
      continue;
    }
    if (!question.call) continue;
    const { id, name, input } = question.call;
    const call = { id, name, input };
    const decision = makeNews(question, {
      id: `${turnId}.${DECISION}`,
      turnId,
      at,
      call,
      elsewhere,
    });
    addNews(place ?? Math.max(index, findPlaceAt(at)), decision);
    if (!shown) continue;
    changed.set(questionId, reopen(shown));
    const step = branch.find(
      (one) => one.kind === 'activity' && one.turnId === turnId && one.call?.id === id,
    );
    // Without its reasoning, the call gets an id of its own.
    if (step) changed.set(step.id, { ...step, call });
  }
  const undone = branch.filter(({ card }) => card?.undoneAt !== undefined);
  for (const message of [...listUndone(w, threadId, start), ...undone]) {
    const { id, card } = message;
    const place = Math.max(places.get(id) ?? -1, findPlaceAt(Number(card?.undoneAt)));
    addNews(place, makeNews(message, { id: `${id}.${DECISION}`, call: undefined }));
    if (card) changed.set(id, { ...message, card: { ...card, undone: undefined } });
  }
  return [
    ...(news.get(-1) ?? []),
    ...branch.flatMap((one, index) => [changed.get(one.id) ?? one, ...(news.get(index) ?? [])]),
  ];
}
