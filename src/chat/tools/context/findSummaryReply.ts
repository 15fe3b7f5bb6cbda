import type { Message } from '../../../engine/records/types';

export interface SummaryRequest {
  text: string;
  /** A second before the request was sent, in case the engine's clock is slightly behind. */
  sentAt: number;
}

const textKinds = ['', 'message', 'text', 'chat'];
const isFromBot = ({ role }: Message) => role === 'bot';

/** Returns the bot's summary as soon as it is complete. */
export function findSummaryReply(
  messages: Message[],
  { text, sentAt }: SummaryRequest,
  isBusy: boolean,
): string | null {
  const requestIndex = messages.findLastIndex(
    (message) => message.role === 'user' && message.text.trim() === text.trim(),
  );
  const after =
    requestIndex >= 0
      ? messages.slice(requestIndex + 1)
      : messages.filter(({ at }) => (at || 0) >= sentAt);
  const reply = after.find(
    (message) =>
      isFromBot(message) && textKinds.includes(message.kind ?? '') && message.text.trim() !== '',
  );
  if (!reply || (isBusy && reply === after.findLast(isFromBot))) return null;
  return reply.text.trim();
}
