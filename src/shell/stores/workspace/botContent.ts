import type { EngineClient } from '../../../engine/client/EngineClient';
import { getAttachmentStorage } from '../../../engine/endpoints/attachments';
import { getPresets } from '../../../engine/endpoints/bots';
import { getLibrary } from '../../../engine/endpoints/library';
import { getSkills, setSkillEnabled } from '../../../engine/endpoints/skills';
import type { DataStore } from '../dataStore';
import type { WorkspaceStore, WorkspaceValues } from '../types';

/** Presets for new bots, and the skills and the library of one bot. */
export function createBotContentVerbs(
  api: EngineClient,
  store: DataStore<WorkspaceValues>,
): Pick<WorkspaceStore, 'loadPresets' | 'loadSkills' | 'setSkillEnabled' | 'loadLibrary'> {
  /** Emptied at once, so that no screen shows what belongs to the bot before. */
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
