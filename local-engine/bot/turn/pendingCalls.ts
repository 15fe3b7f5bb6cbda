import type { MessageRecord, ToolCall } from '../../wire';
import { readBranchFrom } from '../../workspaces/threads/threadContext';
import type { Turn } from './turn';

/**
 * Returns the tool calls that wait for a decision of the user and have not run since. The key is
 * the message with the question.
 */
export function findPendingCalls(branch: MessageRecord[]): Map<MessageRecord, ToolCall[]> {
  const pending = new Map<MessageRecord, ToolCall[]>();
  const handledIds = new Set<string>();
  for (const message of branch.toReversed()) {
    const { call, callsBehind = [] } = message;
    const calls = callsBehind.filter(({ id }) => !handledIds.has(id));
    if (calls.length > 0) pending.set(message, calls);
    for (const { id } of call ? [call, ...callsBehind] : callsBehind) handledIds.add(id);
  }
  return pending;
}

const isRefused = ({ card, secret, signIn, mutation }: MessageRecord): boolean =>
  card?.answered === 'Deny' ||
  secret?.dismissed === true ||
  signIn?.cancelled === true ||
  mutation?.state === 'denied';

/**
 * Returns whether the user has approved the action. Answers with content, such as a chosen
 * option, do not count: the model has to read them first.
 */
const isApproved = (message: MessageRecord): boolean => {
  const { card, secret, signIn, mutation } = message;
  if (card) return card.answered === 'Allow';
  return Boolean(secret ?? signIn ?? mutation) && !isRefused(message);
};

/**
 * Whether a person or a bot has written the message. Messages of the engine itself, such as a
 * notice about a spending cap, have no turn id and do not count.
 */
export const isSaid = ({ role, turnId }: MessageRecord): boolean =>
  role === 'user' || turnId !== undefined;

/**
 * Returns the calls that continue after a decision. Empty if the model has read the open question,
 * or if anything else was said since: the model then decides again.
 */
export function findCallsToResume(
  { w, threadId, id: turnId }: Turn,
  questionId: string,
): ToolCall[] {
  const branch = readBranchFrom(w, threadId, questionId);
  const [question, ...since] = branch;
  const isLast = !since.some((one) => isSaid(one) && one.turnId !== turnId);
  return (
    (question?.heardBy &&
      isLast &&
      isApproved(question) &&
      findPendingCalls(branch).get(question)) ||
    []
  );
}

function getSkipReason(question: MessageRecord): string {
  const refuser = question.card?.lentCall ? 'the owner of what it needs' : 'the user';
  const { heardBy } = question;
  if (heardBy && isRefused(question)) return `${refuser} said no to what came before it`;
  if (heardBy && isApproved(question)) return 'the work ended before it';
  return 'the user was asked about something else first';
}

/** Returns the result that the model reads for a call that never ran. */
export function makeSkippedCall(question: MessageRecord, call: ToolCall): MessageRecord {
  const output = `This was not done, because ${getSkipReason(question)}. Call it again only if it is still wanted.`;
  const tool = { name: call.name, ok: false, output };
  const { id, at } = question;
  const base = { id: `${id}.${call.id}`, at, parentId: id };
  return { ...base, role: 'bot', kind: 'activity', text: '', tool, call };
}
