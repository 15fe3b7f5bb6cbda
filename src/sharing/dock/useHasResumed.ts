import { useState } from 'react';

/**
 * Whether the owner has unblocked the bot. False again once the guest continues the conversation.
 */
export function useHasResumed(
  botId: string,
  terms: string,
  isBlocked: boolean,
  isBusy: boolean,
): boolean {
  const [blocked, setBlocked] = useState<{ botId: string; terms: string } | null>(null);
  if (isBlocked && blocked?.botId !== botId) setBlocked({ botId, terms });
  if (!isBlocked && isBusy && blocked) setBlocked(null);
  return !isBlocked && blocked?.botId === botId && blocked.terms !== terms;
}
