import { isDeepStrictEqual } from 'node:util';
import type { MessageRecord, ToolCall } from '../../wire';
import { type OtherVersions, readOtherVersions } from '../../workspaces/threads/earlierVersions';
import { readBranchFrom, readUnansweredMessages } from '../../workspaces/threads/threadContext';
import { requireThread } from '../../workspaces/threads/threads';
import { isInterrupted } from './interruptedCall';
import { shorten } from './shorten';
import type { Turn } from './turn';

type ChangeState = 'done' | 'undone' | 'unclear';

const MAX_CHANGES = 20;
const MAX_INPUT_LENGTH = 300;

const stateTexts: Record<ChangeState, string> = {
  done: '',
  undone: ' (the user has undone this)',
  unclear: ' (cut off: this may have happened or not)',
};

const mutationStates: Record<string, ChangeState> = {
  succeeded: 'done',
  approved: 'unclear',
  in_flight: 'unclear',
  uncertain: 'unclear',
};

/** Returns what has become of the call of a message. Undefined if it has changed nothing. */
function getState(message: MessageRecord, all: MessageRecord[]): ChangeState | undefined {
  const { kind, call, card, mutation, tool, turnId } = message;
  if (mutation) return mutationStates[mutation.state];
  if (card?.autoApplied) return card.undone ? 'undone' : 'done';
  if (kind !== 'activity' || !tool) return undefined;
  if (!tool.ok) return isInterrupted(message) ? 'unclear' : undefined;
  // Some tools post a separate card with the Undo button, which covers all their calls in the turn.
  const isCovered = (one: MessageRecord) =>
    one.turnId === turnId &&
    !one.call &&
    one.card?.undone &&
    (one.card.dataRequest ? call?.name.startsWith('data_') : one.card.tool === call?.name);
  return all.some(isCovered) ? 'undone' : 'done';
}

interface EarlierCall {
  call: ToolCall;
  state: ChangeState;
  output: string;
}

const listCalls = (messages: MessageRecord[]): EarlierCall[] =>
  messages.flatMap((message) => {
    const { call, tool } = message;
    const state = call && getState(message, messages);
    return state ? [{ call, state, output: tool?.output ?? '' }] : [];
  });

const beginnings = {
  edited: 'You have already answered an earlier version of the next message.',
  other: 'You have also worked in another version of this conversation.',
};

/**
 * Describes what the bot changed in other versions of the conversation before a message. Returns an
 * empty string if that was nothing.
 */
export function describeEarlierChanges(
  { isEdited, messages }: OtherVersions,
  isLasting: (call: ToolCall) => boolean,
): string {
  const lines = listCalls(messages)
    .filter(({ call }) => isLasting(call))
    .slice(-MAX_CHANGES)
    .map(({ call: { name, input }, state }) => {
      return `- ${name} ${shorten(JSON.stringify(input), MAX_INPUT_LENGTH)}${stateTexts[state]}`;
    });
  if (lines.length === 0) return '';
  return `${isEdited ? beginnings.edited : beginnings.other} These changes of yours from then are not lost, so repeat one only if the user wants it twice:\n${lines.join('\n')}`;
}

/**
 * Returns the same call from another version of the answer, unless it was undone. Once the bot has
 * made it again in this version, there is none.
 */
export function findEarlierCall({ w, threadId }: Turn, call: ToolCall): EarlierCall | undefined {
  const questions = readUnansweredMessages(w, threadId, requireThread(w, threadId).leafId ?? '');
  const [first] = questions;
  if (!first) return undefined;
  const isSame = ({ name, input }: ToolCall) =>
    name === call.name && isDeepStrictEqual(input, call.input);
  const branch = readBranchFrom(w, threadId, first.id);
  const earlier = [...readOtherVersions(w, threadId, branch).values()];
  const found = listCalls(earlier.flatMap(({ messages }) => messages)).findLast(
    (one) => one.state !== 'undone' && isSame(one.call),
  );
  if (!found) return undefined;
  const isMadeAgain = branch.some(
    ({ kind, call: other }) =>
      kind === 'activity' &&
      other &&
      isSame(other) &&
      // Calls of the same response were written before the model could read the first result.
      other.thought?.answer !== call.thought?.answer,
  );
  return isMadeAgain ? undefined : found;
}
