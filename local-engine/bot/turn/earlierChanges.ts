import { isDeepStrictEqual } from 'node:util';
import type { MessageRecord, ToolCall } from '../../wire';
import { readEarlierVersions } from '../../workspaces/threads/earlierVersions';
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

/**
 * Describes what the bot changed when it answered earlier versions of a message. Returns an empty
 * string if that was nothing.
 */
export function describeEarlierChanges(
  messages: MessageRecord[],
  isLasting: (call: ToolCall) => boolean,
): string {
  const lines = listCalls(messages)
    .filter(({ call }) => isLasting(call))
    .slice(-MAX_CHANGES)
    .map(({ call: { name, input }, state }) => {
      return `- ${name} ${shorten(JSON.stringify(input), MAX_INPUT_LENGTH)}${stateTexts[state]}`;
    });
  if (lines.length === 0) return '';
  return `You have already answered an earlier version of the next message. These changes of yours from then are not lost, so repeat one only if the user wants it twice:\n${lines.join('\n')}`;
}

/**
 * Returns the same call from an earlier version of the answer, unless it was undone. Once the bot
 * has made it again in this version, there is none.
 */
export function findEarlierCall({ w, threadId }: Turn, call: ToolCall): EarlierCall | undefined {
  const questions = readUnansweredMessages(w, threadId, requireThread(w, threadId).leafId ?? '');
  const [first] = questions;
  if (!first) return undefined;
  const isSame = ({ name, input }: ToolCall) =>
    name === call.name && isDeepStrictEqual(input, call.input);
  const earlier = [...readEarlierVersions(w, threadId, questions).values()].flat();
  const found = listCalls(earlier).findLast((one) => one.state !== 'undone' && isSame(one.call));
  if (!found) return undefined;
  const isMadeAgain = readBranchFrom(w, threadId, first.id).some(
    ({ kind, call: other }) =>
      kind === 'activity' &&
      other &&
      isSame(other) &&
      // Calls of the same response were written before the model could read the first result.
      other.thought?.answer !== call.thought?.answer,
  );
  return isMadeAgain ? undefined : found;
}
