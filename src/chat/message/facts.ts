import type { Message } from '../../engine/records/types';
import type { EngineValues, ReasoningEntry } from '../../shell/engineState/types';
import { messageWorkedMs, turnDurations } from '../activity/turns/durations';
import {
  findRetry,
  messageSiblings,
  questionForLastAnswer,
  type Retry,
} from '../tools/messages/branches';
import { stepRuns } from './feedRows';

/** What a message's row shows that only the whole thread can tell. */
export interface MessageFacts {
  run?: Message[] | null;
  workedMs?: number;
  /** What the bot thought before this answer. */
  reasoning?: ReasoningEntry;
  /** The versions of a question that was asked again. */
  versions?: Message[];
  /** The question to ask again for this answer. */
  question?: Message;
  /** How to get an answer after all, where this one failed. */
  retry?: Retry;
  isNewest: boolean;
}

interface ThreadTables {
  durations: Map<string, number>;
  /** The first answer of each turn: the one that shows the turn's reasoning. */
  firstAnswers: Set<string>;
}

const isAnswer = ({ role, kind }: Message) => role === 'bot' && kind === 'text';

const tables = new WeakMap<Message[], ThreadTables>();
function tablesOf(messages: Message[]): ThreadTables {
  const known = tables.get(messages);
  if (known) return known;
  const firstByTurn = new Map<string, string>();
  for (const message of messages) {
    const turn = message.turnId ?? message.id;
    if (isAnswer(message) && !firstByTurn.has(turn)) firstByTurn.set(turn, message.id);
  }
  const made = {
    durations: turnDurations(messages),
    firstAnswers: new Set(firstByTurn.values()),
  };
  tables.set(messages, made);
  return made;
}

type Stored = ReasoningEntry | null;

function reasoningOf({ reasoning, at }: Message, stored: Stored): ReasoningEntry | undefined {
  const text = reasoning ?? stored?.text ?? '';
  if (!text.trim()) return undefined;
  return { ...(stored ?? { startedAt: at, endedAt: at }), text };
}

function isSame(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true;
  if (!one || !other || typeof one !== 'object' || typeof other !== 'object') return false;
  // Messages are compared by identity, lists and the reasoning entry by what they hold.
  if ('id' in one || 'id' in other) return false;
  const names = Object.keys(one);
  return (
    names.length === Object.keys(other).length &&
    names.every((name) =>
      isSame((one as Record<string, unknown>)[name], (other as Record<string, unknown>)[name]),
    )
  );
}

interface Remembered {
  inputs: unknown[];
  facts: MessageFacts;
}
const remembered = new WeakMap<Message, Remembered>();

/**
 * Gives the same object as long as nothing in it changes, whatever else happens in the thread, so
 * that a row can select it from the engine state.
 */
export function messageFacts(
  state: EngineValues,
  message: Message,
  storedReasoning: Stored,
): MessageFacts {
  const { selectedMessages, selectedMessagesAllSeq65, selectedTask, selectedBot } = state;
  const turnStartedAt = selectedTask?.turnStartedAt ?? selectedBot?.turnStartedAt;
  const inputs = [selectedMessages, selectedMessagesAllSeq65, turnStartedAt, storedReasoning];
  const last = remembered.get(message);
  if (last?.inputs.every((input, at) => Object.is(input, inputs[at]))) return last.facts;

  const { durations, firstAnswers } = tablesOf(selectedMessages);
  const isUser = message.role === 'user';
  const fresh: MessageFacts = {
    run: stepRuns(selectedMessages).get(message.id),
    workedMs: messageWorkedMs(message, durations, turnStartedAt),
    reasoning: firstAnswers.has(message.id) ? reasoningOf(message, storedReasoning) : undefined,
    versions: isUser ? messageSiblings(selectedMessagesAllSeq65, message) : undefined,
    question: isUser ? undefined : questionForLastAnswer(selectedMessages, message),
    retry: message.hasFailed ? findRetry(selectedMessages, message) : undefined,
    // What a turn has changed stands below its answer.
    isNewest: selectedMessages.findLast(({ kind }) => kind !== 'digest') === message,
  };
  const facts = last && isSame(last.facts, fresh) ? last.facts : fresh;
  remembered.set(message, { inputs, facts });
  return facts;
}
