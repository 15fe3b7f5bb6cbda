import type { Bot, Message } from '../../engine/records/types';

const isTextAnswer = ({ role, text }: Message) => role === 'bot' && text.trim() !== '';

/** Counts the answered questions of a thread, and returns whether the last message is an answer. */
export function countAnswers(messages: Message[]): { answers: number; isLastAnswer: boolean } {
  const textMessages = messages.filter(({ kind }) => kind !== 'activity');
  let answers = 0;
  let hasOpenQuestion = false;
  for (const message of textMessages) {
    if (message.role === 'user') hasOpenQuestion = true;
    else if (hasOpenQuestion && isTextAnswer(message)) {
      answers += 1;
      hasOpenQuestion = false;
    }
  }
  const last = textMessages.at(-1);
  return { answers, isLastAnswer: last !== undefined && isTextAnswer(last) };
}

/**
 * Returns true if the main bot has introduced itself in its main thread and the user has not
 * written yet.
 */
export function hasOnlyIntroduction(
  bot: Pick<Bot, 'mainThreadId' | 'threadId'> | null,
  threadId: string | undefined,
  messages: Message[],
): boolean {
  return (
    threadId !== undefined &&
    threadId === (bot?.mainThreadId ?? bot?.threadId) &&
    messages.length > 0 &&
    messages.length <= 2 &&
    messages.every(({ role }) => role === 'bot')
  );
}
