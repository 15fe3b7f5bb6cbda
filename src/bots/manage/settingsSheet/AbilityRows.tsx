/*
 * Renders the settings group whose rows lead from one bot to other parts of the app. Most rows
 * call a workspace callback directly. The routines row instead closes the sheet and announces
 * itself with a page event. The routines and computer rows also show a value read through the
 * engine store.
 */
import { AppWindow, Brain, CalendarClock, Monitor, NotebookPen, Sparkles } from 'lucide-react';
import { emitPageEvent } from '../../../engine/pageEvents';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { botSurfaceLabel } from '../../../shell/engineState/screen/surfaceRules';
import { SettingsGroup } from '../../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../../shell/kit/SettingsRow';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';

export function AbilityRows({ bot, onClose }: { bot: Bot; onClose: () => void }) {
  const { t } = useI18n();
  const { engine, callbacks } = useWorkspace();
  const { onOpenSkills, onOpenApps, onOpenMemory, onOpenSettings } = callbacks;
  // The selector takes no state argument: the label is worked out from the bot of the current
  // render.
  const surfaceLabel = useStore(engine, () => botSurfaceLabel(bot));
  // With routines of bots a, b and a, bot a gets 2. A count of 0 is turned into undefined at the
  // row, so no number is shown there.
  const routines = useStore(
    engine,
    (state) => state.routines.filter(({ botId }) => botId === bot.id).length,
  );
  // Closing comes first, so the parent has been told to drop the sheet by the time listeners of
  // the event run.
  const openRoutines = () => {
    onClose();
    emitPageEvent('tolva:open-automations-590');
  };
  return (
    <SettingsGroup title={t('Что он умеет')} testId="abilities">
      <SettingsRow
        testId="instructions"
        icon={<NotebookPen />}
        label={t('Инструкции')}
        onClick={onOpenSkills}
      />
      <SettingsRow testId="skills" icon={<Sparkles />} label={t('Навыки')} onClick={onOpenSkills} />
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
      <SettingsRow
        testId="computer"
        icon={<Monitor />}
        label={t('Компьютер')}
        value={surfaceLabel}
        onClick={() => onOpenSettings('computers')}
      />
      <SettingsRow
        testId="memory"
        icon={<Brain />}
        label={t('mv4.memory_row')}
        onClick={onOpenMemory}
      />
    </SettingsGroup>
  );
}
