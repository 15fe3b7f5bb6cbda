/*
 * Gives tests a settings store that talks to a simulated engine. The engine keeps its servers in a
 * map that setServer changes, so the next request for the list shows the effect of earlier calls.
 * Apart from the initial `servers`, `behaviour` is read at each call, so a test can change the
 * returned object to get other answers later.
 */
import { vi } from 'vitest';
import { EngineClient } from '../../engine/client/EngineClient';
import { mockEngineCalls } from '../../engine/client/testing/mockEngineCalls';
import type { McpServer, McpServerTest } from '../../engine/records/workspaceTypes';
import { lazyStoreActions } from '../../shell/stores/lazyStoreActions';
import { createSettingsStore } from '../../shell/stores/settingsStore';
import { fakeEngine } from '../../shell/stores/testing/fakes';

// Modules that import this one wait until the lazy actions are loaded, so the tests do not have to
// do it.
await lazyStoreActions.load();

interface Behaviour {
  servers?: Partial<McpServer>[];
  /** Returns the result of a server test. The default result has two tools. */
  test?: () => McpServerTest | Promise<McpServerTest>;
  /** URL of the sign-in page. Without it, servers need no sign-in. */
  signInPage?: string;
  config?: { supportsVaultBinding?: boolean; craftWrapperPath?: string };
  vault?: { id: string; label: string }[];
  /**
   * The type is `unknown` so that tests can also supply malformed responses.
   */
  mint?: unknown;
}

/** Simulates an engine that stores MCP servers, and a workspace that is connected to it. */
export function fakeServers(behaviour: Behaviour = {}) {
  const servers = new Map<string, McpServer>();
  /** The requests in order, without those that read lists. */
  const sent: string[] = [];
  // Contains the bodies of create and update requests only, so its indexes do not match those of
  // `sent`.
  const bodies: Record<string, unknown>[] = [];
  // Creates a missing server or merges the change into a known one. After `put('a', { enabled:
  // true })`, a later `put('a', { authState: 'signed-in' })` leaves the server enabled.
  const setServer = (id: string, change: Partial<McpServer> = {}) => {
    const fresh: McpServer = { id, name: id, enabled: false, scope: 'team', hasApps: false };
    servers.set(id, { ...(servers.get(id) ?? fresh), ...change });
  };
  for (const server of behaviour.servers ?? []) setServer(server.id ?? '', server);

  const api = mockEngineCalls(new EngineClient(), {
    // setServer replaces objects and does not modify them, so a list that was returned earlier
    // keeps its old values.
    getMcpServers: async () => [...servers.values()],
    getConfig: async () => ({ supportsVaultBinding: true, ...behaviour.config }),
    getVaultSecretsMetadata: async () => behaviour.vault ?? [],
    getMintDesktopCapabilities675: async () => behaviour.mint ?? null,
    createMcpServer: async (body: { name: string }) => {
      sent.push(`create ${body.name}`);
      bodies.push(body);
      // The name also serves as the id, and the new server is off until a later call enables it.
      setServer(body.name);
    },
    updateMcpServer: async (id: string, body: { enabled: boolean }) => {
      sent.push(`update ${id}`);
      bodies.push(body);
      // Of the body, just `enabled` reaches the stored server. The other fields can be checked in
      // `bodies`.
      setServer(id, { enabled: body.enabled });
    },
    patchMcpServerEnabled: async (id: string, enabled: boolean) => {
      sent.push(`turn ${id} ${enabled ? 'on' : 'off'}`);
      setServer(id, { enabled });
    },
    testMcpServer: async (id: string) => {
      sent.push(`test ${id}`);
      return behaviour.test ? behaviour.test() : { ok: true, toolsCount: 2 };
    },
    startMcpSignIn: async (id: string) => {
      sent.push(`sign in ${id}`);
      const authorizationUrl = behaviour.signInPage;
      // Without a sign-in page the server is signed in at once. With one, it stays as it is until
      // the test changes `authState` through `put`.
      if (!authorizationUrl) setServer(id, { authState: 'signed-in' });
      return { authorizationUrl };
    },
  });
  const { state } = fakeEngine({ connections: [], sectionErrors: {} });
  // Object.assign extends `state` itself, so `engine` and `state` are the same object.
  // `loadSection` is a mock that loads nothing.
  const engine = Object.assign(state, { api, loadSection: vi.fn(async () => {}) });
  const settingsStore = createSettingsStore(engine, api);
  return { engine, settingsStore, api, behaviour, servers, put: setServer, sent, bodies };
}
