/*
 * Builds a workspace for tests from empty stores, a fake engine and real navigation, then wraps an
 * element in the providers that `useWorkspace()` and translations need. Overrides replace whole
 * parts, except callbacks, which are merged one by one.
 */
import type { ReactElement } from 'react';
import { createStore } from '../../../engine/store';
import { I18nProvider } from '../../../i18n/I18nProvider';
import type { EngineState } from '../../engineState/types';
import { fakeEngine } from '../../stores/testing/fakes';
import type { SettingsStore, WorkspaceStore } from '../../stores/types';
import { createNavigation } from '../navigation';
import { createNavigationCallbacks, type NavigationCallbacks } from '../navigationCallbacks';
import { type Reports, type Workspace, WorkspaceContext } from '../useWorkspace';

type WorkspaceOverrides = Partial<Omit<Workspace, 'callbacks'>> & {
  callbacks?: Partial<NavigationCallbacks>;
};

const emptyStore = () =>
  createStore({ inbox: [], inboxCount: 0, unreadByThread: {}, inboxError: null });

const settingsWithoutServers = () => ({
  ...createStore({ mcpServers: [] }),
  loadMcpServers: async () => [],
  loadConfig: async () => null,
});

/** Creates the workspace of a screen in a test. The test sets the parts that the screen reads. */
export function makeWorkspace({ callbacks, ...overrides }: WorkspaceOverrides = {}): Workspace {
  // Settled before the other parts because navigation must act on the same engine that the test
  // passes in.
  const engine: EngineState =
    overrides.engine ?? fakeEngine({ bots: [], session: null, cloudSession: null }).state;
  const navigation = createNavigation({
    engine,
    profile: () => ({ capabilities: { useBottomNav: false, showBotSkillBuilders: true } as never }),
    isModernUi: () => true,
  });
  const parts = {
    engine,
    navigation,
    settingsStore: settingsWithoutServers() as unknown as SettingsStore,
    workspaceStore: emptyStore() as unknown as WorkspaceStore,
    reports: createStore<Reports>({
      updates: null,
      hasRooms: false,
      hasRoomNews: false,
      openRoomId: null,
    }),
    theme: { preference: 'dark', setPreference: () => {}, resolved: 'dark' } as const,
    ...overrides,
  };
  // The default callbacks are built from the merged parts, so they use an overridden engine or
  // navigation. The test's own callbacks are spread last and win.
  return { ...parts, callbacks: { ...createNavigationCallbacks(parts), ...callbacks } };
}

/**
 * Each call makes a new workspace. A test that inspects or changes a store must create it first
 * and pass it as an override.
 */
export const inWorkspace = (
  element: ReactElement,
  overrides?: WorkspaceOverrides,
): ReactElement => (
  <I18nProvider>
    <WorkspaceContext value={makeWorkspace(overrides)}>{element}</WorkspaceContext>
  </I18nProvider>
);
