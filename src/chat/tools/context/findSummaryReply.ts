import type { Message } from '../../../engine/records/types';

export interface SummaryRequest {
  text: string;
  /** A little before the request went out. */
  sentAt: number;
}

const spokenKinds = ['', 'message', 'text', 'chat'];
const isFromBot = ({ role }: Message) => role === 'bot';

/** The bot's answer to the request for a summary, as soon as it can no longer grow. */
export function findSummaryReply(
  messages: Message[],
  { text, sentAt }: SummaryRequest,
  isBusy: boolean,
): string | null {
  const asked = messages.findLastIndex(
    (message) => message.role === 'user' && message.text.trim() === text.trim(),
  );
  const after =
    asked >= 0 ? messages.slice(asked + 1) : messages.filter(({ at }) => (at || 0) >= sentAt);
  const reply = after.find(
    (message) =>
      isFromBot(message) && spokenKinds.includes(message.kind ?? '') && message.text.trim() !== '',
  );
  if (!reply || (isBusy && reply === after.findLast(isFromBot))) return null;
  return reply.text.trim();
}
