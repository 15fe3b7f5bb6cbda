import { isR18UiOn } from '../../shell/device/useR18Ui';
import { PANELS } from '../layout/homeRows';
import { SETTINGS_TABS } from '../pages';
import { PLACES } from '../places';
import { emptyEntry, type SearchEntry } from './searchEntries';

/**
 * The commands in the search. Each has its page event, title, description, and keywords in both
 * languages.
 */
const commands = [
  [
    'tolva:start-fresh',
    'Новый чат',
    '⌘⇧K · начать новый диалог',
    'new chat conversation новый чат диалог',
  ],
  [
    'tolva:find-in-chat-590',
    'Найти в чате',
    '⌘F · поиск по текущему диалогу',
    'find in chat найти в чате',
  ],
  [
    'tolva:open-files-panel-590',
    'Файлы бота',
    'Дерево файлов, просмотр и скачивание',
    'files файлы',
  ],
  [
    'tolva:open-memory-590',
    'Память бота',
    'MEMORY.md, темы, дневные логи, история',
    'notes memory remember facts заметки заметка память запомнить',
  ],
  [
    'tolva:open-automations-590',
    'Автоматизации',
    'Расписания, вебхуки и события приложений',
    'automations reminders schedule routines tasks alarm timer автоматизации напоминания напоминание расписание рутины рутина задачи будильник',
  ],
  [
    'tolva:open-computer-590',
    'Компьютер бота',
    'Где работает бот и его браузер',
    'computer browser компьютер браузер',
  ],
  [
    'tolva:open-activity-590',
    'Активность чата',
    'Что бот делал в этом диалоге',
    'activity steps активность шаги',
  ],
  [
    'tolva:open-shortcuts',
    'Сочетания клавиш',
    '⌘/ · все сочетания клавиш',
    'keyboard shortcuts hotkeys клавиатура клавиши',
  ],
] as const;

/**
 * The settings tabs and commands that are listed before the user types a query, in display order.
 */
export const SETTINGS_SEARCH_INDEX: SearchEntry[] = [
  ...SETTINGS_TABS.flatMap(({ id, label, hint, keywords }): SearchEntry[] =>
    hint
      ? [
          {
            ...emptyEntry,
            id: `setting:${id}`,
            type: 'setting',
            title: label,
            snippet: hint,
            keywords,
            settingTab: id,
            group590: 'settings',
          },
        ]
      : [],
  ),
  ...commands.map(
    ([event, title, snippet, words]): SearchEntry => ({
      ...emptyEntry,
      id: `command:${event}`,
      type: 'setting',
      title,
      snippet,
      keywords: words,
      settingTab: 'general',
      command590: event,
      group590: 'commands',
    }),
  ),
];

const places: SearchEntry[] = PLACES.map((place) => ({
  ...emptyEntry,
  id: `place:${place.id}`,
  type: 'setting',
  title: place.label,
  snippet: place.hint ?? '',
  keywords: place.keywords,
  group590: 'places',
  place,
}));

const panels: SearchEntry[] = PANELS.map(({ id, row }) => ({
  ...emptyEntry,
  id: `panel:${id}`,
  type: 'setting',
  title: row.label,
  snippet: row.sub ?? '',
  keywords: row.keywords?.join(' '),
  settingTab: id,
  group590: 'places',
}));

/** Settings tabs without a description. They are only found by a query. */
const otherTabs: SearchEntry[] = SETTINGS_TABS.flatMap(({ id, label, hint, keywords }) =>
  keywords && !hint
    ? [
        {
          ...emptyEntry,
          id: `setting:${id}`,
          type: 'setting',
          title: label,
          snippet: '',
          keywords: keywords,
          settingTab: id,
          group590: 'settings',
        } as const,
      ]
    : [],
);

/** Returns the entries that are only found by a query. The classic settings have no panels. */
export const listOtherEntries = (): SearchEntry[] => [
  ...otherTabs,
  ...places,
  ...(isR18UiOn() ? panels : []),
];

export interface BotFile {
  id: string;
  name: string;
  path: string;
  /**
   * The message that contains the file. Files without it are in the bot's folder and can only be
   * opened there.
   */
  messageId?: string;
  threadId?: string;
}

const MAX_FILES = 200;
let files: { botId: string; entries: SearchEntry[] } = { botId: '', entries: [] };

/**
 * Whether a folder is named after a UUID, like the folders of files from chats. Such names are
 * not shown.
 */
const isId = (segment: string) => /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/.test(segment);
const formatPath = (path: string): string =>
  path
    .split('/')
    .filter((segment) => !isId(segment))
    .slice(-3)
    .join('/');

/** Stores the files of the selected bot for the search. */
export function setBotFilesIndex(botId: string, list: BotFile[]): void {
  const entries = list.slice(0, MAX_FILES).map(
    ({ id, name, path, messageId, threadId }): SearchEntry => ({
      ...emptyEntry,
      id: `file:${id}`,
      messageId,
      threadId,
      filePath: path,
      type: 'setting',
      title: 'Файлы',
      snippet: 'Файлы',
      settingTab: 'general',
      command590: 'tolva:open-files-panel-590',
      group590: 'files',
      rawTitle590: name,
      rawSnippet590: formatPath(path),
    }),
  );
  files = { botId, entries };
}

const noFiles: SearchEntry[] = [];

export const botFilesIndex = (selectedBotId: string | undefined): SearchEntry[] =>
  files.botId !== '' && files.botId === selectedBotId ? files.entries : noFiles;
