/*
 * Holds the table of settings tabs and the lookup by id. Each entry combines the texts for lists
 * and search with a `load` function that imports the page only when called, so building a menu
 * does not load any page. The home page and the narrow menu read this table while their own
 * modules load, which works because the page modules are not imported at the top here. The
 * optional fields steer behaviour elsewhere: `hint` and `isForDesktop` affect phone titles, and
 * `row` changes ids and texts in the narrow menu.
 */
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
  /**
   * Must be unique, because `findTab` returns the first match. The tab search also compares it
   * with the query, so `VAULT` finds `vault`.
   */
  id: string;
  /**
   * A source text or a translation key such as `mig86.menu`. `findTabs` translates it before
   * searching.
   */
  label: string;
  /** The heading of the page, if it differs from the label. */
  title?: string;
  Icon: LucideIcon;
  /** Hidden until the user shows the advanced settings. */
  isAdvanced?: true;
  /** Needs a larger screen than that of a phone. */
  isForDesktop?: true;
  /**
   * The description in search results. Tabs without it are only listed there if the user searches
   * for their name or keywords.
   */
  hint?: string;
  /** Search keywords for the content of the page, in both languages. */
  keywords?: string;
  /** Other texts for the row of this tab in the menu of narrow windows. */
  row?: { id?: string; title?: string; subtitle?: string };
  /**
   * Resolves to the component itself, not to the module, and rejects if the import fails.
   */
  load: () => Promise<ComponentType<SettingsPageProps>>;
}

/**
 * All settings tabs, in display order. The section list, the search, the home page and the phone
 * menus are built from this list, so a new tab only needs an entry here.
 */
export const SETTINGS_TABS: readonly SettingsTab[] = [
  {
    id: 'general',
    label: 'Общие',
    title: 'Язык',
    Icon: Languages,
    hint: 'Язык, звук, поведение приложения',
    keywords:
      'language язык chat color colour цвет чата enter send key отправка клавиша microphone микрофон sound звук',
    row: { id: 'language', title: 'Язык' },
    // The page modules export their components by name, so each loader waits for the module and
    // then picks one. On the home page this tab appears as the row `language`.
    load: async () => (await import('./tabs/GeneralSettings')).GeneralSettings,
  },
  {
    id: 'account',
    label: 'Аккаунт',
    Icon: User,
    hint: 'Аккаунт, вход и безопасность',
    keywords: 'owner владелец email почта sign out log out выйти выход session сессия devices',
    row: { id: 'profile', title: 'Владелец Tolva' },
    // The narrow menu shows this tab under the row id `profile`, but `menuRowForTab` returns no
    // row for it.
    load: async () => (await import('./tabs/AccountSettings')).AccountSettings,
  },
  {
    id: 'node',
    label: 'Tolva Node',
    Icon: Cpu,
    isForDesktop: true,
    hint: 'Этот компьютер как узел Tolva',
    keywords: 'computer компьютер version версия address адрес',
    // Comes first in the last group of the narrow menu, because `lastTabs` starts with it.
    load: async () => (await import('./tabs/NodeSettings')).NodeSettings,
  },
  {
    id: 'ai',
    label: 'ИИ и модели',
    Icon: Bot,
    hint: 'Провайдеры, модели и доступность',
    keywords:
      'model модель provider провайдер api key ключ api ollama lm studio openai claude gemini connect подключить',
    // `voice`, `servers` and `helpers` load other components from the same module, so after one of
    // them is open the import does not fetch it again. This tab also replaces those three while
    // advanced settings are hidden.
    load: async () => (await import('../models/providers/AiModelsSettings')).AiModelsSettings,
  },
  {
    id: 'groups',
    label: 'Группы ботов и резервирование',
    Icon: Users,
    isForDesktop: true,
    hint: 'Группы и резервные модели',
    keywords: 'backup model запасная модель failover group группа',
    // The keyword `backup` is meant for models here, but a home page search for it lists this tab
    // too, after `import` and the place `backup`.
    load: async () => (await import('../models/groups/ModelGroupsSettings')).ModelGroupsSettings,
  },
  {
    id: 'voice',
    label: 'Голос и звонки',
    Icon: Mic,
    isAdvanced: true,
    hint: 'Голосовой ввод и озвучивание',
    keywords: 'voice голос speech речь speak listen озвучка слушать read aloud вслух',
    // Left out by `findTabs` outside the advanced mode. The home page search does not check
    // `isAdvanced` itself, so it can still find this tab.
    load: async () => (await import('../models/providers/AiModelsSettings')).VoiceSettings,
  },
  {
    id: 'servers',
    label: 'Ваши серверы',
    Icon: Server,
    isAdvanced: true,
    isForDesktop: true,
    hint: 'Свои серверы и MCP',
    keywords: 'model server сервер моделей ollama lm studio',
    load: async () => (await import('../models/providers/AiModelsSettings')).ModelServersSettings,
  },
  {
    id: 'helpers',
    label: 'Помощники и изображения',
    Icon: ImageIcon,
    isAdvanced: true,
    hint: 'Вспомогательные модели и генерация изображений',
    keywords: 'image picture картинка изображение video видео',
    load: async () => (await import('../models/providers/AiModelsSettings')).HelperSettings,
  },
  {
    id: 'devices',
    label: 'Устройства',
    Icon: Smartphone,
    hint: 'Телефон, Wi‑Fi, Tailscale и подключённые устройства',
    keywords:
      'phone телефон tablet планшет mobile qr pair connect подключить код device устройство',
    row: { title: 'Управление устройствами' },
    // `row` sets only a title here, so the menu row keeps the id `devices`.
    load: async () => (await import('../account/devices/DevicesSettings')).DevicesSettings,
  },
  {
    id: 'plan',
    label: 'Тариф и облако',
    Icon: Cloud,
    hint: 'Тариф и облачный компьютер',
    keywords: 'plan price upgrade pro подписка тариф цена облако',
    row: { title: 'Подписка', subtitle: 'Тариф и облако' },
    load: async () => (await import('./updates/upgrades/PlanSettings')).PlanSettings,
  },
  {
    id: 'usage',
    label: 'Расходы и лимиты',
    Icon: BarChart3,
    hint: 'Расход моделей и лимиты',
    keywords:
      'usage spending cost money price budget tokens расход расходы траты деньги цена бюджет токены limit лимит cap',
    row: { title: 'Расход' },
    // On a phone this tab leads to the screen `account_plan`, which names it in `standsFor` but
    // does not contain it.
    load: async () => (await import('../models/usage/SpendLimitsSettings')).SpendLimitsSettings,
  },
  {
    id: 'limits',
    label: 'Лимиты',
    Icon: Gauge,
    isForDesktop: true,
    hint: 'Лимиты расходов по ботам',
    keywords: 'limit лимит storage место file size размер файла',
    // A search for «лимиты» finds this tab and `usage`, because the label of `usage` contains the
    // word as well.
    load: async () => (await import('../models/usage/ServerLimitsForm')).ServerLimitsForm,
  },
  {
    id: 'import',
    label: 'Импорт и экспорт',
    Icon: Archive,
    isForDesktop: true,
    hint: 'Перенос данных из других систем',
    title: 'Импорт памяти',
    keywords:
      'backup restore archive save copy резервная копия бэкап восстановить восстановление архив bring over move agent перенести перенос агент claude chatgpt grok muse zip',
    // The heading differs from the label: lists show «Импорт и экспорт», while `settingsTabTitle`
    // returns «Импорт памяти».
    load: async () =>
      (await import('../migration/hub/ImportExportSettingsTab')).ImportExportSettingsTab,
  },
  {
    id: 'bots_import',
    label: 'mig86.menu',
    title: 'mig86.title',
    Icon: Download,
    // Without a `hint`, this tab gets no row in the narrow menu, and on a phone it has the general
    // title instead of its label.
    load: async () => (await import('../migration/kova/ImportBotsSection')).ImportBotsSettingsTab,
  },
  {
    id: 'appearance',
    label: 'Оформление и приватность',
    title: 'Оформление · настройки',
    Icon: Palette,
    hint: 'Тема, акцент и приватность',
    keywords:
      'theme тема dark light темная светлая color colour цвет accent акцент look вид classic классический privacy приватность',
    row: { id: 'theme', title: 'Тема' },
    // The home page row with the key `appearance` opens a panel, not this tab. It shares the tab's
    // id, so it is found by these keywords and no second row is added.
    load: async () => (await import('./tabs/AppearanceSettings')).AppearanceSettings,
  },
  {
    id: 'vault',
    label: 'Сейф ключей',
    Icon: KeyRound,
    isForDesktop: true,
    hint: 'Ключи и секреты',
    keywords:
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
    keywords:
      'browser браузер chrome chromium local network lan локальная сеть доступ access proxy прокси vps ssh server сервер vnc screen экран desktop рабочий стол remote удаленный компьютер',
    row: { title: 'Компьютер бота', subtitle: 'Компьютеры и браузер' },
    // The home page links to a panel under the key `botComputers`, so this tab gets its own row
    // there only in search results. `vnc` finds it through these keywords.
    load: async () =>
      (await import('../computers/settingsPage/ComputersSettings')).ComputersSettings,
  },
  {
    id: 'features',
    label: 'Функции',
    Icon: ToggleRight,
    hint: 'Дополнительные возможности',
    keywords: 'features функции suggestions подсказки replies ответы tabs вкладки',
    row: {
      id: 'notifications',
      title: 'Уведомления',
      subtitle: 'Подсказки, вкладки и поведение интерфейса',
    },
    // The row id `notifications` is not a tab id, so look this tab up by `features`. On a phone it
    // leads to `appearance_prefs`.
    load: async () => (await import('./tabs/FeaturesSettings')).FeaturesSettings,
  },
  {
    id: 'storage',
    label: 'Память, компакт и очистка',
    Icon: HardDrive,
    isForDesktop: true,
    hint: 'Хранилище и очистка',
    keywords:
      'disk space full clean compact cache trash место диск очистка сжатие кэш корзина карантин',
    row: { id: 'memory', title: 'Память', subtitle: 'Память, компакт и очистка' },
    // The narrow menu shows this tab as the row `memory`. On a phone it stands alone under the
    // desktop title, because `isForDesktop` is checked before `hint`.
    load: async () => (await import('./storage/StorageCleanupSettings')).StorageCleanupSettings,
  },
  {
    id: 'skills',
    label: 'Навыки и MCP',
    Icon: Puzzle,
    isForDesktop: true,
    keywords: 'skills навыки навык tools инструменты инструмент plugin плагин mcp server сервер',
    // Has no `hint`, so it would be missing from the narrow menu without its fixed row in the
    // group `bot`.
    load: async () => (await import('../connectors/SkillsMcpSettings')).SkillsMcpSettings,
  },
  {
    id: 'updates',
    label: 'Обновления',
    Icon: RefreshCw,
    isForDesktop: true,
    hint: 'Версия Tolva и обновления',
    keywords: 'version версия update обновление news новости release релиз',
    load: async () => (await import('./updates/UpdatesSettings')).UpdatesSettings,
  },
];

/**
 * Compares the id exactly, including case, and returns undefined for an unknown one. Ids can come
 * from outside this list, so callers need a fallback, as `createTabRow` has with the id as label.
 */
export const findTab = (id: string): SettingsTab | undefined =>
  SETTINGS_TABS.find((tab) => tab.id === id);
