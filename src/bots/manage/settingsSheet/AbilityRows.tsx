import { AppWindow, Brain, CalendarClock, Monitor, NotebookPen, Sparkles } from 'lucide-react';
import { tell } from '../../../engine/pageEvents';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { placeOfBot } from '../../../shell/engineState/screen/surfaceRules';
import { SettingsGroup } from '../../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../../shell/kit/SettingsRow';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { useComputerWay } from '../useComputerWay';

/** What the bot is told, knows and works with. */
export function AbilityRows({ bot, onClose }: { bot: Bot; onClose: () => void }) {
  const { t } = useI18n();
  const { engine, ways } = useWorkspace();
  const { onOpenInstructions, onOpenSkills, onOpenApps, onOpenMemory } = ways;
  const toComputer = useComputerWay(onClose);
  const place = useStore(engine, () => placeOfBot(bot));
  const routines = useStore(
    engine,
    (state) => state.routines.filter(({ botId }) => botId === bot.id).length,
  );
  const openRoutines = () => {
    // The sheet still stands then, so that Back leads to it again.
    tell('tolva:open-automations-590');
    onClose();
  };
  return (
    <SettingsGroup title={t('Что он умеет')} testId="abilities">
      {onOpenSkills && (
        <>
          <SettingsRow
            testId="instructions"
            icon={<NotebookPen />}
            label={t('Инструкции')}
            // The main bot is called the same in every workspace.
            sub={!bot.isDefault && t('Название, роль и правила')}
            onClick={onOpenInstructions}
          />
          <SettingsRow
            testId="skills"
            icon={<Sparkles />}
            label={t('Навыки')}
            onClick={onOpenSkills}
          />
        </>
      )}
      <SettingsRow
        testId="apps"
        icon={<AppWindow />}
        label={t('Приложения бота')}
        onClick={onOpenApps}
      />
      <SettingsRow
        testId="routines"
        icon={<CalendarClock />}
        label={t('mig.cat_routines')}
        value={routines || undefined}
        onClick={openRoutines}
      />
      {toComputer && (
        <SettingsRow
          testId="computer"
          icon={<Monitor />}
          label={t('Компьютер')}
          value={place}
          onClick={toComputer}
        />
      )}
      <SettingsRow
        testId="memory"
        icon={<Brain />}
        label={t('mv4.memory_row')}
        onClick={onOpenMemory}
      />
    </SettingsGroup>
  );
}
