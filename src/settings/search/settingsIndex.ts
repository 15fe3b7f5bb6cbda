import { emptyEntry, type SearchEntry } from './entries';

const settings = [
  ['general', 'Общие', 'Язык, звук, поведение приложения'],
  ['account', 'Аккаунт', 'Аккаунт, вход и безопасность'],
  ['node', 'Tolva Node', 'Этот компьютер как узел Tolva'],
  ['ai', 'ИИ и модели', 'Провайдеры, модели и доступность'],
  ['groups', 'Группы ботов и резервирование', 'Группы и запасные модели'],
  ['voice', 'Голос и звонки', 'Голосовой ввод и озвучивание'],
  ['servers', 'Ваши серверы', 'Свои серверы и MCP'],
  ['helpers', 'Помощники и изображения', 'Вспомогательные модели и генерация изображений'],
  ['devices', 'Устройства', 'Телефон, Wi‑Fi, Tailscale и подключённые устройства'],
  ['plan', 'Тариф и облако', 'Тариф и облачный компьютер'],
  ['usage', 'Расходы и лимиты', 'Расход моделей и лимиты'],
  ['limits', 'Лимиты', 'Лимиты расходов по ботам'],
  ['import', 'Импорт и экспорт', 'Перенос данных из других систем'],
  ['appearance', 'Оформление и приватность', 'Тема, акцент и приватность'],
  ['vault', 'Сейф ключей', 'Ключи и секреты'],
  ['computers', 'Компьютеры и браузер', 'Компьютеры ботов и браузер'],
  ['features', 'Функции', 'Дополнительные возможности'],
  ['storage', 'Память, сжатие и очистка', 'Хранилище и очистка'],
  ['skills', 'Навыки и MCP', 'Навыки ботов и инструменты сервисов'],
  ['updates', 'Обновления', 'Версия Tolva и обновления'],
] as const;

const commands = [
  ['tolva:start-fresh', 'Новый чат', '⌘⇧K · начать новый диалог'],
  ['tolva:find-in-chat-590', 'Найти в чате', '⌘F · поиск по текущему диалогу'],
  ['tolva:open-files-panel-590', 'Файлы бота', 'Дерево файлов, просмотр и скачивание'],
  ['tolva:open-memory-590', 'Память бота', 'MEMORY.md, темы, журналы, история'],
  ['tolva:open-automations-590', 'Автоматизации', 'Расписания, вебхуки и события приложений'],
  ['tolva:open-computer-590', 'Компьютер бота', 'Где работает бот и его браузер'],
  ['tolva:open-activity-590', 'Активность чата', 'Что бот делал в этом диалоге'],
  ['tolva:open-shortcuts', 'Сочетания клавиш', '⌘/ · все сочетания клавиш'],
] as const;

/** Every settings page and command that the search knows, in the order in which it lists them. */
export const SETTINGS_SEARCH_INDEX: SearchEntry[] = [
  ...settings.map(
    ([tab, title, snippet]): SearchEntry => ({
      ...emptyEntry,
      id: `setting:${tab}`,
      type: 'setting',
      title,
      snippet,
      settingTab: tab,
      group590: 'settings',
    }),
  ),
  ...commands.map(
    ([event, title, snippet]): SearchEntry => ({
      ...emptyEntry,
      id: `command:${event}`,
      type: 'setting',
      title,
      snippet,
      settingTab: 'general',
      command590: event,
      group590: 'commands',
    }),
  ),
];

export interface BotFile {
  id: string;
  name: string;
  path: string;
}

const mostFiles = 200;
let files: { botId: string; entries: SearchEntry[] } = { botId: '', entries: [] };

/** Remembers the files of one bot: the selected one. */
export function setBotFilesIndex(botId: string, list: BotFile[]): void {
  const entries = list.slice(0, mostFiles).map(
    ({ id, name, path }): SearchEntry => ({
      ...emptyEntry,
      id: `file:${id}`,
      type: 'setting',
      title: 'Файлы',
      snippet: 'Файлы',
      settingTab: 'general',
      command590: 'tolva:open-files-panel-590',
      group590: 'files',
      rawTitle590: name,
      rawSnippet590: path.split('/').slice(-3).join('/'),
    }),
  );
  files = { botId, entries };
}

const noFiles: SearchEntry[] = [];

export const botFilesIndex = (selectedBotId: string | undefined): SearchEntry[] =>
  files.botId !== '' && files.botId === selectedBotId ? files.entries : noFiles;
