import { jsonInit } from '../callApi';
import { EngineError } from '../errors';
import { botPath } from './botPath';
import type { ApiClient } from './callFeatureApi';

/** A browser that sleeps has to start first. */
const LONGEST_START = 120_000;

async function post(client: ApiClient, path: string, fields?: object) {
  const init = fields ? jsonInit('POST', fields) : { method: 'POST' };
  const { ok, status, body } = await client.send590(path, init, LONGEST_START);
  if (!ok) throw new EngineError(`HTTP ${status}`, status);
  return body;
}

/** Takes the screen of the bot's computer, or gives it back. Resolves to whether it is held now. */
export async function controlScreen(
  client: ApiClient,
  botId: string,
  action: 'take' | 'release',
): Promise<boolean> {
  const { held } = await post(client, `${botPath(botId)}/computer/control`, { action });
  return held === undefined ? action === 'take' : held === true;
}

/** Lets the bot show its screen anew; the picture of the thread's screen message changes. */
export async function takeScreenshot(
  client: ApiClient,
  botId: string,
  threadId: string,
): Promise<void> {
  const inThread = `threadId=${encodeURIComponent(threadId)}`;
  await post(client, `${botPath(botId)}/computer/screenshot?${inThread}`);
}

export const screenMessageImageUrl = (threadId: string, messageId: string): string =>
  `/api/threads/${encodeURIComponent(threadId)}/messages/${encodeURIComponent(messageId)}/image`;
