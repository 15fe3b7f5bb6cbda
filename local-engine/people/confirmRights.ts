import type { Context } from 'hono';
import type { ApiEnv } from '../context';
import { needStepUp } from './passkeyTokens';

/** Whether a bot in this mode works without asking. */
export const isFree = (mode: string | undefined): boolean => mode === 'auto' || mode === 'full';

/** A bot that shall no longer ask is confirmed in the same way as one that gets all rights. */
export function needConfirmedRights(
  c: Context<ApiEnv>,
  botId: string,
  from: string | undefined,
  to: string | undefined,
): void {
  if (isFree(to) && !isFree(from)) needStepUp(c, 'access_all', { botId, target: 'full' });
}
