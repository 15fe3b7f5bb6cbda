/*
 * Gathers the settings actions of a bot and its threads: three groups built elsewhere from the
 * same context, and the saving of the model and the appearance. These two clear the old notice,
 * send the change to the engine, wait for the bot list to reload and then set a notice. They turn
 * an error into a notice and return false, so callers need no catch for it.
 */
import type { BotAppearance } from '../../engine/botAppearance';
import { setBotColor, setModel } from '../../engine/endpoints/bots';
import { engineErrorText } from '../../engine/errorTexts';
import type { ModelSelection } from '../../engine/records/types';
import { appearanceToBotColor, saveBotAppearance } from '../../engine/saveBotAppearance';
import { translate } from '../../i18n/translate';
import { createRoutineActions } from './routineActions';
import { createAccessActions } from './session/accessActions';
import { createArchiveActions } from './threads/archiveActions';
import { getMainThreadId } from './threads/bots';
import type { EngineContext } from './types';

export function createSettingsActions(context: EngineContext) {
  const { api, core } = context;

  const setNotice = (notice: string | null) => core.set({ notice });

  return {
    ...createAccessActions(context),
    ...createArchiveActions(context),
    ...createRoutineActions(context),

    async saveModel(botId: string, threadId: string, selection: ModelSelection): Promise<boolean> {
      setNotice(null);
      try {
        const bot = core.get().allBots.find((other) => other.id === botId);
        // A bot that is not in the list gives false, so the model is then sent for the thread
        // alone. For a bot with the `mainThreadId` `t`, choosing a model in `t` gives true and
        // applies to the bot too.
        const isMain = bot !== undefined && threadId === getMainThreadId(bot);
        await setModel(api, botId, threadId, selection, isMain);
        await context.actions.refreshBots();
        setNotice(
          isMain
            ? translate('Модель сохранена для бота и основного диалога')
            : translate('Модель сохранена только для этого диалога'),
        );
        return true;
      } catch (error) {
        setNotice(engineErrorText(error));
        return false;
      }
    },

    async saveAppearance(botId: string, appearance: BotAppearance): Promise<boolean> {
      setNotice(null);
      try {
        const color = appearanceToBotColor(appearance.family);
        // A family without a matching bot colour sends no request, but its shape is still stored
        // on the device.
        if (color) await setBotColor(api, botId, color);
        const variant = Number(appearance.variant);
        // This runs after the request, so a rejected colour leaves the stored shape as it was. A
        // false result does not fail the save; it only selects the other notice.
        const isStored = saveBotAppearance(botId, { ...appearance, variant });
        await context.actions.refreshBots();
        setNotice(
          isStored
            ? translate('Форма и цвет Tolva сохранены')
            : translate(
                'Цвет сохранён. Разрешите локальное хранилище, чтобы запомнить точную форму Tolva.',
              ),
        );
        return true;
      } catch (error) {
        setNotice(engineErrorText(error));
        return false;
      }
    },
  };
}
