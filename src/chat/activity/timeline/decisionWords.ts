/*
 * Turns the source or channel of a decision into a word to display. Both exported functions hand
 * the raw value to activityEvents first and then look up the word they get back in one shared
 * Russian table.
 */
import type { Language } from '../../../i18n/translate';
import { decisionChannel, decisionSource } from './activityEvents';

/** Names of products and protocols stay as they are. */
const russian: Record<string, string> = {
  rule: 'правило',
  policy: 'политика',
  user: 'вы',
  auto: 'автоматически',
  system: 'система',
  approval: 'подтверждение',
  engine: 'Tolva',
  local: 'этот компьютер',
  cloud: 'облако',
  bot: 'бот',
  builtin: 'встроенное правило',
  shell: 'командная строка',
  browser: 'браузер',
  computer: 'компьютер',
  prompt: 'запрос',
  hook: 'вебхук',
  routine: 'рутина',
  mode: 'режим бота',
  card: 'карточка',
  allowlist: 'список разрешений',
  denylist: 'список запретов',
  review: 'проверка',
  chat: 'чат',
  button: 'кнопка',
  web: 'веб',
  desktop: 'приложение',
  mobile: 'телефон',
  cron: 'расписание',
  trigger: 'событие',
  cli: 'командная строка',
  ui: 'интерфейс',
};

/**
 * A word without an entry is shown as it is, and so is every word in a language other than
 * Russian. An undefined word stays undefined, so callers must expect a missing result.
 */
const inLanguage = (word: string | undefined, language: Language) =>
  word && language === 'ru' ? (russian[word] ?? word) : word;

export const sourceWord = (source: unknown, language: Language): string | undefined =>
  inLanguage(decisionSource(source), language);

export const channelWord = (channel: unknown, language: Language): string | undefined =>
  inLanguage(decisionChannel(channel), language);
