import { hasSettingsPage } from '../../shell/screens/settingsPages';
import { hasScreen } from '../../shell/screens/table';
import { telegramSettingsUrl } from '../tabs/telegramSettingsUrl';

export type SettingsPanelId = 'telegram' | 'permissions' | 'passkeys' | 'legal';

/** Where a row of the phone's settings leads. */
export type SettingsTarget =
  | { kind: 'tab'; tab: string }
  | { kind: 'panel'; panel: SettingsPanelId }
  | { kind: 'event'; event: typeof OPEN_APPS_EVENT | typeof OPEN_AUTOMATIONS_EVENT };

export interface SettingsMenuRow {
  id: string;
  title: string;
  subtitle?: string;
  target: SettingsTarget;
}

export interface SettingsMenuGroup {
  id: string;
  title: string;
  rows: SettingsMenuRow[];
}

export interface MobileSettingsScreen {
  id: string;
  title: string;
  subtitle: string;
  parts: SettingsTarget[];
}

export const OPEN_APPS_EVENT = 'tolva:open-apps-589';
export const OPEN_AUTOMATIONS_EVENT = 'tolva:open-automations-590';

const tab = (id: string): SettingsTarget => ({ kind: 'tab', tab: id });
const panel = (id: SettingsPanelId): SettingsTarget => ({ kind: 'panel', panel: id });

const permissionsHint = 'Что бот делает сам, а что ждёт вашего «да»';

export const SETTINGS_MENU: readonly SettingsMenuGroup[] = [
  {
    id: 'account',
    title: 'Аккаунт',
    rows: [
      { id: 'profile', title: 'Владелец Tolva', target: tab('account') },
      { id: 'usage', title: 'Расход', target: tab('usage') },
      { id: 'plan', title: 'Подписка', subtitle: 'Тариф и облако', target: tab('plan') },
    ],
  },
  {
    id: 'integrations',
    title: 'Интеграции и каналы',
    rows: [
      {
        id: 'apps',
        title: 'Приложения и MCP',
        subtitle: 'Подключение сервисов и приложений',
        target: { kind: 'event', event: OPEN_APPS_EVENT },
      },
      { id: 'messengers', title: 'Мессенджеры', subtitle: 'Telegram', target: panel('telegram') },
    ],
  },
  {
    id: 'bot',
    title: 'Бот и устройства',
    rows: [
      {
        id: 'permissions',
        title: 'Права и одобрения',
        subtitle: permissionsHint,
        target: panel('permissions'),
      },
      {
        id: 'computers',
        title: 'Компьютер бота',
        subtitle: 'Компьютеры и браузер',
        target: tab('computers'),
      },
      { id: 'devices', title: 'Управление устройствами', target: tab('devices') },
      {
        id: 'memory',
        title: 'Память',
        subtitle: 'Память, сжатие и очистка',
        target: tab('storage'),
      },
      {
        id: 'vault',
        title: 'Хранилище',
        subtitle: 'Входы, ключи и карты, которыми может пользоваться бот',
        target: tab('vault'),
      },
      {
        id: 'passkeys',
        title: 'Passkeys и 2FA',
        subtitle: 'Подтверждение входа и важных действий',
        target: panel('passkeys'),
      },
      { id: 'ai', title: 'ИИ и модели', target: tab('ai') },
      { id: 'skills', title: 'Навыки и MCP', target: tab('skills') },
      {
        id: 'automations',
        title: 'Автоматизации',
        target: { kind: 'event', event: OPEN_AUTOMATIONS_EVENT },
      },
      { id: 'updates', title: 'Обновления', target: tab('updates') },
    ],
  },
  {
    id: 'app',
    title: 'Приложение и документы',
    rows: [
      {
        id: 'notifications',
        title: 'Уведомления',
        subtitle: 'Подсказки, вкладки и поведение интерфейса',
        target: tab('features'),
      },
      { id: 'theme', title: 'Тема', target: tab('appearance') },
      { id: 'language', title: 'Язык', target: tab('general') },
      { id: 'legal', title: 'Правовые документы', target: panel('legal') },
    ],
  },
  {
    id: 'advanced',
    title: 'Дополнительно',
    rows: [
      { id: 'node', title: 'Tolva Node', target: tab('node') },
      { id: 'groups', title: 'Группы ботов и резервирование', target: tab('groups') },
      { id: 'voice', title: 'Голос и звонки', target: tab('voice') },
      { id: 'servers', title: 'Ваши серверы', target: tab('servers') },
      { id: 'helpers', title: 'Помощники и изображения', target: tab('helpers') },
      { id: 'import', title: 'Импорт и экспорт', target: tab('import') },
      { id: 'limits', title: 'Лимиты', target: tab('limits') },
    ],
  },
];

/** What a phone shows of the settings: five screens of several parts each. */
export const MOBILE_SETTINGS_SCREENS: readonly MobileSettingsScreen[] = [
  {
    id: 'account_plan',
    title: 'Аккаунт и тариф',
    subtitle: 'Владелец, подписка и облако',
    parts: [tab('account'), tab('plan')],
  },
  {
    id: 'devices_qr',
    title: 'Устройства и QR',
    subtitle: 'Вход компьютера, сессии, passkeys',
    parts: [tab('devices'), panel('passkeys')],
  },
  {
    id: 'messengers_apps',
    title: 'Мессенджеры и приложения',
    subtitle: 'Telegram и подключённые сервисы',
    parts: [panel('telegram'), { kind: 'event', event: OPEN_APPS_EVENT }],
  },
  {
    id: 'permissions_c9',
    title: 'Права и одобрения (C9)',
    subtitle: permissionsHint,
    parts: [panel('permissions')],
  },
  {
    id: 'appearance_prefs',
    title: 'Язык, тема и уведомления',
    subtitle: 'Язык, тема, подсказки и документы',
    parts: [tab('general'), tab('appearance'), panel('legal')],
  },
];

/** Pages that need more room than a phone has. */
export const DESKTOP_ONLY_SETTINGS_TABS: readonly string[] = [
  'computers',
  'vault',
  'storage',
  'updates',
  'import',
  'groups',
  'servers',
  'node',
  'limits',
  'skills',
];

const deepTitles: Record<string, string> = {
  voice: 'Голос и звонки',
  ai: 'ИИ и модели',
  helpers: 'Помощники и изображения',
};

/** The title of a phone's screen that holds one page and nothing else. */
export const deepScreenTitle = (id: string): string =>
  deepTitles[id] ??
  (DESKTOP_ONLY_SETTINGS_TABS.includes(id) ? 'Полная версия (Desktop)' : 'Настройки');

const leadsTo = (id: string) => (target: SettingsTarget) =>
  target.kind === 'tab' && target.tab === id;

export function menuRowForTab(id: string): SettingsMenuRow | undefined {
  if (id === 'general' || id === 'account') return undefined;
  return SETTINGS_MENU.flatMap(({ rows }) => rows).find(({ target }) => leadsTo(id)(target));
}

const homeOf: Record<string, string> = {
  account: 'account_plan',
  plan: 'account_plan',
  usage: 'account_plan',
  features: 'appearance_prefs',
};

export function mobileScreenForTab(id: string): MobileSettingsScreen | undefined {
  if (id === 'general') return undefined;
  return MOBILE_SETTINGS_SCREENS.find((screen) =>
    homeOf[id] ? screen.id === homeOf[id] : screen.parts.some(leadsTo(id)),
  );
}

/** A page that belongs to none of the phone's screens stands alone. */
export const standaloneTabFor = (id: string): string | null =>
  id === 'general' || mobileScreenForTab(id) ? null : id;

const panelScreens = {
  permissions: 'BotAccessPanel',
  passkeys: 'PasskeysPanel',
  legal: 'AboutDialog',
} as const;

export const hasTelegram = (): boolean =>
  telegramSettingsUrl() !== null || hasScreen('TelegramBridgePanel');

/** A row is shown only when there is something behind it. */
export function isOffered(target: SettingsTarget): boolean {
  if (target.kind === 'tab') return hasSettingsPage(target.tab);
  if (target.kind === 'panel') {
    return target.panel === 'telegram' ? hasTelegram() : hasScreen(panelScreens[target.panel]);
  }
  return target.event === OPEN_APPS_EVENT
    ? hasScreen('ConnectAppsSheet')
    : hasScreen('AutomationsScreen');
}
