/*
 * Creates bots, singly or as an imported team, and waits for `engine.refreshAll()` before
 * returning, so that callers can use the new bots at once. If the engine rejects the request,
 * nothing is refreshed and the error reaches the caller. The engine gets only a color, while the
 * exact appearance is saved on this device.
 */
import type { EngineClient } from '../../../engine/client/EngineClient';
import { createBot } from '../../../engine/endpoints/bots';
import { importTeam } from '../../../engine/endpoints/team';
import { appearanceToBotColor, saveBotAppearance } from '../../../engine/saveBotAppearance';
import { translate } from '../../../i18n/translate';
import type { EngineState } from '../../engineState/types';
import type { SettingsStore } from '../types';

/**
 * Creates the actions that add bots to the workspace. The bot list contains the new bots when an
 * action has finished.
 */
export function createNewBotActions(
  api: EngineClient,
  engine: EngineState,
): Pick<SettingsStore, 'createBot' | 'importTeam'> {
  return {
    async createBot({ appearance = { family: 'gold', variant: 0 }, ...request }) {
      const color = appearanceToBotColor(appearance.family);
      const id = await createBot(api, { ...request, color });
      // Without an id there is no key to save the appearance under, so a null id also leads to the
      // notice below. The bot exists by then, which is why this is not an error.
      const isStored = id !== null && saveBotAppearance(id, appearance);
      await engine.refreshAll();
      if (!isStored) {
        engine.setNotice(
          translate(
            'Ассистент создан. Разрешите локальное хранилище, чтобы запомнить точную форму Tolva.',
          ),
        );
      }
      return { id };
    },

    async importTeam(...team) {
      const summary = await importTeam(api, ...team);
      await engine.refreshAll();
      return summary;
    },
  };
}
