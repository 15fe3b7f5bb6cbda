import { jsonInit } from '../callApi';
import { EngineError } from '../errors';
import { botPath } from './botPath';
import type { ApiClient } from './callFeatureApi';

/** In ms. A sleeping browser has to start first. */
const BROWSER_START_TIMEOUT = 120_000;

async function post(client: ApiClient, path: string, fields?: object) {
  const init = fields ? jsonInit('POST', fields) : { method: 'POST' };
  const { ok, status, body } = await client.send590(path, init, BROWSER_START_TIMEOUT);
  if (!ok) throw new EngineError(`HTTP ${status}`, status);
  return body;
}

/** Takes or releases control of the bot's screen. Returns whether the user controls it now. */
export async function controlScreen(
  client: ApiClient,
  botId: string,
  action: 'take' | 'release',
): Promise<boolean> {
  const { held } = await post(client, `${botPath(botId)}/computer/control`, { action });
  return held === undefined ? action === 'take' : held === true;
}

/** Takes a new screenshot. It replaces the image of the screen message in the thread. */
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
