import { EngineClient } from '../../engine/client/EngineClient';
import type { RawResponse } from '../../engine/client/requestCore';
import { collapse } from '../sandbox/measures';
import { type ShareChoices, secondsOf } from './records';

/** What is published, and the app under which this device files its links. */
export interface SharedPage {
  artifactId: string;
  stateKey: string;
  title: string;
  version: number;
  html: string;
}

let client: EngineClient | undefined;

async function send(path: string, body?: object): Promise<RawResponse> {
  // A closed session is no reason to leave the canvas: the dialog says what is wrong.
  client ??= new EngineClient();
  const init = body && { method: 'POST', body: JSON.stringify(body) };
  try {
    return await client.send590(`/api/canvas/${path}`, init);
  } catch {
    return { ok: false, status: 0, body: {} };
  }
}

export const createShare = (
  page: SharedPage,
  { ttl, brandMode, pin }: ShareChoices,
): Promise<RawResponse> =>
  send('share', {
    ...page,
    title: collapse(page.title).slice(0, 120),
    ttl,
    ttlSeconds: secondsOf(ttl),
    brandMode,
    ...(pin && { pin }),
  });

export const listShares = (): Promise<RawResponse> => send('shares');

export const revokeShare = (id: string): Promise<RawResponse> =>
  send(`share/${encodeURIComponent(id)}/revoke`, {});
