import type { ReactElement } from 'react';
import { createStore } from '../../../engine/store';
import { I18nProvider } from '../../../i18n/I18nProvider';
import type { EngineState } from '../../engineState/types';
import { fakeEngine } from '../../stores/testing/fakes';
import type { SettingsStore, WorkspaceStore } from '../../stores/types';
import { createNavigation } from '../navigation';
import { type Reports, type Workspace, WorkspaceContext } from '../useWorkspace';
import { findWays, type Ways } from '../ways';

type Wanted = Partial<Omit<Workspace, 'ways'>> & { ways?: Partial<Ways> };

const emptyStore = () =>
  createStore({ inbox: [], inboxCount: 0, unreadByThread: {}, inboxError: null });

const settingsWithoutServers = () => ({
  ...createStore({ mcpServers: [] }),
  loadMcpServers: async () => [],
  loadConfig: async () => null,
});

/** The surroundings of a screen in a test, which gives those that the screen looks at. */
export function makeWorkspace({ ways, ...wanted }: Wanted = {}): Workspace {
  const engine: EngineState =
    wanted.engine ?? fakeEngine({ bots: [], session: null, cloudSession: null }).state;
  const navigation = createNavigation({
    engine,
    profile: () => ({ capabilities: { useBottomNav: false, showBotSkillBuilders: true } as never }),
    isR18: () => true,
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
    ...wanted,
  };
  return { ...parts, ways: { ...findWays(parts), ...ways } };
}

export const inWorkspace = (element: ReactElement, wanted?: Wanted): ReactElement => (
  <I18nProvider>
    <WorkspaceContext value={makeWorkspace(wanted)}>{element}</WorkspaceContext>
  </I18nProvider>
);
