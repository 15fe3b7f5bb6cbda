import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/core';
import { EngineError } from '../errors';
import { asList, asNumber, asRecord, asTrue, nonEmptyText } from '../records/coerce';
import { normalizeAuthFlow, normalizeInstances } from '../records/provider';
import type { ProviderAuthFlow, ProviderInstance } from '../records/providerTypes';
import { optionalId, optionalLabel, optionalNumber } from '../records/workspaceFields';
import { botSettingEndpoints } from './botSettings';
import { configEndpoints } from './config';
import { liveEndpoints } from './live';
import { mediaEndpoints } from './media';
import { setupImportEndpoints } from './setupImport';
import { usageEndpoints } from './usage';

export interface ProviderInstallProgress {
  installing: boolean;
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

export interface NewProviderAccount {
  instanceId: string;
  instances: ProviderInstance[];
}

export type ProviderAccountKind = 'claude' | 'chatgpt' | 'antigravity';

const instancePath = (instanceId: string) => `/api/instances/${encodeURIComponent(instanceId)}`;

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

const instanceEndpoints = {
  getInstances: (core: RequestCore, isFresh = false): Promise<ProviderInstance[]> =>
    core.request(
      isFresh ? '/api/instances?fresh=1' : '/api/instances',
      {},
      normalizeInstances,
      isFresh ? 120_000 : undefined,
    ),

  checkInstance: (core: RequestCore, instanceId: string): Promise<unknown> =>
    core.request(`${instancePath(instanceId)}/check`, jsonInit('POST', {})),

  refreshProviderModels: (core: RequestCore, instanceId: string): Promise<unknown> =>
    core.request(`${instancePath(instanceId)}/refresh-models`, jsonInit('POST', {})),

  installProvider: (core: RequestCore, instanceId: string) =>
    core.request(
      `${instancePath(instanceId)}/install`,
      jsonInit('POST', {}),
      (answer) => ({
        instances: normalizeInstances(answer),
        usingAppCopy: asTrue(asRecord(answer).usingAppCopy),
      }),
      120_000,
    ),

  getProviderInstall: (core: RequestCore, instanceId: string): Promise<ProviderInstallProgress> =>
    core.request(`${instancePath(instanceId)}/install`, {}, (answer) => {
      const { installing, step } = asRecord(answer);
      return { installing: asTrue(installing), step: readInstallStep(step) };
    }),

  getCliCandidates: (core: RequestCore, program: string): Promise<string[]> =>
    core.request(`/api/cli-candidates?name=${encodeURIComponent(program)}`, {}, (answer) =>
      asList(asRecord(answer).candidates).flatMap((path) => nonEmptyText(path) ?? []),
    ),

  testCli: (core: RequestCore, cli: string, driver: string): Promise<CliCheck> =>
    core.request('/api/cli-test', jsonInit('POST', { cli, driver }), (answer) => {
      const { ok, version, message, messageCode } = asRecord(answer);
      return {
        ok: asTrue(ok),
        version: optionalId(version),
        message: optionalLabel(message),
        messageCode: optionalId(messageCode),
      };
    }),

  patchInstance: (
    core: RequestCore,
    instanceId: string,
    fields: object,
  ): Promise<ProviderInstance[]> =>
    core.request(instancePath(instanceId), jsonInit('PATCH', fields), normalizeInstances),

  patchInstance656: (core: RequestCore, instanceId: string, fields: object): Promise<unknown> =>
    core.request(instancePath(instanceId), jsonInit('PATCH', fields)),

  testProviderKey: (core: RequestCore, fields: object): Promise<KeyCheck> =>
    core.request('/api/keys/test', jsonInit('POST', fields), (answer) => {
      const { ok, check, reason, freeTier } = asRecord(answer);
      return {
        ok: asTrue(ok),
        check: optionalLabel(check),
        reason: optionalLabel(reason),
        freeTier: typeof freeTier === 'boolean' ? freeTier : undefined,
      };
    }),

  /** Adds a server that speaks the OpenAI interface. */
  addOpenAICompatible: (core: RequestCore, fields: object): Promise<unknown> =>
    core.request('/api/instances/openai-compat', jsonInit('POST', fields)),
};

const signInEndpoints = {
  addProviderAccount: (
    core: RequestCore,
    kind: ProviderAccountKind,
    displayName: string,
  ): Promise<NewProviderAccount> => {
    const source = kind === 'antigravity' ? { sourceInstanceId: 'antigravity' } : {};
    return core.request(
      `/api/instances/${kind}-accounts`,
      jsonInit('POST', { displayName, ...source }),
      (answer) => {
        const instanceId = nonEmptyText(asRecord(answer).instanceId);
        if (instanceId === null) {
          throw new EngineError('Missing provider account id', 500, 'bad_instance');
        }
        return { instanceId, instances: normalizeInstances(answer) };
      },
    );
  },

  startProviderTerminalAuth: (core: RequestCore, instanceId: string): Promise<unknown> =>
    core.request(`${instancePath(instanceId)}/auth/terminal`, jsonInit('POST', {})),

  getProviderTerminalAuth: (
    core: RequestCore,
    instanceId: string,
  ): Promise<{ signedIn: boolean }> =>
    core.request(`${instancePath(instanceId)}/auth/terminal`, {}, (answer) => ({
      signedIn: asTrue(asRecord(answer).signedIn),
    })),

  startProviderAuth: (core: RequestCore, instanceId: string): Promise<ProviderAuthFlow> =>
    core.request(`${instancePath(instanceId)}/auth/start`, jsonInit('POST', {}), normalizeAuthFlow),

  getProviderAuth: (
    core: RequestCore,
    instanceId: string,
    flowId: string,
  ): Promise<ProviderAuthFlow> =>
    core.request(
      `${instancePath(instanceId)}/auth/status?flowId=${encodeURIComponent(flowId)}`,
      {},
      normalizeAuthFlow,
    ),

  completeProviderAuth: (
    core: RequestCore,
    instanceId: string,
    flowId: string,
    value: string,
    isCallbackUrl = false,
    timeoutMs?: number,
  ): Promise<unknown> =>
    core.request(
      `${instancePath(instanceId)}/auth/complete`,
      jsonInit('POST', { flowId, [isCallbackUrl ? 'callbackUrl' : 'code']: value }),
      undefined,
      timeoutMs,
    ),

  cancelProviderAuth: (core: RequestCore, instanceId: string, flowId: string): Promise<unknown> =>
    core.request(`${instancePath(instanceId)}/auth/cancel`, jsonInit('POST', { flowId })),

  signOutProvider: (core: RequestCore, instanceId: string): Promise<unknown> =>
    core.request(`${instancePath(instanceId)}/auth/sign-out`, jsonInit('POST', {})),
};

/** What the bots run on and how they are set up. */
export const providerEndpoints = {
  ...instanceEndpoints,
  ...signInEndpoints,
  ...configEndpoints,
  ...mediaEndpoints,
  ...liveEndpoints,
  ...botSettingEndpoints,
  ...setupImportEndpoints,
  ...usageEndpoints,
};
