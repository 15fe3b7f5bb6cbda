import type { Bot, Message } from '../../engine/records/types';

const hasWords = ({ role, text }: Message) => role === 'bot' && text.trim() !== '';

/** How many questions of a thread were answered, and whether the last word is an answer. */
export function countAnswers(messages: Message[]): { answers: number; isLastAnswer: boolean } {
  const spoken = messages.filter(({ kind }) => kind !== 'activity');
  const answers = spoken.filter(({ role }, at) => {
    const next = spoken[at + 1];
    return role === 'user' && next !== undefined && hasWords(next);
  });
  const last = spoken.at(-1);
  return { answers: answers.length, isLastAnswer: last !== undefined && hasWords(last) };
}

/** The main bot has introduced itself, and nobody has answered yet. */
export function isIntroduced(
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
