import type { Context } from 'hono';
import type { ApiEnv } from '../context';
import { requireStepUp } from './passkeyTokens';

/** Whether a bot in this approval mode acts without asking. */
export const isAutonomous = (mode: string | undefined): boolean =>
  mode === 'auto' || mode === 'full';

/** Letting a bot act without asking needs the same confirmation as giving it all rights. */
export function requireStepUpForAutonomy(
  c: Context<ApiEnv>,
  botId: string,
  from: string | undefined,
  to: string | undefined,
): void {
  if (isAutonomous(to) && !isAutonomous(from))
    requireStepUp(c, 'access_all', { botId, target: 'full' });
}
