import type { EngineClient } from '../../../engine/client/EngineClient';
import { engineErrorText } from '../../../engine/errorTexts';
import type { DataStore } from '../dataStore';
import type { WorkspaceStore, WorkspaceValues } from '../types';

export function createProfileVerbs(
  api: EngineClient,
  store: DataStore<WorkspaceValues>,
): Pick<WorkspaceStore, 'loadProfileData'> {
  return {
    /** What could be read is shown, whatever the other parts do. */
    async loadProfileData() {
      const write = store.begin('profile');
      const results = await Promise.allSettled([
        api.getTeamMap().then((teamMap) => ({ teamMap })),
        api.getPublishedApps().then((publishedApps) => ({ publishedApps })),
        api.getSkillBurgers().then((skillBurgers) => ({ skillBurgers })),
      ]);
      const failed = results.find((result) => result.status === 'rejected');
      const read = results.map((result) => (result.status === 'fulfilled' ? result.value : {}));
      write(
        Object.assign({ profileError: failed ? engineErrorText(failed.reason) : null }, ...read),
      );
    },
  };
}
