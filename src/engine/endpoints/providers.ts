/*
 * Requests the engine's provider instances, installs and changes them, and tests command-line
 * programs and keys. Functions that need a typed result hand the client a reader, which picks the
 * known fields from the unchecked response; the others return it as unknown. Nothing is cached
 * here, so a caller that changes an instance has to use the returned list or fetch it again.
 */
import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/requestCore';
import { asList, asNumber, asRecord, asTrue, nonEmptyText } from '../records/coerce';
import { normalizeInstances } from '../records/provider';
import type { ProviderInstance } from '../records/providerTypes';
import { optionalId, optionalLabel, optionalNumber } from '../records/workspaceFields';

export interface ProviderInstallProgress {
  installing: boolean;
  /**
   * `total` is null when the response gives no usable size, so a percentage cannot always be
   * computed.
   */
  step?: { phase: 'checking' } | { phase: 'downloading'; bytes: number; total: number | null };
}

export interface CliCheck {
  ok: boolean;
  version?: string;
  message?: string;
  messageCode?: string;
}

export interface KeyCheck {
  ok: boolean;
  check?: string;
  reason?: string;
  freeTier?: boolean;
}

/**
 * Gives undefined for a phase it does not know, so an unexpected response shows no step instead of
 * a wrong one.
 */
function readInstallStep(value: unknown): ProviderInstallProgress['step'] {
  const step = asRecord(value);
  if (step.phase === 'checking') return { phase: 'checking' };
  if (step.phase !== 'downloading') return undefined;
  return {
    phase: 'downloading',
    bytes: asNumber(step.bytes),
    total: optionalNumber(step.total) ?? null,
  };
}

/**
 * A fresh list gets 120 seconds; otherwise undefined leaves the limit to the client.
 */
export const getInstances = (client: RequestCore, isFresh = false): Promise<ProviderInstance[]> =>
  client.request(
    isFresh ? '/api/instances?fresh=1' : '/api/instances',
    {},
    normalizeInstances,
    isFresh ? 120_000 : undefined,
  );

/**
 * Encoding keeps an id that contains `/` or `?` within one path segment.
 */
const instancePath = (instanceId: string) => `/api/instances/${encodeURIComponent(instanceId)}`;

export const checkInstance = (client: RequestCore, instanceId: string): Promise<unknown> =>
  client.request(`${instancePath(instanceId)}/check`, jsonInit('POST', {}));

export const refreshProviderModels = (client: RequestCore, instanceId: string): Promise<unknown> =>
  client.request(`${instancePath(instanceId)}/refresh-models`, jsonInit('POST', {}));

/**
 * The response carries the instances and the flag side by side, so it is read twice.
 */
export const installProvider = (client: RequestCore, instanceId: string) =>
  client.request(
    `${instancePath(instanceId)}/install`,
    jsonInit('POST', {}),
    (response) => ({
      instances: normalizeInstances(response),
      usingAppCopy: asTrue(asRecord(response).usingAppCopy),
    }),
    120_000,
  );

/**
 * Uses the same path as `installProvider`; only the method, here the default GET, makes it a query
 * instead of a start.
 */
export const getProviderInstall = (
  client: RequestCore,
  instanceId: string,
): Promise<ProviderInstallProgress> =>
  client.request(`${instancePath(instanceId)}/install`, {}, (response) => {
    const { installing, step } = asRecord(response);
    return { installing: asTrue(installing), step: readInstallStep(step) };
  });

/**
 * An unusable entry becomes an empty list, which `flatMap` removes: ['/bin/x', ''] gives
 * ['/bin/x'].
 */
export const getCliCandidates = (client: RequestCore, program: string): Promise<string[]> =>
  client.request(`/api/cli-candidates?name=${encodeURIComponent(program)}`, {}, (response) =>
    asList(asRecord(response).candidates).flatMap((path) => nonEmptyText(path) ?? []),
  );

export const testCli = (client: RequestCore, cli: string, driver: string): Promise<CliCheck> =>
  client.request('/api/cli-test', jsonInit('POST', { cli, driver }), (response) => {
    const { ok, version, message, messageCode } = asRecord(response);
    return {
      ok: asTrue(ok),
      version: optionalId(version),
      message: optionalLabel(message),
      messageCode: optionalId(messageCode),
    };
  });

export const patchInstance = (
  client: RequestCore,
  instanceId: string,
  fields: object,
): Promise<ProviderInstance[]> =>
  client.request(instancePath(instanceId), jsonInit('PATCH', fields), normalizeInstances);

export const testProviderKey = (client: RequestCore, fields: object): Promise<KeyCheck> =>
  client.request('/api/keys/test', jsonInit('POST', fields), (response) => {
    // `freeTier` has three states: anything but a boolean becomes undefined, so that unknown is
    // not mistaken for false.
    const { ok, check, reason, freeTier } = asRecord(response);
    return {
      ok: asTrue(ok),
      check: optionalLabel(check),
      reason: optionalLabel(reason),
      freeTier: typeof freeTier === 'boolean' ? freeTier : undefined,
    };
  });

/** Adds a model server with an OpenAI-compatible API. */
export const addOpenAICompatible = (client: RequestCore, fields: object): Promise<unknown> =>
  client.request('/api/instances/openai-compat', jsonInit('POST', fields));
