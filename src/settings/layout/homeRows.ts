/*
 * Defines the rows of the settings home page and searches them. Rows are written out or built from
 * a settings tab or a place, and `HOME_GROUPS` is assembled once when the module loads.
 * `findHomeRows` filters these groups by the query and by `isOffered`, then adds a last group with
 * places and tabs that the page does not list. A row is tied to a tab through its target or,
 * failing that, through its key, and this link decides which keywords it is found by and whether
 * the tab gets an extra row.
 */
import {
  Archive,
  Bell,
  Cable,
  CircleQuestionMark,
  Clock,
  Download,
  KeyRound,
  LayoutGrid,
  type LucideIcon,
  Monitor,
  Palette,
  RefreshCw,
  Ruler,
  ShieldCheck,
  Sparkles,
} from 'lucide-react';
import { findTab, SETTINGS_TABS } from '../pages';
import { PLACES, type Place } from '../places';
import { matchesQuery } from './settingsTabs';

/**
 * Some ids, such as `computers` and `appearance`, are also tab ids. `PANELS` leaves those out
 * because `findTab` finds them.
 */
export type HomePanelId =
  | 'permissions'
  | 'computers'
  | 'archive676'
  | 'importBots'
  | 'passkeys'
  | 'notifications'
  | 'appearance'
  | 'help';

/**
 * What a row opens: a settings tab, a panel, the list of all tabs, or a screen outside the
 * settings.
 */
export type HomeTarget =
  | { tab: string }
  | { panel: HomePanelId }
  | 'all'
  | 'apps'
  | 'updates'
  | 'memory'
  | { place: Place };

export interface HomeRow {
  /**
   * Must be chosen with care for rows that do not open a tab: `getTabId` falls back to it. The
   * `updates` row has the key of a tab, so it is found by that tab's keywords and the tab gets no
   * second row.
   */
  key: string;
  /**
   * Can differ from the key: the row `botComputers` has the test id `computers`.
   */
  testId: string;
  /**
   * A source text or a translation key such as `mv4.view`. The search passes it through
   * `translate` before comparing.
   */
  label: string;
  sub?: string;
  /** More words for the search. Translation keys are translated first. */
  keywords?: string[];
  /**
   * Missing for rows that open nothing from this list, such as `tz` and `viewV4`.
   */
  to?: HomeTarget;
  Icon: LucideIcon;
  color: 'brass' | 'sage' | 'blue' | 'violet' | 'clay' | 'stone';
  /** Listed only on phones. The search finds the row on all devices. */
  isForPhones?: true;
}

export interface HomeGroup {
  id: string;
  /**
   * Missing for the first group and for the group of extra search results.
   */
  title?: string;
  rows: HomeRow[];
}

/** Creates the row of a settings tab. `overrides` replaces some of its texts on the home page. */
function createTabRow(id: string, color: HomeRow['color'], overrides?: Partial<HomeRow>): HomeRow {
  // An unknown id does not fail: the id itself becomes the label, with a generic icon.
  const { label = id, Icon = LayoutGrid } = findTab(id) ?? {};
  // The overrides come last, so they win over the tab's values. The `general` row gets the key
  // `language` this way, but `to` still points to the tab `general`.
  return { key: id, testId: id, label, to: { tab: id }, Icon, color, ...overrides };
}

/**
 * Creates the row of a screen outside the settings from its entry in `PLACES`. The overrides can
 * change the key without changing the place, as with `showcase`, whose row has the key
 * `catalogV4`.
 */
function createPlaceRow(
  id: Place['id'],
  color: HomeRow['color'],
  overrides?: Partial<HomeRow>,
): HomeRow {
  // The id must exist in `PLACES`. The cast only affects types, and the destructuring below would
  // throw on undefined.
  const to = PLACES.find((one) => one.id === id) as Place;
  const { label, hint, keywords, Icon } = to;
  // `sub` is left out completely if the place has no hint. The keywords of a place are one string,
  // so they are wrapped to fit the array of a row.
  const texts = { label, ...(hint && { sub: hint }), keywords: [keywords] };
  return { key: id, testId: id, ...texts, to: { place: to }, Icon, color, ...overrides };
}

/** The rows of the settings home page, in display order. */
export const HOME_GROUPS: readonly HomeGroup[] = [
  {
    id: 'apps',
    rows: [
      {
        key: 'apps',
        testId: 'connect-apps',
        label: 'Подключить приложения',
        sub: 'Поиск приложений',
        to: 'apps',
        Icon: Cable,
        color: 'blue',
      },
      {
        key: 'importBots',
        testId: 'import-bots',
        label: 'mig86.menu',
        sub: 'mig86.menu_hint',
        keywords: ['Kova', 'Grok', 'ChatGPT', 'Claude'],
        to: { panel: 'importBots' },
        Icon: Download,
        color: 'violet',
      },
      createPlaceRow('showcase', 'sage', {
        key: 'catalogV4',
        testId: 'catalog-v4',
        isForPhones: true,
      }),
      createPlaceRow('code', 'brass', {
        key: 'haveCodeV4',
        testId: 'have-code-v4',
        isForPhones: true,
      }),
    ],
  },
  {
    id: 'bots',
    title: 'Боты',
    rows: [
      {
        key: 'memoryV4',
        testId: 'memory-v4',
        label: 'mv4.memory_row',
        sub: 'mv4.memory_sub',
        keywords: ['Memory'],
        to: 'memory',
        Icon: Sparkles,
        color: 'violet',
        isForPhones: true,
      },
      {
        key: 'permissions',
        testId: 'permissions',
        label: 'Разрешения',
        keywords: [
          'allow always approve approval ask access rights',
          'разрешить всегда одобрение спрашивать доступ права',
        ],
        to: { panel: 'permissions' },
        Icon: ShieldCheck,
        color: 'sage',
      },
      {
        key: 'tz',
        testId: 'timezone',
        label: 'Часовой пояс',
        sub: 'Берётся с этого устройства — по нему идут рутины и напоминания',
        Icon: Clock,
        color: 'stone',
      },
      {
        key: 'botComputers',
        testId: 'computers',
        label: 'Компьютер бота',
        sub: 'Подключённые компьютеры и Tolva Bridge',
        keywords: ['Tolva Bridge', 'Mac'],
        to: { panel: 'computers' },
        Icon: Monitor,
        color: 'blue',
      },
      createTabRow('devices', 'blue', { sub: 'Телефоны, сессии и вход по QR', keywords: ['QR'] }),
      createTabRow('import', 'clay', { label: 'Импорт памяти' }),
      createTabRow('vault', 'brass', { keywords: ['Vault'] }),
      {
        key: 'archive676',
        testId: 'archive676',
        label: 'Боты в архиве',
        sub: 'История, память и рутины ботов из архива сохраняются.',
        keywords: [
          'Вернуть',
          'Archive',
          'archived deleted hidden chats bots архив удаленные скрытые чаты боты',
        ],
        to: { panel: 'archive676' },
        Icon: Archive,
        color: 'stone',
      },
      {
        key: 'passkeys',
        testId: 'passkeys',
        label: 'Passkey и 2FA',
        keywords: ['Passkeys', '2FA'],
        to: { panel: 'passkeys' },
        Icon: KeyRound,
        color: 'sage',
      },
    ],
  },
  {
    id: 'app',
    title: 'Приложение',
    rows: [
      {
        key: 'notifications',
        testId: 'notifications',
        label: 'Уведомления',
        keywords: ['Telegram', 'notifications alerts push уведомления оповещения'],
        to: { panel: 'notifications' },
        Icon: Bell,
        color: 'clay',
      },
      {
        key: 'appearance',
        testId: 'appearance',
        label: 'Оформление · настройки',
        keywords: ['Стиль мордочек'],
        to: { panel: 'appearance' },
        Icon: Palette,
        color: 'violet',
      },
      createTabRow('general', 'blue', {
        key: 'language',
        testId: 'language',
        label: 'Язык',
        keywords: ['Language'],
      }),
      {
        key: 'updates',
        testId: 'updates',
        label: 'Обновления и новости',
        to: 'updates',
        Icon: RefreshCw,
        color: 'sage',
      },
      {
        key: 'help',
        testId: 'help',
        label: 'Помощь',
        keywords: [
          'О Tolva',
          'Сообщить об ошибке',
          'Сочетания клавиш',
          'Что нового',
          'help support помощь поддержка',
        ],
        to: { panel: 'help' },
        Icon: CircleQuestionMark,
        color: 'blue',
      },
      {
        key: 'viewV4',
        testId: 'view-v4',
        label: 'mv4.view',
        keywords: ['mv4.view_simple', 'mv4.view_advanced'],
        Icon: Ruler,
        color: 'stone',
        isForPhones: true,
      },
    ],
  },
  {
    id: 'more',
    title: 'mv4.more',
    rows: [
      createTabRow('ai', 'brass'),
      createTabRow('usage', 'sage'),
      createTabRow('storage', 'stone'),
      {
        key: 'all',
        testId: 'all',
        label: 'Все настройки',
        sub: 'Полный список разделов',
        to: 'all',
        Icon: LayoutGrid,
        color: 'stone',
      },
    ],
  },
];

/** Panels that only the home page can open, because no settings tab contains them. */
export const PANELS = HOME_GROUPS.flatMap(({ rows }) =>
  rows.flatMap((row) => {
    // Becomes false for rows without a target, with a text target such as `all`, or with a tab or
    // place. The next line then drops them, along with panels whose id is also a tab id.
    const id = typeof row.to === 'object' && 'panel' in row.to && row.to.panel;
    return id && !findTab(id) ? [{ id, row }] : [];
  }),
);

/**
 * What the caller supplies for a search. `isOffered` can reject a row whatever the query is, and
 * it is also asked about the extra rows.
 */
interface HomeFilter {
  query: string;
  translate: (text: string) => string;
  isOffered: (row: HomeRow) => boolean;
}

/**
 * Returns the id of the settings tab that the row opens, or the row's own key. The search also
 * uses the keywords of this tab.
 */
const getTabId = ({ key, to }: HomeRow): string =>
  typeof to === 'object' && 'tab' in to ? to.tab : key;

/** Searches the texts and keywords of the row, and the name and keywords of its settings tab. */
const matchesFilter = ({ query, translate, isOffered }: HomeFilter, row: HomeRow): boolean => {
  const { label, sub = '', keywords = [] } = row;
  const tabId = getTabId(row);
  // The tab's own label is added because a row may show another one. The `import` row is labelled
  // «Импорт памяти» but is still found by «Импорт и экспорт».
  const texts = [label, sub, findTab(tabId)?.label ?? '', ...keywords];
  // Passing the tab id makes `matchesQuery` add the tab's keywords. For a key that is no tab, such
  // as `tz`, nothing is added.
  return isOffered(row) && matchesQuery(query, texts.map(translate), tabId);
};

/** Returns rows that the home page does not list, but the search finds. */
function findOtherRows(filter: HomeFilter): HomeGroup {
  // Collects tab ids, not row keys, so `general` counts as listed although its row has the key
  // `language`. The tab `computers` is not listed, because the row `botComputers` opens a panel,
  // so it gets an extra row below.
  const listedIds = new Set(HOME_GROUPS.flatMap(({ rows }) => rows.map(getTabId)));
  const pages = SETTINGS_TABS.filter(({ id }) => !listedIds.has(id)).map(({ id }) =>
    createTabRow(id, 'stone'),
  );
  // The order here is the order in the results, and places come before tabs: `friend` gives
  // `share`, then `room`.
  const places = [
    createPlaceRow('bookmarks', 'brass'),
    createPlaceRow('files', 'blue'),
    createPlaceRow('pages', 'clay'),
    createPlaceRow('tools', 'violet'),
    createPlaceRow('inbox', 'sage'),
    createPlaceRow('bot', 'violet'),
    createPlaceRow('share', 'blue'),
    createPlaceRow('room', 'sage'),
    createPlaceRow('telegram', 'blue'),
    createPlaceRow('backup', 'clay'),
  ];
  // A blank query matches every row, so without this check the home page would show all these
  // extra rows before the user searches.
  const rows = filter.query.trim() ? [...places, ...pages] : [];
  return { id: 'others', rows: rows.filter((row) => matchesFilter(filter, row)) };
}

/** Returns the groups with matching rows. */
export function findHomeRows(filter: HomeFilter): HomeGroup[] {
  // Builds new groups and row arrays, so the shared `HOME_GROUPS` stays unchanged between
  // searches.
  const groups = HOME_GROUPS.map(({ rows, ...group }) => ({
    ...group,
    rows: rows.filter((row) => matchesFilter(filter, row)),
  }));
  // The extra results come last. Groups without rows are dropped, so no title appears above an
  // empty list, and a search without results returns an empty array.
  return [...groups, findOtherRows(filter)].filter(({ rows }) => rows.length > 0);
}
