import { isRecord, textIn } from '../../base/http/input';
import { Refusal } from '../../base/http/refusal';

/** With what the page reaches its agent. The person's own key is no part of it. */
export type AgentSession = Record<string, unknown>;

/** By this the agent hands a request over. It needs no words: the engine has heard the user. */
export const delegateTool = {
  name: 'delegate',
  description: 'Hands what the user has just said to the bot, and gives back what it answers.',
};

/** What a service has made out, unless it has sent something else. */
export function needPass(answer: unknown, field: string): string {
  const pass = isRecord(answer) ? textIn(answer, field) : '';
  if (pass) return pass;
  throw new Refusal(400, 'server_failed', 'The service has not taken the call.');
}
