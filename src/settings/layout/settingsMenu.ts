/*
 * Builds the grouped menu of narrow windows and the phone screens, and finds where a given tab
 * opens in each of them. Both consist of targets, which name a tab, a panel, an event or a slot.
 * Rows for tabs take their texts from `SETTINGS_TABS`, and the last menu group collects the tabs
 * that the main groups leave out. On a phone, a tab either belongs to a screen or stands alone,
 * and `deepScreenTitle` depends on that choice. Everything is built while the module loads, so the
 * order of the constants matters.
 */
import { findTab, SETTINGS_TABS, type SettingsTab } from '../pages';

export type SettingsPanelId = 'telegram' | 'permissions' | 'passkeys' | 'legal';

/** What a row of the phone settings opens. */
export type SettingsTarget =
  | { kind: 'tab'; tab: string }
  | { kind: 'panel'; panel: SettingsPanelId }
  | { kind: 'event'; event: typeof OPEN_APPS_EVENT | typeof OPEN_AUTOMATIONS_EVENT }
  /** An empty element that other code finds by its data attribute and fills. */
  | { kind: 'slot'; slot: 'push' };

export interface SettingsMenuRow {
  /**
   * Not always the tab id: the row for `storage` has the id `memory`. To find the row of a tab,
   * compare the target instead.
   */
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
   * Tabs listed here open this screen instead of standing alone, except `general`, which the
   * lookups treat separately.
   */
  parts: SettingsTarget[];
  /** The id of a tab that opens this screen, although the screen does not contain it. */
  standsFor?: string;
}

/**
 * Must stay above `mainGroups`, which reads both event names while the module loads.
 * `SettingsTarget` takes its allowed values from these constants.
 */
export const OPEN_APPS_EVENT = 'tolva:open-apps-589';
export const OPEN_AUTOMATIONS_EVENT = 'tolva:open-automations-590';

const tab = (id: string): SettingsTarget => ({ kind: 'tab', tab: id });
const panel = (id: SettingsPanelId): SettingsTarget => ({ kind: 'panel', panel: id });

const permissionsHint = 'Что бот делает сам, а что ждёт вашего «да»';

/**
 * Creates the row of a tab. The tab's `row` texts replace the id and title, but the target is set
 * last and keeps the real tab id. For `storage` this gives the id `memory`, the title «Память» and
 * the target `storage`. An unknown id becomes its own title.
 */
function page(id: string): SettingsMenuRow {
  const { label = id, row } = findTab(id) ?? {};
  return { id, title: label, ...row, target: tab(id) };
}

/**
 * Kept apart from `SETTINGS_MENU` because the last group can only be worked out once these rows
 * are known.
 */
const mainGroups: readonly SettingsMenuGroup[] = [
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
 * Returns a test for one tab id, in a form that fits `some` on a list of targets.
 */
const opensTab = (id: string) => (target: SettingsTarget) =>
  target.kind === 'tab' && target.tab === id;

const isInMainGroup = ({ id }: SettingsTab): boolean =>
  mainGroups.some(({ rows }) => rows.some(({ target }) => opensTab(id)(target)));

/**
 * Picks up tabs that have no row in the main groups, so a new tab with a `hint` appears in the
 * menu without a change here. A tab without a hint, such as `bots_import`, needs a fixed row to be
 * listed.
 */
const otherTabs = SETTINGS_TABS.filter((page) => page.hint && !isInMainGroup(page)).map(
  ({ id }) => id,
);
/**
 * Sets the order at the start of the last group. The `Set` below keeps the first occurrence, so
 * tabs also present in `otherTabs` are not repeated and others follow at the end. An id that
 * already has a row in the main groups would appear twice.
 */
const lastTabs = ['node', 'groups', 'voice', 'servers', 'helpers', 'import', 'limits'];

/** The menu of narrow windows. Tabs without a fixed group are added to the last one. */
export const SETTINGS_MENU: readonly SettingsMenuGroup[] = [
  ...mainGroups,
  {
    id: 'advanced',
    title: 'Дополнительно',
    rows: [...new Set([...lastTabs, ...otherTabs])].map(page),
  },
];

/** The five screens of the phone settings, each with several parts. */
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

export function menuRowForTab(id: string): SettingsMenuRow | undefined {
  // These two tabs do have rows, with the ids `language` and `profile`, but this lookup reports
  // none for them.
  if (id === 'general' || id === 'account') return undefined;
  return SETTINGS_MENU.flatMap(({ rows }) => rows).find(({ target }) => opensTab(id)(target));
}

export function mobileScreenForTab(id: string): MobileSettingsScreen | undefined {
  // `general` is part of the screen `appearance_prefs`, but it gives no screen here.
  // `standaloneTabFor` has the same exception, so it does not stand alone either.
  if (id === 'general') return undefined;
  // `standsFor` covers tabs that are not among the parts: `usage` leads to `account_plan`,
  // although that screen holds only `account` and `plan`.
  return MOBILE_SETTINGS_SCREENS.find(
    ({ parts, standsFor }) => standsFor === id || parts.some(opensTab(id)),
  );
}

/** Returns the tab if no phone screen contains it. It then opens on its own. */
export const standaloneTabFor = (id: string): string | null =>
  id === 'general' || mobileScreenForTab(id) ? null : id;

/** Returns the title of a phone screen that shows a single tab. */
export function deepScreenTitle(id: string): string {
  // Stays undefined for `general`, for tabs inside a phone screen and for unknown ids, which all
  // end up with the general title.
  const page = standaloneTabFor(id) ? findTab(id) : undefined;
  // Checked before the hint, so a desktop tab such as `storage` does not show its own label.
  if (page?.isForDesktop) return 'Полная версия (Desktop)';
  return page?.hint ? page.label : 'Настройки';
}
