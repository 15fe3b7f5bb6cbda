import type { EngineClient } from '../../../engine/client/EngineClient';
import { getAttachmentStorage } from '../../../engine/endpoints/attachments';
import { getPresets } from '../../../engine/endpoints/bots';
import { getLibrary } from '../../../engine/endpoints/library';
import { getSkills, setSkillEnabled } from '../../../engine/endpoints/skills';
import type { DataStore } from '../dataStore';
import type { WorkspaceStore, WorkspaceValues } from '../types';

/** Creates the actions for the presets of new bots, and for the skills and the library of a bot. */
export function createBotContentActions(
  api: EngineClient,
  store: DataStore<WorkspaceValues>,
): Pick<WorkspaceStore, 'loadPresets' | 'loadSkills' | 'setSkillEnabled' | 'loadLibrary'> {
  /** Clears the list first, so that no screen shows the skills of the previous bot. */
  async function loadSkills(botId: string, threadId?: string): Promise<void> {
    await store.load(
      'skillsError',
      async () => ({ skills: await getSkills(api, botId, threadId) }),
      { before: { skills: [], skillsError: null } },
    );
  }

  return {
    loadSkills,
    async setSkillEnabled(botId, name, enabled, threadId) {
      await setSkillEnabled(api, botId, name, enabled, threadId);
      await loadSkills(botId, threadId);
    },
    async loadLibrary(botId) {
      await store.load(
        'libraryError',
        async () => {
          const [library, storage] = await Promise.all([
            getLibrary(api, botId),
            getAttachmentStorage(api),
          ]);
          return { library, storage };
        },
        { before: { library: null, libraryError: null } },
      );
    },
    async loadPresets() {
      await store.load('presetsError', async () => ({ presets: await getPresets(api) }));
    },
  };
}
