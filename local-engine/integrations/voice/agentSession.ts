import { ApiError } from '../../base/http/apiError';
import { getText, isRecord } from '../../base/http/input';

/** What the page needs to connect to its voice agent. It never contains the user's API key. */
export type AgentSession = Record<string, unknown>;

/**
 * The voice agent calls this tool to pass a request to the bot. It needs no parameters, because
 * the engine has the transcript.
 */
export const delegateTool = {
  name: 'delegate',
  description: 'Hands what the user has just said to the bot, and gives back what it answers.',
};

/** Returns a text field of a response. Throws if it is missing. */
export function requireResponseField(response: unknown, field: string): string {
  const value = isRecord(response) ? getText(response, field) : '';
  if (value) return value;
  throw new ApiError(400, 'server_failed', 'The service did not accept the call.');
}
