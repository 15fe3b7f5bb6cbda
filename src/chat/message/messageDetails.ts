import type { Message } from '../../engine/records/types';
import type { EngineValues, ReasoningEntry } from '../../shell/engineState/types';
import { messageWorkedMs, turnDurations } from '../activity/turnActivity/durations';
import {
  findRetry,
  messageSiblings,
  questionForLastAnswer,
  type Retry,
} from '../tools/messages/branches';
import { getStepGroups } from './feedRows';

/** The data of a message row that depends on the rest of the thread. */
export interface MessageDetails {
  run?: Message[] | null;
  workedMs?: number;
  /** The reasoning before this answer. */
  reasoning?: ReasoningEntry;
  /** All versions of an edited question. */
  versions?: Message[];
  /** The question that the "regenerate" button of this answer asks again. */
  question?: Message;
  /** How to repeat the question if this answer has failed. */
  retry?: Retry;
  isNewest: boolean;
}

interface ThreadLookups {
  durations: Map<string, number>;
  /** The ids of the first answer of each turn. These answers show the reasoning of their turn. */
  firstAnswers: Set<string>;
}

const isAnswer = ({ role, kind }: Message) => role === 'bot' && kind === 'text';

const lookupsByThread = new WeakMap<Message[], ThreadLookups>();
function getThreadLookups(messages: Message[]): ThreadLookups {
  const cached = lookupsByThread.get(messages);
  if (cached) return cached;
  const firstByTurn = new Map<string, string>();
  for (const message of messages) {
    const turn = message.turnId ?? message.id;
    if (isAnswer(message) && !firstByTurn.has(turn)) firstByTurn.set(turn, message.id);
  }
  const lookups = {
    durations: turnDurations(messages),
    firstAnswers: new Set(firstByTurn.values()),
  };
  lookupsByThread.set(messages, lookups);
  return lookups;
}

type Stored = ReasoningEntry | null;

function mergeReasoning({ reasoning, at }: Message, stored: Stored): ReasoningEntry | undefined {
  const text = reasoning ?? stored?.text ?? '';
  if (!text.trim()) return undefined;
  return { ...(stored ?? { startedAt: at, endedAt: at }), text };
}

function isEqual(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true;
  if (!one || !other || typeof one !== 'object' || typeof other !== 'object') return false;
  // Messages are compared by identity, lists and reasoning entries by content.
  if ('id' in one || 'id' in other) return false;
  const names = Object.keys(one);
  return (
    names.length === Object.keys(other).length &&
    names.every((name) =>
      isEqual((one as Record<string, unknown>)[name], (other as Record<string, unknown>)[name]),
    )
  );
}

interface CachedDetails {
  inputs: unknown[];
  details: MessageDetails;
}
const detailsCache = new WeakMap<Message, CachedDetails>();

/**
 * Returns the same object until its content changes, so that a row can select it from the engine
 * state without needless renders.
 */
export function getMessageDetails(
  state: EngineValues,
  message: Message,
  storedReasoning: Stored,
): MessageDetails {
  const { selectedMessages, selectedMessagesAllSeq65, selectedTask, selectedBot } = state;
  const turnStartedAt = selectedTask?.turnStartedAt ?? selectedBot?.turnStartedAt;
  const inputs = [selectedMessages, selectedMessagesAllSeq65, turnStartedAt, storedReasoning];
  const cached = detailsCache.get(message);
  if (cached?.inputs.every((input, at) => Object.is(input, inputs[at]))) return cached.details;

  const { durations, firstAnswers } = getThreadLookups(selectedMessages);
  const isUser = message.role === 'user';
  const newDetails: MessageDetails = {
    run: getStepGroups(selectedMessages).get(message.id),
    workedMs: messageWorkedMs(message, durations, turnStartedAt),
    reasoning: firstAnswers.has(message.id) ? mergeReasoning(message, storedReasoning) : undefined,
    versions: isUser ? messageSiblings(selectedMessagesAllSeq65, message) : undefined,
    question: isUser ? undefined : questionForLastAnswer(selectedMessages, message),
    retry: message.hasFailed ? findRetry(selectedMessages, message) : undefined,
    // A digest of changes may follow the newest answer.
    isNewest: selectedMessages.findLast(({ kind }) => kind !== 'digest') === message,
  };
  const details = cached && isEqual(cached.details, newDetails) ? cached.details : newDetails;
  detailsCache.set(message, { inputs, details });
  return details;
}
