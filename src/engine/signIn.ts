import { translate } from '../i18n/translate';
import { currentFetch, jsonInit } from './callApi';
import { csrfHeader, type RequestCore } from './client/core';
import { startDeadline } from './client/deadline';
import { asRecord } from './records/coerce';
import { shortText } from './session';

/** `attemptId` stays the same while one attempt is repeated. */
export function pair(client: RequestCore, code: string, attemptId: string): Promise<unknown> {
  const body = { code, label: pairingDeviceLabel(), cookie: true, attemptId };
  return client.request('/api/auth/pair', jsonInit('POST', body));
}

/** Sends a one-time code to the address. */
export function startEmailAuth(client: RequestCore, email: string): Promise<unknown> {
  return client.request('/api/auth/email/start', jsonInit('POST', { email }));
}

export function verifyEmailAuth(
  client: RequestCore,
  email: string,
  code: string,
): Promise<unknown> {
  return client.request('/api/auth/email/verify', jsonInit('POST', { email, code, cookie: true }));
}

export function logout(client: RequestCore): Promise<unknown> {
  return client.request('/api/auth/logout', { method: 'POST' });
}

export interface CloudAuthOutcome {
  ok: boolean;
  status: number;
  code: string | null;
}

async function readCode(response: Response): Promise<string | null> {
  try {
    const body = asRecord(JSON.parse(await response.text()));
    return shortText(body.code, 80) ?? shortText(body.error, 80);
  } catch {
    return null;
  }
}

/** A call that changes the cloud account. Never rejects. */
export async function postCloudAuth(
  path: string,
  transport: typeof fetch,
): Promise<CloudAuthOutcome> {
  const deadline = startDeadline(20_000);
  try {
    const response = await transport(path, {
      method: 'POST',
      body: '{}',
      headers: { accept: 'application/json', 'content-type': 'application/json', ...csrfHeader },
      credentials: 'include',
      cache: 'no-store',
      redirect: 'error',
      signal: deadline.signal,
    });
    return { ok: response.ok, status: response.status, code: await readCode(response) };
  } catch {
    return { ok: false, status: 0, code: 'network' };
  } finally {
    deadline.end();
  }
}

export const ensureCloudTenant = (transport = currentFetch) =>
  postCloudAuth('/api/cloud-auth/tenant/ensure', transport);
export const cloudLogoutRequest = (transport = currentFetch) =>
  postCloudAuth('/api/cloud-auth/logout', transport);

// The order counts: Edge also calls itself Chrome and Safari, Android also Linux.
const browsers = ['Edg/', 'Firefox/', 'Chrome/', 'Safari/'];
const platforms: [RegExp, string][] = [
  [/Mac OS X/, 'Mac'],
  [/Windows/, 'Windows'],
  [/Linux/, 'Linux'],
];

/** What the list of devices will call this one. */
export function pairingDeviceLabel(): string {
  const agent = window.navigator.userAgent;
  const mark = browsers.find((name) => agent.includes(name));
  const browser = mark === 'Edg/' ? 'Edge' : (mark?.slice(0, -1) ?? translate('браузер'));
  const platform = /iPhone|iPad|Android/.test(agent)
    ? translate('мобильное устройство')
    : (platforms.find(([pattern]) => pattern.test(agent))?.[1] ?? translate('это устройство'));
  return `Tolva · ${browser} · ${platform}`;
}
