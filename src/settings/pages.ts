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
import type { ComponentType } from 'react';
import type { SettingsPageProps } from '../shell/screens/settingsPageProps';

export interface SettingsTab {
  id: string;
  label: string;
  /** The title over the page, where it differs. */
  title?: string;
  Icon: LucideIcon;
  /** Shown only to those who want to see everything. */
  isAdvanced?: true;
  /** Needs more room than a phone has. */
  isForDesktop?: true;
  /** What the search says of the page. One without it stands in the list of all pages only. */
  hint?: string;
  /** What stands on the page, in the words by which people look for it, in both languages. */
  words?: string;
  /** Its row in the list of a narrow window, where that differs. */
  row?: { id?: string; title?: string; subtitle?: string };
  load: () => Promise<ComponentType<SettingsPageProps>>;
}

/**
 * Every page of the settings, in the order of the list. A page joins by its entry here: the list
 * of sections, the search, the first page and both lists for phones are views of it.
 */
export const SETTINGS_TABS: readonly SettingsTab[] = [
  {
    id: 'general',
    label: 'Общие',
    title: 'Язык',
    Icon: Languages,
    hint: 'Язык, звук, поведение приложения',
    words:
      'language язык chat color colour цвет чата enter send key отправка клавиша microphone микрофон sound звук',
    row: { id: 'language', title: 'Язык' },
    load: async () => (await import('./tabs/GeneralSettings')).GeneralSettings,
  },
  {
    id: 'account',
    label: 'Аккаунт',
    Icon: User,
    hint: 'Аккаунт, вход и безопасность',
    words: 'owner владелец email почта sign out log out выйти выход session сессия devices',
    row: { id: 'profile', title: 'Владелец Tolva' },
    load: async () => (await import('./tabs/AccountSettings')).AccountSettings,
  },
  {
    id: 'node',
    label: 'Tolva Node',
    Icon: Cpu,
    isForDesktop: true,
    hint: 'Этот компьютер как узел Tolva',
    words: 'computer компьютер version версия address адрес',
    load: async () => (await import('./tabs/NodeSettings')).NodeSettings,
  },
  {
    id: 'ai',
    label: 'ИИ и модели',
    Icon: Bot,
    hint: 'Провайдеры, модели и доступность',
    words:
      'model модель provider провайдер api key ключ api ollama lm studio openai claude gemini connect подключить',
    load: async () => (await import('../models/providers/AiModelsSettings')).AiModelsSettings,
  },
  {
    id: 'groups',
    label: 'Группы ботов и резервирование',
    Icon: Users,
    isForDesktop: true,
    hint: 'Группы и запасные модели',
    words: 'backup model запасная модель failover group группа',
    load: async () => (await import('../models/groups/ModelGroupsSettings')).ModelGroupsSettings,
  },
  {
    id: 'voice',
    label: 'Голос и звонки',
    Icon: Mic,
    isAdvanced: true,
    hint: 'Голосовой ввод и озвучивание',
    words: 'voice голос speech речь speak listen озвучка слушать read aloud вслух',
    load: async () => (await import('../models/providers/AiModelsSettings')).VoiceSettings,
  },
  {
    id: 'servers',
    label: 'Ваши серверы',
    Icon: Server,
    isAdvanced: true,
    isForDesktop: true,
    hint: 'Свои серверы и MCP',
    words: 'model server сервер моделей ollama lm studio',
    load: async () => (await import('../models/providers/AiModelsSettings')).ModelServersSettings,
  },
  {
    id: 'helpers',
    label: 'Помощники и изображения',
    Icon: ImageIcon,
    isAdvanced: true,
    hint: 'Вспомогательные модели и генерация изображений',
    words: 'image picture картинка изображение video видео',
    load: async () => (await import('../models/providers/AiModelsSettings')).HelperSettings,
  },
  {
    id: 'devices',
    label: 'Устройства',
    Icon: Smartphone,
    hint: 'Телефон, Wi‑Fi, Tailscale и подключённые устройства',
    words: 'phone телефон tablet планшет mobile qr pair connect подключить код device устройство',
    row: { title: 'Управление устройствами' },
    load: async () => (await import('../account/devices/DevicesSettings')).DevicesSettings,
  },
  {
    id: 'plan',
    label: 'Тариф и облако',
    Icon: Cloud,
    hint: 'Тариф и облачный компьютер',
    words: 'plan price upgrade pro подписка тариф цена облако',
    row: { title: 'Подписка', subtitle: 'Тариф и облако' },
    load: async () => (await import('./updates/upgrades/PlanSettings')).PlanSettings,
  },
  {
    id: 'usage',
    label: 'Расходы и лимиты',
    Icon: BarChart3,
    hint: 'Расход моделей и лимиты',
    words:
      'usage spending cost money price budget tokens расход расходы траты деньги цена бюджет токены limit лимит cap',
    row: { title: 'Расход' },
    load: async () => (await import('../models/usage/SpendLimitsSettings')).SpendLimitsSettings,
  },
  {
    id: 'limits',
    label: 'Лимиты',
    Icon: Gauge,
    isForDesktop: true,
    hint: 'Лимиты расходов по ботам',
    words: 'limit лимит storage место file size размер файла',
    load: async () => (await import('../models/usage/ServerLimitsForm')).ServerLimitsForm,
  },
  {
    id: 'import',
    label: 'Импорт и экспорт',
    Icon: Archive,
    isForDesktop: true,
    hint: 'Перенос данных из других систем',
    title: 'Импорт памяти',
    words:
      'backup restore archive save copy резервная копия бэкап восстановить восстановление архив bring over move agent перенести перенос агент claude chatgpt grok muse zip',
    load: async () => (await import('../migration/hub/ImportExportTab')).ImportExportSettingsTab,
  },
  {
    id: 'bots_import',
    label: 'mig86.menu',
    title: 'mig86.title',
    Icon: Download,
    load: async () =>
      (await import('../migration/predecessor/ImportBotsSection')).ImportBotsSettingsTab,
  },
  {
    id: 'appearance',
    label: 'Оформление и приватность',
    title: 'Оформление · настройки',
    Icon: Palette,
    hint: 'Тема, акцент и приватность',
    words:
      'theme тема dark light темная светлая color colour цвет accent акцент look вид classic классический privacy приватность',
    row: { id: 'theme', title: 'Тема' },
    load: async () => (await import('./tabs/AppearanceSettings')).AppearanceSettings,
  },
  {
    id: 'vault',
    label: 'Сейф ключей',
    Icon: KeyRound,
    isForDesktop: true,
    hint: 'Ключи и секреты',
    words:
      'vault passwords пароли пароль secret секрет api keys ключ ключи token токен login логин',
    row: { subtitle: 'Входы, ключи и карты, которыми может пользоваться бот' },
    load: async () => (await import('./vault/VaultSettings')).VaultSettings,
  },
  {
    id: 'computers',
    label: 'Компьютеры и браузер',
    Icon: Monitor,
    isForDesktop: true,
    hint: 'Компьютеры ботов и браузер',
    words:
      'browser браузер chrome chromium local network lan локальная сеть доступ access proxy прокси vps ssh server сервер vnc screen экран desktop рабочий стол remote удаленный компьютер',
    row: { title: 'Компьютер бота', subtitle: 'Компьютеры и браузер' },
    load: async () => (await import('../computers/page/ComputersSettings')).ComputersSettings,
  },
  {
    id: 'features',
    label: 'Функции',
    Icon: ToggleRight,
    hint: 'Дополнительные возможности',
    words: 'features функции suggestions подсказки replies ответы tabs вкладки',
    row: {
      id: 'notifications',
      title: 'Уведомления',
      subtitle: 'Подсказки, вкладки и поведение интерфейса',
    },
    load: async () => (await import('./tabs/FeaturesSettings')).FeaturesSettings,
  },
  {
    id: 'storage',
    label: 'Память, компакт и очистка',
    Icon: HardDrive,
    isForDesktop: true,
    hint: 'Хранилище и очистка',
    words:
      'disk space full clean compact cache trash место диск очистка сжатие кэш корзина карантин',
    row: { id: 'memory', title: 'Память', subtitle: 'Память, компакт и очистка' },
    load: async () => (await import('./storage/StorageCleanupSettings')).StorageCleanupSettings,
  },
  {
    id: 'skills',
    label: 'Навыки и MCP',
    Icon: Puzzle,
    isForDesktop: true,
    words: 'skills навыки навык tools инструменты инструмент plugin плагин mcp server сервер',
    load: async () => (await import('../connectors/SkillsMcpSettings')).SkillsMcpSettings,
  },
  {
    id: 'updates',
    label: 'Обновления',
    Icon: RefreshCw,
    isForDesktop: true,
    hint: 'Версия Tolva и обновления',
    words: 'version версия update обновление news новости release релиз',
    load: async () => (await import('./updates/UpdatesSettings')).UpdatesSettings,
  },
];

export const findTab = (id: string): SettingsTab | undefined =>
  SETTINGS_TABS.find((tab) => tab.id === id);
