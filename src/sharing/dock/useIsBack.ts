import { useState } from 'react';

/** Whether the owner has helped a bot that had stopped. Nobody has to hear it who goes on already. */
export function useIsBack(
  botId: string,
  terms: string,
  isStopped: boolean,
  isBusy: boolean,
): boolean {
  const [stop, setStop] = useState<{ botId: string; terms: string } | null>(null);
  if (isStopped && stop?.botId !== botId) setStop({ botId, terms });
  if (!isStopped && isBusy && stop) setStop(null);
  return !isStopped && stop?.botId === botId && stop.terms !== terms;
}
