import {
  Archive,
  BarChart3,
  Bot,
  Cloud,
  Cpu,
  Download,
  Gauge,
  HardDrive,
  ImageIcon,
  KeyRound,
  Languages,
  type LucideIcon,
  Mic,
  Monitor,
  Palette,
  Puzzle,
  RefreshCw,
  Server,
  Smartphone,
  ToggleRight,
  User,
  Users,
} from 'lucide-react';
import { hasSettingsPage } from '../../shell/screens/settingsPages';
import { isFoundBy } from './pageWords';

export interface SettingsTab {
  id: string;
  label: string;
  Icon: LucideIcon;
  /** Shown only to those who want to see everything. */
  isAdvanced?: true;
}

/** Every page of the settings, in the order of the list. */
export const SETTINGS_TABS: readonly SettingsTab[] = [
  { id: 'general', label: 'Общие', Icon: Languages },
  { id: 'account', label: 'Аккаунт', Icon: User },
  { id: 'node', label: 'Tolva Node', Icon: Cpu },
  { id: 'ai', label: 'ИИ и модели', Icon: Bot },
  { id: 'groups', label: 'Группы ботов и резервирование', Icon: Users },
  { id: 'voice', label: 'Голос и звонки', Icon: Mic, isAdvanced: true },
  { id: 'servers', label: 'Ваши серверы', Icon: Server, isAdvanced: true },
  { id: 'helpers', label: 'Помощники и изображения', Icon: ImageIcon, isAdvanced: true },
  { id: 'devices', label: 'Устройства', Icon: Smartphone },
  { id: 'plan', label: 'Тариф и облако', Icon: Cloud },
  { id: 'usage', label: 'Расходы и лимиты', Icon: BarChart3 },
  { id: 'limits', label: 'Лимиты', Icon: Gauge },
  { id: 'import', label: 'Импорт и экспорт', Icon: Archive },
  { id: 'bots_import', label: 'mig86.menu', Icon: Download },
  { id: 'appearance', label: 'Оформление и приватность', Icon: Palette },
  { id: 'vault', label: 'Хранилище', Icon: KeyRound },
  { id: 'computers', label: 'Компьютеры и браузер', Icon: Monitor },
  { id: 'features', label: 'Функции', Icon: ToggleRight },
  { id: 'storage', label: 'Память, сжатие и очистка', Icon: HardDrive },
  { id: 'skills', label: 'Навыки и MCP', Icon: Puzzle },
  { id: 'updates', label: 'Обновления', Icon: RefreshCw },
];

const ownTitles: Record<string, string> = {
  bots_import: 'mig86.title',
  general: 'Язык',
  appearance: 'Оформление',
};

const findTab = (id: string) => SETTINGS_TABS.find((tab) => tab.id === id);

/** The title over a single page; none for an unknown one. */
export const settingsTabTitle = (id: string): string | undefined =>
  ownTitles[id] ?? findTab(id)?.label;

export const isAdvancedTab = (id: string): boolean => findTab(id)?.isAdvanced === true;

/** Without the advanced pages, their place is taken by the page that they are parts of. */
export const effectiveTab = (id: string, isAdvanced: boolean): string =>
  isAdvancedTab(id) && !isAdvanced ? 'ai' : id;

interface TabFilter {
  query: string;
  isAdvanced: boolean;
  translate: (text: string) => string;
  isOffered?: (id: string) => boolean;
}

export function findTabs({
  query,
  isAdvanced,
  translate,
  isOffered = hasSettingsPage,
}: TabFilter): SettingsTab[] {
  return SETTINGS_TABS.filter(
    ({ id, label, isAdvanced: isForFew }) =>
      isOffered(id) && (isAdvanced || !isForFew) && isFoundBy(query, [translate(label), id], id),
  );
}
