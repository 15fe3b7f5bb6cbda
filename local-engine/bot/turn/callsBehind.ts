import { readBranch } from '../../homes/threads/history';
import type { MessageRecord, ToolCall } from '../../wire';
import type { Turn } from './turn';

/** The calls that wait behind a question and that nobody has run since, by the message that asks. */
export function findLeft(branch: MessageRecord[]): Map<MessageRecord, ToolCall[]> {
  const left = new Map<MessageRecord, ToolCall[]>();
  const known = new Set<string>();
  for (const message of branch.toReversed()) {
    const { call, callsBehind = [] } = message;
    const calls = callsBehind.filter(({ id }) => !known.has(id));
    if (calls.length > 0) left.set(message, calls);
    for (const { id } of call ? [call, ...callsBehind] : callsBehind) known.add(id);
  }
  return left;
}

const isRefused = ({ card, secret, signIn, mutation }: MessageRecord): boolean =>
  card?.answered === 'Deny' ||
  secret?.dismissed === true ||
  signIn?.cancelled === true ||
  mutation?.state === 'denied';

/** Whether the user has agreed. What they choose or write themselves, the model has to read first. */
const isAgreed = (message: MessageRecord): boolean => {
  const { card, secret, signIn, mutation } = message;
  if (card) return card.answered === 'Allow';
  return Boolean(secret ?? signIn ?? mutation) && !isRefused(message);
};

/** What goes on with the answer to a question. Once the user or a bot has said anything else, the model
 * decides anew. */
export function findNext({ w, threadId, id: turnId }: Turn, questionId: string): ToolCall[] {
  const branch = readBranch(w, threadId);
  const place = branch.findIndex(({ id }) => id === questionId);
  const question = branch[place];
  // What the engine itself has to tell, such as a cap, belongs to no turn.
  const isLast = branch
    .slice(place + 1)
    .every(({ role, ...one }) => role === 'bot' && (!one.turnId || one.turnId === turnId));
  return (question && isLast && isAgreed(question) && findLeft(branch).get(question)) || [];
}

function whyNot(question: MessageRecord): string {
  const refuser = question.card?.lentCall ? 'the owner of what it needs' : 'the user';
  if (isRefused(question)) return `${refuser} said no to what came before it`;
  if (isAgreed(question)) return 'the work ended before it';
  return 'the user was asked about something else first';
}

/** A call that was never run, as its model reads of it. */
export function notRun(question: MessageRecord, call: ToolCall): MessageRecord {
  const output = `This was not done, because ${whyNot(question)}. Call it again only if it is still wanted.`;
  const tool = { name: call.name, ok: false, output };
  const { id, at } = question;
  const place = { id: `${id}.${call.id}`, at, parentId: id };
  return { ...place, role: 'bot', kind: 'activity', text: '', tool, call };
}
