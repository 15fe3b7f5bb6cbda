import { translate } from '../i18n/translate';
import { jsonInit } from './callApi';
import { fetchEngineJson } from './client/engineFetch';
import { csrfHeader, type RequestCore } from './client/requestCore';
import { asRecord } from './records/coerce';
import { shortText } from './session';

/**
 * Signs in with a pairing code. A code can be used only once, but the engine accepts a repeated
 * request with the same `attemptId`, in case its first response was lost.
 */
export function pair(client: RequestCore, code: string, attemptId: string): Promise<unknown> {
  const body = { code, label: pairingDeviceLabel(), cookie: true, attemptId };
  return client.request('/api/auth/pair', jsonInit('POST', body));
}

/**
 * Sends a one-time code to the address. Returns true if the engine could only write the code to
 * its log.
 */
export async function startEmailAuth(client: RequestCore, email: string): Promise<boolean> {
  const response = await client.request('/api/auth/email/start', jsonInit('POST', { email }));
  return asRecord(response).sentBy === 'log';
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

/** Sends a request that changes the cloud account. Never rejects. */
async function postCloudAuth(path: string): Promise<CloudAuthOutcome> {
  const init = { ...jsonInit('POST', {}), headers: csrfHeader, redirect: 'error' } as const;
  const { ok, status, body } = await fetchEngineJson(path, init, 20_000);
  if (status === 0 || status === 408) return { ok: false, status: 0, code: 'network' };
  const { code, error } = asRecord(body);
  return { ok, status, code: shortText(code, 80) ?? shortText(error, 80) };
}

export const ensureCloudTenant = () => postCloudAuth('/api/cloud-auth/tenant/ensure');
export const cloudLogoutRequest = () => postCloudAuth('/api/cloud-auth/logout');

// The order matters: Edge also identifies itself as Chrome and Safari, and Android as Linux.
const browsers = ['Edg/', 'Firefox/', 'Chrome/', 'Safari/'];
const platforms: [RegExp, string][] = [
  [/Mac OS X/, 'Mac'],
  [/Windows/, 'Windows'],
  [/Linux/, 'Linux'],
];

/** Returns the name of this device for the list of devices. */
export function pairingDeviceLabel(): string {
  const agent = window.navigator.userAgent;
  const mark = browsers.find((name) => agent.includes(name));
  const browser = mark === 'Edg/' ? 'Edge' : (mark?.slice(0, -1) ?? translate('браузер'));
  const platform = /iPhone|iPad|Android/.test(agent)
    ? translate('мобильное устройство')
    : (platforms.find(([pattern]) => pattern.test(agent))?.[1] ?? translate('это устройство'));
  return `Tolva · ${browser} · ${platform}`;
}
