/*
 * Holds the rows of the settings' first page as data and picks those that fit a search.
 * HOME_GROUPS is built once while the module loads, partly by hand and partly through page() and
 * place(), which take labels and icons from the lists of pages and places. findHomeRows runs the
 * caller's filter over these groups, adds matches from outside the first page once there is a
 * query, and drops the groups left empty. PANELS is drawn from the same rows, so a new row with a
 * panel joins it by itself unless a page has that id.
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
import { isFoundBy } from './tabs';

export type HomePanelId =
  | 'permissions'
  | 'computers'
  | 'archive676'
  | 'importBots'
  | 'passkeys'
  | 'notifications'
  | 'appearance'
  | 'help';

/** What a row opens: a page, a panel, the list of all pages, or a screen beside the settings. */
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
   * Also serves the search: a row that does not open a page is looked up among the page words by
   * this key, so renaming it can change what finds the row.
   */
  key: string;
  testId: string;
  /**
   * Kept untranslated, either as a Russian text or as a key such as 'mig86.menu'. The search
   * translates it for comparing, but the rows it returns still carry the original.
   */
  label: string;
  sub?: string;
  /** Further words by which the search finds the row; texts are translated as well. */
  words?: string[];
  /**
   * Left out for rows such as 'tz' and 'viewV4', which name no target; code that reads it has to
   * allow for undefined.
   */
  to?: HomeTarget;
  Icon: LucideIcon;
  color: 'brass' | 'sage' | 'blue' | 'violet' | 'clay' | 'stone';
  /** Listed only in the compact layout of phones; a search finds it everywhere. */
  isForPhones?: true;
}

export interface HomeGroup {
  id: string;
  title?: string;
  rows: HomeRow[];
}

/** The row of a page, with what is said of it here only. */
function page(id: string, color: HomeRow['color'], own?: Partial<HomeRow>): HomeRow {
  // An id without a page still gives a row, with the id itself as its label and a general icon.
  const { label = id, Icon = LayoutGrid } = findTab(id) ?? {};
  // The row's own values come last and win over those of the page. The 'general' page is listed
  // with the key 'language' and another label this way, while its target stays { tab: 'general' }.
  return { key: id, testId: id, label, to: { tab: id }, Icon, color, ...own };
}

/**
 * Makes a row for a screen beside the settings. The id has to be present in PLACES: the cast only
 * satisfies the compiler, and a missing entry would throw at the destructuring, for the rows of
 * HOME_GROUPS already while the module loads.
 */
function place(id: Place['id'], color: HomeRow['color'], own?: Partial<HomeRow>): HomeRow {
  const to = PLACES.find((one) => one.id === id) as Place;
  const { label, hint, words, Icon } = to;
  // The sub is added just when there is a hint, and the words of a place, a single text, are
  // wrapped into the list that a row expects.
  const texts = { label, ...(hint && { sub: hint }), words: [words] };
  return { key: id, testId: id, ...texts, to: { place: to }, Icon, color, ...own };
}

/** The first page of the settings, in its order. */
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
        words: ['Kova', 'Grok', 'ChatGPT', 'Claude'],
        to: { panel: 'importBots' },
        Icon: Download,
        color: 'violet',
      },
      place('showcase', 'sage', { key: 'catalogV4', testId: 'catalog-v4', isForPhones: true }),
      place('code', 'brass', { key: 'haveCodeV4', testId: 'have-code-v4', isForPhones: true }),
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
        words: ['Memory'],
        to: 'memory',
        Icon: Sparkles,
        color: 'violet',
        isForPhones: true,
      },
      {
        key: 'permissions',
        testId: 'permissions',
        label: 'Разрешения',
        words: [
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
        words: ['Tolva Bridge', 'Mac'],
        to: { panel: 'computers' },
        Icon: Monitor,
        color: 'blue',
      },
      page('devices', 'blue', { sub: 'Телефоны, сессии и вход по QR', words: ['QR'] }),
      page('import', 'clay', { label: 'Импорт памяти' }),
      page('vault', 'brass', { words: ['Vault'] }),
      {
        key: 'archive676',
        testId: 'archive676',
        label: 'Боты в архиве',
        sub: 'История, память и рутины ботов из архива сохраняются.',
        words: [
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
        words: ['Passkeys', '2FA'],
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
        words: ['Telegram', 'notifications alerts push уведомления оповещения'],
        to: { panel: 'notifications' },
        Icon: Bell,
        color: 'clay',
      },
      {
        key: 'appearance',
        testId: 'appearance',
        label: 'Оформление · настройки',
        words: ['Стиль мордочек'],
        to: { panel: 'appearance' },
        Icon: Palette,
        color: 'violet',
      },
      page('general', 'blue', {
        key: 'language',
        testId: 'language',
        label: 'Язык',
        words: ['Language'],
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
        words: [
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
        words: ['mv4.view_simple', 'mv4.view_advanced'],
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
      page('ai', 'brass'),
      page('usage', 'sage'),
      page('storage', 'stone'),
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

/** What opens from its row here only, because no page of the settings shows it. */
export const PANELS = HOME_GROUPS.flatMap(({ rows }) =>
  rows.flatMap((row) => {
    // The typeof test has to come first, because 'in' throws on a string target such as 'apps'.
    // The result is the panel's id or false, and false falls out in the next step.
    const id = typeof row.to === 'object' && 'panel' in row.to && row.to.panel;
    return id && !findTab(id) ? [{ id, row }] : [];
  }),
);

/**
 * What the caller brings to a search. isOffered decides whether a row may be listed at all; the
 * isForPhones mark is not read by the functions here, so it takes effect through this callback.
 */
interface HomeFilter {
  query: string;
  translate: (text: string) => string;
  isOffered: (row: HomeRow) => boolean;
}

/** The page that a row opens, or whose words find it. */
const pageOf = ({ key, to }: HomeRow): string =>
  typeof to === 'object' && 'tab' in to ? to.tab : key;

/** A row is found by its own texts, by its further words and by those of its page. */
const isWanted = ({ query, translate, isOffered }: HomeFilter, row: HomeRow): boolean => {
  // The defaults let a row without a sub or further words go through the same matching. The texts
  // are joined there, so the words of one query may be found in different texts: 'язык language'
  // matches the language row by its label and its words.
  const { label, sub = '', words = [] } = row;
  return isOffered(row) && isFoundBy(query, [label, sub, ...words].map(translate), pageOf(row));
};

/** What the first page does not list: a search finds it all the same. */
function findOthers(filter: HomeFilter): HomeGroup {
  // Collects what the first page covers, before any filtering, so a row that isOffered turns down
  // still counts. The 'language' row counts as 'general' because of its target, and a row with a
  // panel counts by its key: 'help' would keep a page with that id out of the others.
  const shown = new Set(HOME_GROUPS.flatMap(({ rows }) => rows.map(pageOf)));
  const pages = SETTINGS_TABS.filter(({ id }) => !shown.has(id)).map(({ id }) => page(id, 'stone'));
  const places = [
    place('bookmarks', 'brass'),
    place('files', 'blue'),
    place('pages', 'clay'),
    place('tools', 'violet'),
    place('inbox', 'sage'),
    place('bot', 'violet'),
    place('share', 'blue'),
    place('room', 'sage'),
  ];
  // These rows come in with a query alone; a blank one, even of several spaces, leaves the first
  // page with its own groups. Places stand before pages in the result.
  const rows = filter.query.trim() ? [...places, ...pages] : [];
  return { id: 'others', rows: rows.filter((row) => isWanted(filter, row)) };
}

/** The groups that still have rows. */
export function findHomeRows(filter: HomeFilter): HomeGroup[] {
  // Builds new groups and row lists, because HOME_GROUPS is shared by all calls and has to stay
  // whole for the next search.
  const groups = HOME_GROUPS.map(({ rows, ...group }) => ({
    ...group,
    rows: rows.filter((row) => isWanted(filter, row)),
  }));
  // The others come last, after the groups in their fixed order. Where nothing matches, the result
  // is an empty list.
  return [...groups, findOthers(filter)].filter(({ rows }) => rows.length > 0);
}
