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
import { effectiveApprovalMode, effectiveSurface } from '../../../../engine/computerGuards';
import type { Bot } from '../../../../engine/records/types';
import { useI18n } from '../../../../i18n/I18nProvider';
import { surfaceLabel } from '../../../../shell/engineState/screen/surfaceRules';
import { approvalModeLabel } from '../../../../shell/engineState/session/approvalRules';
import { useStore } from '../../../../shell/kit/useStore';
import { hasSettingsPage } from '../../../../shell/screens/settingsPages';
import { hasScreen } from '../../../../shell/screens/table';
import { useWorkspace } from '../../../../shell/screens/useWorkspace';
import { modelName } from '../../modelName';

interface SettingsLine {
  Icon: LucideIcon;
  label: string;
  value?: string;
  /** Missing while its place does not exist; then the line is left out. */
  press: (() => void) | undefined;
}

/** What is set for a bot, in groups of lines that lead to where it is changed. */
export function useSettingsRows(bot: Bot, onClose: () => void) {
  const { t } = useI18n();
  const { engine, ways } = useWorkspace();
  const model = useStore(engine, (state) => modelName(bot, state.instances));
  const commonVoice = useStore(engine, (state) => state.surfaceStatus?.config?.live.voice);
  const { onOpenSkills, onOpenApps, onOpenMemory, onOpenTools, onOpenSettings } = ways;
  const toSettings = (tab: string) =>
    hasSettingsPage(tab) ? () => onOpenSettings(tab) : undefined;
  const toComputers = toSettings('computers');
  const toAdvanced = () => {
    ways.onModeChange('advanced');
    onClose();
  };

  const groups: { title: string; rows: SettingsLine[] }[] = [
    {
      title: t('Как работает бот'),
      rows: [
        { Icon: NotebookPen, label: t('Инструкции'), press: onOpenSkills },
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
          press: hasScreen('MemoryPanel') ? onOpenMemory : undefined,
        },
        { Icon: Sparkles, label: t('Навыки'), press: onOpenSkills },
        {
          Icon: FolderOpen,
          label: t('Рабочая папка'),
          value: t('Личная'),
          press: onOpenTools && (() => onOpenTools('files')),
        },
        {
          Icon: Monitor,
          label: t('Где работает бот'),
          value: surfaceLabel(effectiveSurface(bot)),
          press: toComputers,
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
          press: toComputers,
        },
        {
          Icon: CircleCheck,
          label: t('Проверять перед завершением'),
          value: bot.autoApprove ? t('Выкл.') : t('Вкл.'),
          press: toComputers,
        },
        {
          Icon: SlidersHorizontal,
          label: t('Больше — в режиме «Продвинутый»'),
          press: toAdvanced,
        },
      ],
    },
  ];
  return groups.map(({ title, rows }) => ({ title, rows: rows.filter(({ press }) => press) }));
}
