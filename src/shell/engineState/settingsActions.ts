import { setBotColor, setModel } from '../../engine/endpoints/bots';
import { engineErrorText } from '../../engine/errorTexts';
import { appearanceToBotColor, saveBotAppearance } from '../../engine/saveBotAppearance';
import { translate } from '../../i18n/translate';
import { createRoutineActions } from './routineActions';
import { createAccessActions } from './session/accessActions';
import { createArchiveActions } from './threads/archiveActions';
import { getMainThreadId } from './threads/bots';
import type { EngineActions, EngineContext } from './types';

type SettingsActions = Pick<
  EngineActions,
  | 'saveSurface'
  | 'saveApproval'
  | 'saveModel'
  | 'saveAppearance'
  | 'archiveBot676'
  | 'restoreBot676'
  | 'deleteBotPermanently677'
  | 'toggleRoutine'
  | 'runRoutine'
>;

export function createSettingsActions(context: EngineContext): SettingsActions {
  const { api, core } = context;

  const setNotice = (notice: string | null) => core.set({ notice });

  return {
    ...createAccessActions(context),
    ...createArchiveActions(context),
    ...createRoutineActions(context),

    async saveModel(botId, threadId, selection) {
      setNotice(null);
      try {
        const bot = core.get().allBots.find((other) => other.id === botId);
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

    async saveAppearance(botId, appearance) {
      setNotice(null);
      try {
        const color = appearanceToBotColor(appearance.family);
        if (color) await setBotColor(api, botId, color);
        const variant = Number(appearance.variant);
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
