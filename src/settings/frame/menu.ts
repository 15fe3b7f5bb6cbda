/*
 * Describes the phone's settings in two shapes that share the same kinds of target: a grouped list
 * of rows, and screens made of several parts. Both are built once while the module loads, from the
 * list of pages and from entries written here. The functions at the end go the other way, from the
 * id of a page to the row or screen that holds it, and the title of a screen with a single page is
 * derived from that answer. These lookups compare targets, not the ids of rows.
 */
import { findTab, SETTINGS_TABS, type SettingsTab } from '../pages';

export type SettingsPanelId = 'telegram' | 'permissions' | 'passkeys' | 'legal';

/** Where a row of the phone's settings leads. */
export type SettingsTarget =
  | { kind: 'tab'; tab: string }
  | { kind: 'panel'; panel: SettingsPanelId }
  | { kind: 'event'; event: typeof OPEN_APPS_EVENT | typeof OPEN_AUTOMATIONS_EVENT }
  /** An empty place, known by its name to whoever fills it. */
  | { kind: 'slot'; slot: 'push' };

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
  /**
   * Shown together on one screen, unlike a menu row, which has a single target.
   */
  parts: SettingsTarget[];
  /** A page that has no part here and no screen of its own. */
  standsFor?: string;
}

export const OPEN_APPS_EVENT = 'tolva:open-apps-589';
export const OPEN_AUTOMATIONS_EVENT = 'tolva:open-automations-590';

/**
 * Has to stand above the lists: page() is hoisted, but it calls this constant while ownPlaces is
 * being built.
 */
const tab = (id: string): SettingsTarget => ({ kind: 'tab', tab: id });
const panel = (id: SettingsPanelId): SettingsTarget => ({ kind: 'panel', panel: id });

const permissionsHint = 'Что бот делает сам, а что ждёт вашего «да»';

function page(id: string): SettingsMenuRow {
  const { label = id, row } = findTab(id) ?? {};
  // The page's own row may replace the title and add a subtitle. The target is set last, so
  // nothing in that row can lead elsewhere.
  return { id, title: label, ...row, target: tab(id) };
}

const ownPlaces: readonly SettingsMenuGroup[] = [
  { id: 'account', title: 'Аккаунт', rows: [page('account'), page('usage'), page('plan')] },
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
      page('computers'),
      page('devices'),
      page('storage'),
      page('vault'),
      {
        id: 'passkeys',
        title: 'Passkey и 2FA',
        subtitle: 'Подтверждение входа и важных действий',
        target: panel('passkeys'),
      },
      page('ai'),
      page('skills'),
      {
        id: 'automations',
        title: 'Автоматизации',
        target: { kind: 'event', event: OPEN_AUTOMATIONS_EVENT },
      },
      page('updates'),
    ],
  },
  {
    id: 'app',
    title: 'Приложение и документы',
    rows: [
      page('features'),
      page('appearance'),
      page('general'),
      { id: 'legal', title: 'Правовые документы', target: panel('legal') },
    ],
  },
];

/**
 * Takes the id first and returns a test, so that it can be handed to some() as it is. Panels,
 * events and slots do not match, even where their name equals the id.
 */
const leadsTo = (id: string) => (target: SettingsTarget) =>
  target.kind === 'tab' && target.tab === id;

/**
 * Looks at targets, so the 'permissions' row, which opens a panel, gives no place to a page with
 * the same id.
 */
const hasPlace = ({ id }: SettingsTab): boolean =>
  ownPlaces.some(({ rows }) => rows.some(({ target }) => leadsTo(id)(target)));

/**
 * A page without a hint is passed over here and reaches the last group just when lastPages names
 * it.
 */
const otherPages = SETTINGS_TABS.filter((page) => page.hint && !hasPlace(page)).map(({ id }) => id);
/**
 * These come first in the last group, in this order. The Set in SETTINGS_MENU keeps the first of
 * two equal ids, so if otherPages holds 'voice' too, it is listed once, at its place here.
 */
const lastPages = ['node', 'groups', 'voice', 'servers', 'helpers', 'import', 'limits'];

/** The list of a narrow window. A page without a place of its own joins the last group. */
export const SETTINGS_MENU: readonly SettingsMenuGroup[] = [
  ...ownPlaces,
  {
    id: 'advanced',
    title: 'Дополнительно',
    rows: [...new Set([...lastPages, ...otherPages])].map(page),
  },
];

/** What a phone shows of the settings: five screens of several parts each. */
export const MOBILE_SETTINGS_SCREENS: readonly MobileSettingsScreen[] = [
  {
    id: 'account_plan',
    title: 'Аккаунт и тариф',
    subtitle: 'Владелец, подписка и облако',
    parts: [tab('account'), tab('plan')],
    standsFor: 'usage',
  },
  {
    id: 'devices_qr',
    title: 'Устройства и QR',
    subtitle: 'Вход компьютера, сессии, Passkey',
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
    parts: [tab('general'), tab('appearance'), { kind: 'slot', slot: 'push' }, panel('legal')],
    standsFor: 'features',
  },
];

/**
 * Gives no row for 'general' and 'account', although the menu lists both; callers have to handle
 * undefined for them as for an unlisted page.
 */
export function menuRowForTab(id: string): SettingsMenuRow | undefined {
  if (id === 'general' || id === 'account') return undefined;
  return SETTINGS_MENU.flatMap(({ rows }) => rows).find(({ target }) => leadsTo(id)(target));
}

/**
 * Finds a screen by its parts or by the page it stands for: 'plan' and 'usage' both give
 * 'account_plan', the second through standsFor. 'general' is turned away first, though
 * 'appearance_prefs' has it as a part.
 */
export function mobileScreenForTab(id: string): MobileSettingsScreen | undefined {
  if (id === 'general') return undefined;
  return MOBILE_SETTINGS_SCREENS.find(
    ({ parts, standsFor }) => standsFor === id || parts.some(leadsTo(id)),
  );
}

/** A page that belongs to none of the phone's screens stands alone. */
export const standaloneTabFor = (id: string): string | null =>
  id === 'general' || mobileScreenForTab(id) ? null : id;

/** The title of a phone's screen that holds one page and nothing else. */
export function deepScreenTitle(id: string): string {
  // Yields a page just for an id that stands alone. 'usage' belongs to 'account_plan', so it gets
  // the general title, as does an unknown id.
  const page = standaloneTabFor(id) ? findTab(id) : undefined;
  // Tested before the hint, so a page for the desktop gets this title whether it has a hint or
  // not.
  if (page?.isForDesktop) return 'Полная версия (Desktop)';
  return page?.hint ? page.label : 'Настройки';
}
