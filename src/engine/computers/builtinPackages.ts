/*
 * Holds the texts and first steps of the built-in packages in every language of the client,
 * together with the types that describe them. The id lists are constant arrays from which the id
 * types are derived, so the compiler rejects a package or step that uses an id outside its list.
 * `text` and `step` only shorten the data. The code installs nothing and keeps no state; callers
 * read the lists directly or look up one package by its id.
 */
import type { Language } from '../../i18n/translate';

/**
 * Needs a text for each `Language`, so a new language causes type errors here until `text`, `step`
 * and the package data supply it.
 */
export type LocalizedText = Record<Language, string>;

/**
 * The packages that come with the client, in display order. Other packages of the engine are not
 * shown.
 */
export const BUILTIN_PACKAGE_IDS = [
  'founder-chief-of-staff',
  'concierge-watchdog',
  'backoffice-invoice-autopilot',
] as const;
/**
 * Derived from the array, so a new id has to be added only there. Without `as const` this type
 * would be plain `string`.
 */
export type PackageId = (typeof BUILTIN_PACKAGE_IDS)[number];

/**
 * Exists at run time too, unlike the type below, so that a value from outside can be compared with
 * it.
 */
export const checklistActions = ['connect_apps', 'open_screen', 'open_files', 'none'] as const;
export type ChecklistAction = (typeof checklistActions)[number];

/** One of the first steps after a package is installed. */
export interface PackageChecklistItem {
  /**
   * Unique only within its package: `open_files` occurs in all three. Combine it with the package
   * id when steps of several packages are stored together.
   */
  id: string;
  text: LocalizedText;
  /**
   * Independent of the id: the step `add_watch` has the action `connect_apps`, and `sign_in` has
   * `open_screen`. Choose behaviour by this field, not by the id.
   */
  action: ChecklistAction;
  estimatedMin: number;
  /**
   * Built-in steps start as `false`. The built-in objects are shared by all importers and this
   * field is writable, so copy a step before marking it as done, or the change shows up
   * everywhere.
   */
  done: boolean;
}

/** A ready-made setup that prepares a computer for one job. */
export interface ComputerPackage {
  packageId: PackageId;
  version: string;
  title: LocalizedText;
  tagline: LocalizedText;
  forWhom: LocalizedText;
  /** What the package achieves in the first ten minutes. */
  wow: LocalizedText;
  /**
   * Text for display only. "Morning brief at 07:30" is not parsed here, so a new time in the text
   * does not by itself move any job.
   */
  routines: readonly LocalizedText[];
  wowChecklist: readonly PackageChecklistItem[];
}

/**
 * English comes first, then Russian. Both are plain strings, so the compiler does not notice if
 * they are swapped.
 */
const text = (en: string, ru: string): LocalizedText => ({ en, ru });

/**
 * Takes the texts last and in the same order as `text`. The action sits between the minutes and
 * the texts, so a misplaced argument there is a type error, but swapped languages are not.
 */
const step = (
  id: string,
  estimatedMin: number,
  action: ChecklistAction,
  en: string,
  ru: string,
): PackageChecklistItem => ({ id, text: { en, ru }, action, estimatedMin, done: false });

/** Used if the engine sends no list of packages, and for fields that are missing in its list. */
export const BUILTIN_PACKAGES: readonly ComputerPackage[] = [
  {
    packageId: 'founder-chief-of-staff',
    version: '1.0.0',
    title: text('Founder Chief of Staff 24/7', 'Chief of Staff 24/7'),
    tagline: text(
      'Sorts your inbox and preps a brief for every morning and meeting',
      'Разбирает почту, готовит бриф к утру и к каждой встрече',
    ),
    forWhom: text('For founders, CEOs and entrepreneurs', 'Фаундерам, CEO и предпринимателям'),
    wow: text(
      "5 minutes after you connect mail — an inbox review and tomorrow's brief",
      'Через 5 минут после подключения почты — разбор входящих и бриф на завтра',
    ),
    routines: [
      text('Morning brief at 07:30', 'Утренний бриф в 07:30'),
      text('Mail and spam patrol every 4 hours', 'Патруль почты и спама каждые 4 часа'),
      text('Brief 30 minutes before each meeting', 'Бриф за 30 минут до встречи'),
      text('Morning replay of overnight work', 'Утренний разбор ночных задач'),
    ],
    wowChecklist: [
      step(
        'connect_mail',
        2,
        'connect_apps',
        'Connect mail and calendar',
        'Подключи почту и календарь',
      ),
      step(
        'open_screen',
        1,
        'open_screen',
        'Watch the bot work on screen',
        'Посмотри, как бот работает, на экране',
      ),
      step('open_files', 1, 'open_files', 'Open the briefs folder', 'Открой папку с брифами'),
    ],
  },
  {
    packageId: 'concierge-watchdog',
    version: '1.0.0',
    title: text('Concierge & Watchdog 24/7', 'Консьерж и Страж 24/7'),
    tagline: text(
      'Watches prices, slots and subscriptions and only calls you to pay',
      'Следит за ценами, слотами и подписками и зовёт тебя только на оплату',
    ),
    forWhom: text('For frequent travellers and busy people', 'Тем, кто часто летает и ценит время'),
    wow: text(
      'Add 1 hotel or flight and 1 restaurant — the bot finds the best prices and slots right away',
      'Задай 1 отель или рейс и 1 ресторан — бот сразу найдёт лучшие цены и слоты',
    ),
    routines: [
      text(
        'Hotel and flight price watch every 6 hours',
        'Страж цен на отели и перелёты каждые 6 часов',
      ),
      text('Free table and booking-time finder every 2 hours', 'Охотник за слотами каждые 2 часа'),
      text('Weekly subscriptions and bills check', 'Проверка подписок и счетов раз в неделю'),
    ],
    wowChecklist: [
      step(
        'add_watch',
        2,
        'connect_apps',
        'Add a hotel, flight or restaurant',
        'Добавь отель, рейс или ресторан',
      ),
      step(
        'open_screen',
        1,
        'open_screen',
        'Watch the first search on screen',
        'Посмотри первый поиск на экране',
      ),
      step('open_files', 1, 'open_files', 'Open your watch list', 'Открой список наблюдения'),
    ],
  },
  {
    packageId: 'backoffice-invoice-autopilot',
    version: '1.0.0',
    title: text('Back-Office & Invoice Autopilot', 'Бэк-офис и Инвойсы'),
    tagline: text(
      'Collects invoices from your portals and builds one table',
      'Сам собирает счета из кабинетов и сводит их в таблицу',
    ),
    forWhom: text(
      'For small businesses, agencies and solo founders',
      'Малому бизнесу, агентствам и соло-фаундерам',
    ),
    wow: text(
      'Sign in to 2–3 portals from your phone — the bot downloads the latest invoices and builds a table',
      'Войди в 2–3 кабинета с телефона — бот скачает последние счета и соберёт таблицу',
    ),
    routines: [
      text('Invoice collection every Friday at 10:00', 'Сбор счетов по пятницам в 10:00'),
      text('One shared queue for sign-in codes', 'Одна общая очередь кодов подтверждения'),
    ],
    wowChecklist: [
      step(
        'sign_in',
        3,
        'open_screen',
        'Sign in to 2–3 portals on screen',
        'Войди в 2–3 кабинета через экран',
      ),
      step('open_files', 1, 'open_files', 'Open the invoices folder', 'Открой папку со счетами'),
      step(
        'connect_sheet',
        2,
        'connect_apps',
        'Connect a sheet for the summary',
        'Подключи таблицу для сводки',
      ),
    ],
  },
];

/**
 * Accepts null so that callers can pass an optional id unchecked. Null and ids outside the
 * built-in list give undefined. The result is the shared object from the list, not a copy.
 */
export const findPackage = (packageId: string | null): ComputerPackage | undefined =>
  BUILTIN_PACKAGES.find((one) => one.packageId === packageId);

/** The components that a package sets up on a computer, in installation order. */
export const PACKAGE_LAYER_IDS = [
  'tailscale_exit',
  'human_handoff',
  'chrome_profile',
  'finops_guard',
  'shared_folder',
  'snapshots',
] as const;
/**
 * Follows the array above, whose order matters: insert a new component at the place where it has
 * to be installed.
 */
export type PackageLayerId = (typeof PACKAGE_LAYER_IDS)[number];
