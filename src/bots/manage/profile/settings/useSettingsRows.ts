/*
 * Builds the rows of the bot settings as data: icon, label, current value and what a press does.
 * Values come from the bot itself and from the engine store, and nearly all presses go to the
 * workspace callbacks that open other screens. Nothing is changed here except by the last row,
 * which switches the mode.
 */
import {
  AppWindow,
  AudioLines,
  Brain,
  CircleCheck,
  Cpu,
  FolderOpen,
  KeyRound,
  type LucideIcon,
  Monitor,
  NotebookPen,
  ShieldCheck,
  SlidersHorizontal,
  Sparkles,
} from 'lucide-react';
import { effectiveApprovalMode } from '../../../../engine/computerGuards';
import type { Bot } from '../../../../engine/records/types';
import { useI18n } from '../../../../i18n/I18nProvider';
import { useDeviceProfile } from '../../../../shell/device/useDeviceProfile';
import { botSurfaceLabel } from '../../../../shell/engineState/screen/surfaceRules';
import { approvalModeLabel } from '../../../../shell/engineState/session/approvalRules';
import { useStore } from '../../../../shell/kit/useStore';
import { useWorkspace } from '../../../../shell/screens/useWorkspace';
import { modelName } from '../../modelName';

interface SettingsEntry {
  Icon: LucideIcon;
  label: string;
  /**
   * Left out for rows that only lead somewhere and have no current setting to show.
   */
  value?: string;
  press: () => void;
}

export function useSettingsRows(bot: Bot, onClose: () => void) {
  const { t } = useI18n();
  const { engine, callbacks } = useWorkspace();
  // The phone layout has no simple and advanced modes.
  const hasModes = useDeviceProfile().capabilities.showSimpleAdvancedSwitch;
  // May come back without a name, in which case the row says that no model is chosen.
  const model = useStore(engine, (state) => modelName(bot, state.instances));
  const surfaceLabel = useStore(engine, () => botSurfaceLabel(bot));
  // The status or its config may be absent, which gives undefined instead of an error.
  const defaultVoice = useStore(engine, (state) => state.surfaceStatus?.config?.live.voice);
  const { onOpenApps, onOpenMemory, onOpenTools, onOpenSettings } = callbacks;
  // Returns a handler instead of calling the callback, so a settings tab opens on a press and not
  // while the rows are built.
  const openSettingsTab = (tab: string) => () => onOpenSettings(tab);
  // Closes the settings after switching. The notice goes through the engine, not through this
  // panel, and tells the user where the bot's chats now appear.
  const enableAdvancedMode = () => {
    callbacks.onModeChange('advanced');
    onClose();
    engine.setNotice(t('Включён режим «Продвинутый»: рядом со списком ботов видны чаты бота.'));
  };

  // The order here is the order on the screen. The voice falls back step by step: the bot's own,
  // then the default from the engine, then the text for none. The row about checking before
  // finishing shows the opposite of `autoApprove`: true reads "Выкл.", false or unset reads
  // "Вкл.". The row for advanced mode is spread from an array, so without modes it adds no entry.
  const groups: { title: string; rows: SettingsEntry[] }[] = [
    {
      title: t('Как работает бот'),
      rows: [
        {
          Icon: NotebookPen,
          label: t('Инструкции'),
          press: callbacks.onOpenSkills,
        },
        {
          Icon: Cpu,
          label: t('Модель'),
          value: model ?? t('Модель не выбрана'),
          press: openSettingsTab('ai'),
        },
        {
          Icon: AudioLines,
          label: t('Голос'),
          value: bot.liveVoice || defaultVoice || t('mv4.none'),
          press: openSettingsTab('voice'),
        },
      ],
    },
    {
      title: t('С чем он работает'),
      rows: [
        {
          Icon: Brain,
          label: t('Что он помнит'),
          press: onOpenMemory,
        },
        { Icon: Sparkles, label: t('Навыки'), press: callbacks.onOpenSkills },
        {
          Icon: FolderOpen,
          label: t('Рабочая папка'),
          value: t('Личная'),
          press: () => onOpenTools('files'),
        },
        {
          Icon: Monitor,
          label: t('Где работает бот'),
          value: surfaceLabel,
          press: openSettingsTab('computers'),
        },
        { Icon: AppWindow, label: t('Доступные ему приложения'), press: onOpenApps },
        { Icon: KeyRound, label: t('Vault и секреты'), press: openSettingsTab('vault') },
      ],
    },
    {
      title: t('Разрешения'),
      rows: [
        {
          Icon: ShieldCheck,
          label: t('Доступ'),
          value: approvalModeLabel(effectiveApprovalMode(bot)),
          press: openSettingsTab('computers'),
        },
        {
          Icon: CircleCheck,
          label: t('Проверять перед завершением'),
          value: bot.autoApprove ? t('Выкл.') : t('Вкл.'),
          press: openSettingsTab('computers'),
        },
        ...(hasModes
          ? [
              {
                Icon: SlidersHorizontal,
                label: t('Больше — в режиме «Продвинутый»'),
                press: enableAdvancedMode,
              },
            ]
          : []),
      ],
    },
  ];
  return groups;
}
