import { vi } from 'vitest';
import { EngineClient } from '../../engine/client/EngineClient';
import { mockEngineCalls } from '../../engine/client/testing/mockEngineCalls';
import type { McpServer, McpServerTest } from '../../engine/records/workspaceTypes';
import { lazyStoreActions } from '../../shell/stores/lazyStoreActions';
import { createSettingsStore } from '../../shell/stores/settingsStore';
import { fakeEngine } from '../../shell/stores/testing/fakes';

await lazyStoreActions.load();

interface Behaviour {
  servers?: Partial<McpServer>[];
  /** What a look at the tools gives; two tools unless said otherwise. */
  test?: () => McpServerTest | Promise<McpServerTest>;
  /** Where the user signs in; without it the service asks for no sign-in. */
  signInPage?: string;
  config?: { supportsVaultBinding?: boolean; craftWrapperPath?: string };
  vault?: { id: string; label: string }[];
  mint?: unknown;
}

/** An engine that keeps servers as the real one does, and a workspace that is connected to it. */
export function fakeServers(behaviour: Behaviour = {}) {
  const servers = new Map<string, McpServer>();
  /** What was asked of the engine, in its order; reading lists is left out. */
  const sent: string[] = [];
  const bodies: Record<string, unknown>[] = [];
  const put = (id: string, change: Partial<McpServer> = {}) => {
    const fresh: McpServer = { id, name: id, enabled: false, scope: 'team', hasApps: false };
    servers.set(id, { ...(servers.get(id) ?? fresh), ...change });
  };
  for (const server of behaviour.servers ?? []) put(server.id ?? '', server);

  const api = mockEngineCalls(new EngineClient(), {
    getMcpServers: async () => [...servers.values()],
    getConfig: async () => ({ supportsVaultBinding: true, ...behaviour.config }),
    getVaultSecretsMetadata: async () => behaviour.vault ?? [],
    getMintDesktopCapabilities675: async () => behaviour.mint ?? null,
    createMcpServer: async (body: { name: string }) => {
      sent.push(`create ${body.name}`);
      bodies.push(body);
      put(body.name);
    },
    updateMcpServer: async (id: string, body: { enabled: boolean }) => {
      sent.push(`update ${id}`);
      bodies.push(body);
      put(id, { enabled: body.enabled });
    },
    patchMcpServerEnabled: async (id: string, enabled: boolean) => {
      sent.push(`turn ${id} ${enabled ? 'on' : 'off'}`);
      put(id, { enabled });
    },
    testMcpServer: async (id: string) => {
      sent.push(`test ${id}`);
      return behaviour.test ? behaviour.test() : { ok: true, toolsCount: 2 };
    },
    startMcpSignIn: async (id: string) => {
      sent.push(`sign in ${id}`);
      const authorizationUrl = behaviour.signInPage;
      if (!authorizationUrl) put(id, { authState: 'signed-in' });
      return { authorizationUrl };
    },
  });
  const { state } = fakeEngine({ connections: [], sectionErrors: {} });
  const engine = Object.assign(state, { api, loadSection: vi.fn(async () => {}) });
  const settingsStore = createSettingsStore(engine, api);
  return { engine, settingsStore, api, behaviour, servers, put, sent, bodies };
}
