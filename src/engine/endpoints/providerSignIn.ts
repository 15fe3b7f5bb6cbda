/*
 * Adds provider accounts and signs them in or out. addProviderAccount returns the `instanceId`
 * that every other call needs. A sign-in then takes one of two routes. In the first,
 * startProviderAuth begins a flow, getProviderAuth reads its state by `flowId`, and
 * completeProviderAuth or cancelProviderAuth ends it. The terminal route has no flow id: it is
 * started once and then checked per instance.
 */
import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/requestCore';
import { EngineError } from '../errors';
import { asRecord, asTrue, nonEmptyText } from '../records/coerce';
import { normalizeAuthFlow, normalizeInstances } from '../records/provider';
import type { ProviderAuthFlow, ProviderInstance } from '../records/providerTypes';

export interface NewProviderAccount {
  instanceId: string;
  /**
   * Read from the same response as the new id, so no second request is needed to refresh the list.
   */
  instances: ProviderInstance[];
}

export type ProviderAccountKind = 'claude' | 'chatgpt' | 'antigravity';

export const addProviderAccount = (
  client: RequestCore,
  kind: ProviderAccountKind,
  displayName: string,
): Promise<NewProviderAccount> => {
  // Only this kind names a source instance in the body. The kind is also part of the address:
  // "claude" posts to /api/instances/claude-accounts.
  const source = kind === 'antigravity' ? { sourceInstanceId: 'antigravity' } : {};
  return client.request(
    `/api/instances/${kind}-accounts`,
    jsonInit('POST', { displayName, ...source }),
    (response) => {
      const instanceId = nonEmptyText(asRecord(response).instanceId);
      // Without an id the account could not be signed in, so the call fails even though the
      // request succeeded. The status 500 is set here and does not come from the response.
      if (instanceId === null) {
        throw new EngineError('Missing provider account id', 500, 'bad_instance');
      }
      return { instanceId, instances: normalizeInstances(response) };
    },
  );
};

/**
 * Encoding keeps an id within one part of the path: "a/b" becomes "a%2Fb".
 */
const instancePath = (instanceId: string) => `/api/instances/${encodeURIComponent(instanceId)}`;

export const startProviderTerminalAuth = (
  client: RequestCore,
  instanceId: string,
): Promise<unknown> =>
  client.request(`${instancePath(instanceId)}/auth/terminal`, jsonInit('POST', {}));

/**
 * Reads the same address that startProviderTerminalAuth posts to. A missing `signedIn` counts as
 * false, so a caller can simply ask again.
 */
export const getProviderTerminalAuth = (
  client: RequestCore,
  instanceId: string,
): Promise<{ signedIn: boolean }> =>
  client.request(`${instancePath(instanceId)}/auth/terminal`, {}, (response) => ({
    signedIn: asTrue(asRecord(response).signedIn),
  }));

export const startProviderAuth = (
  client: RequestCore,
  instanceId: string,
): Promise<ProviderAuthFlow> =>
  client.request(`${instancePath(instanceId)}/auth/start`, jsonInit('POST', {}), normalizeAuthFlow);

export const getProviderAuth = (
  client: RequestCore,
  instanceId: string,
  flowId: string,
): Promise<ProviderAuthFlow> =>
  client.request(
    `${instancePath(instanceId)}/auth/status?flowId=${encodeURIComponent(flowId)}`,
    {},
    normalizeAuthFlow,
  );

/**
 * `value` is sent under one of two names: `callbackUrl` if `isCallbackUrl` is true, otherwise
 * `code`. The response is not parsed; `undefined` fills the parser's place so that `timeoutMs`
 * lands in the right position.
 */
export const completeProviderAuth = (
  client: RequestCore,
  instanceId: string,
  flowId: string,
  value: string,
  isCallbackUrl = false,
  timeoutMs?: number,
): Promise<unknown> =>
  client.request(
    `${instancePath(instanceId)}/auth/complete`,
    jsonInit('POST', { flowId, [isCallbackUrl ? 'callbackUrl' : 'code']: value }),
    undefined,
    timeoutMs,
  );

export const cancelProviderAuth = (
  client: RequestCore,
  instanceId: string,
  flowId: string,
): Promise<unknown> =>
  client.request(`${instancePath(instanceId)}/auth/cancel`, jsonInit('POST', { flowId }));

/**
 * Applies to the whole instance, so unlike cancelling it needs no flow id.
 */
export const signOutProvider = (client: RequestCore, instanceId: string): Promise<unknown> =>
  client.request(`${instancePath(instanceId)}/auth/sign-out`, jsonInit('POST', {}));
