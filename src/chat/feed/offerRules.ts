import type { Bot, Message } from '../../engine/records/types';

const hasWords = ({ role, text }: Message) => role === 'bot' && text.trim() !== '';

/** How many questions of a thread were answered, and whether the last word is an answer. */
export function countAnswers(messages: Message[]): { answers: number; isLastAnswer: boolean } {
  const spoken = messages.filter(({ kind }) => kind !== 'activity');
  let answers = 0;
  let isAsked = false;
  for (const message of spoken) {
    if (message.role === 'user') isAsked = true;
    else if (isAsked && hasWords(message)) {
      answers += 1;
      isAsked = false;
    }
  }
  const last = spoken.at(-1);
  return { answers, isLastAnswer: last !== undefined && hasWords(last) };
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
