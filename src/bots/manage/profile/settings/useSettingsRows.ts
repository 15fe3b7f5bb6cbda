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

interface SettingsLine {
  Icon: LucideIcon;
  label: string;
  value?: string;
  press: () => void;
}

/** What is set for a bot, in groups of lines that lead to where it is changed. */
export function useSettingsRows(bot: Bot, onClose: () => void) {
  const { t } = useI18n();
  const { engine, callbacks } = useWorkspace();
  // Phones have one mode.
  const hasModes = useDeviceProfile().capabilities.showSimpleAdvancedSwitch;
  const model = useStore(engine, (state) => modelName(bot, state.instances));
  const place = useStore(engine, () => botSurfaceLabel(bot));
  const commonVoice = useStore(engine, (state) => state.surfaceStatus?.config?.live.voice);
  const { onOpenApps, onOpenMemory, onOpenTools, onOpenSettings } = callbacks;
  const toSettings = (tab: string) => () => onOpenSettings(tab);
  const toAdvanced = () => {
    callbacks.onModeChange('advanced');
    onClose();
    engine.setNotice(t('Включён режим «Продвинутый»: рядом со списком ботов видны чаты бота.'));
  };

  const groups: { title: string; rows: SettingsLine[] }[] = [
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
          press: toSettings('ai'),
        },
        {
          Icon: AudioLines,
          label: t('Голос'),
          value: bot.liveVoice || commonVoice || t('mv4.none'),
          press: toSettings('voice'),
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
          value: place,
          press: toSettings('computers'),
        },
        { Icon: AppWindow, label: t('Доступные ему приложения'), press: onOpenApps },
        { Icon: KeyRound, label: t('Vault и секреты'), press: toSettings('vault') },
      ],
    },
    {
      title: t('Разрешения'),
      rows: [
        {
          Icon: ShieldCheck,
          label: t('Доступ'),
          value: approvalModeLabel(effectiveApprovalMode(bot)),
          press: toSettings('computers'),
        },
        {
          Icon: CircleCheck,
          label: t('Проверять перед завершением'),
          value: bot.autoApprove ? t('Выкл.') : t('Вкл.'),
          press: toSettings('computers'),
        },
        ...(hasModes
          ? [
              {
                Icon: SlidersHorizontal,
                label: t('Больше — в режиме «Продвинутый»'),
                press: toAdvanced,
              },
            ]
          : []),
      ],
    },
  ];
  return groups;
}
