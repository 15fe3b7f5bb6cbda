/*
 * Turns tool steps into short English or Russian texts: counts, a title for each state, a duration
 * and a summary of the work. The language defaults to the current one, but callers can pass it.
 * The summary maps each title to a tool name, finds that tool's entry in a table and lets the
 * entry build the phrase from its count. A new kind of tool therefore needs only a table entry
 * with both languages.
 */
import { getRussianForm, type PluralForms } from '../../i18n/pluralForms';
import { currentLanguage, type Language } from '../../i18n/translate';
import type { ToolStep } from '../../shell/engineState/types';
import { toolNameFromTitle } from './toolText';

const formatCounted = (count: number, singular: string) =>
  `${count} ${singular}${count === 1 ? '' : 's'}`;

/**
 * Cuts off fractions and raises negative counts to 0, so 3.9 gives “3 steps” and -2 gives “0
 * steps”.
 */
export function stepsLabel(count: number, language: Language = currentLanguage()): string {
  const steps = Math.max(0, Math.trunc(count));
  if (language !== 'ru') return formatCounted(steps, 'step');
  return `${steps} ${getRussianForm(steps, ['шаг', 'шага', 'шагов'])}`;
}

export type StepperState = 'working' | 'error' | 'done';

const stepperStates = {
  working: ['Working', 'Выполняю'],
  error: ['An error occurred', 'Есть ошибка'],
  done: ['What I did', 'Сделано'],
} as const;

/**
 * The two languages count with different nouns: “2 tool calls” in English, but “2 шага” (steps) in
 * Russian. Only the Russian count goes through the rounding of `stepsLabel`.
 */
export function toolStepperTitle(
  state: StepperState,
  count: number,
  language: Language = currentLanguage(),
): string {
  const [english, russian] = stepperStates[state];
  return language === 'ru'
    ? `${russian} · ${stepsLabel(count, language)}`
    : `${english} · ${formatCounted(count, 'tool call')}`;
}

/**
 * Returns the seconds from the start of the first step to the end of the last one, rounded to a
 * tenth.
 */
export function elapsedSeconds(steps: ToolStep[], now: number): number {
  // Steps without a usable start time are ignored here, since one NaN would make the minimum NaN.
  const starts = steps.map((step) => step.startedAt).filter(Number.isFinite);
  if (starts.length === 0) return 0;
  // A step without an end is still running and counts up to `now`.
  const end = Math.max(...steps.map((step) => step.endedAt ?? now));
  // Dividing by 100 before rounding keeps one decimal: 12,340 ms becomes 123.4, then 123, then
  // 12.3 s. A negative span, with the end before the first start, gives 0.
  return Math.round(Math.max(0, end - Math.min(...starts)) / 100) / 10;
}

/**
 * Phrases start with a lower-case letter, because `summarizeSteps` joins them and capitalizes only
 * the first.
 */
interface ToolSummary {
  tools: string[];
  english: (count: number) => string;
  russian: (count: number) => string;
}

/**
 * The forms follow the numbers 1, 2 and 5, in the accusative case that the verbs below require.
 */
const pages: PluralForms = ['страницу', 'страницы', 'страниц'];
const files: PluralForms = ['файл', 'файла', 'файлов'];
const commands: PluralForms = ['команду', 'команды', 'команд'];

/**
 * The order of the entries doesn't affect the order of the summary. Each tool name should occur in
 * one entry only, as the first match wins.
 */
const toolSummaries: ToolSummary[] = [
  {
    tools: ['web_search', 'websearch', 'search_web'],
    // Phrases that ignore the count appear once, however often the tool ran.
    english: () => 'searched the web',
    russian: () => 'искал в интернете',
  },
  {
    tools: ['web_fetch', 'webfetch', 'open', 'navigate'],
    english: (count) => `opened ${formatCounted(count, 'page')}`,
    russian: (count) => `открыл ${count} ${getRussianForm(count, pages)}`,
  },
  {
    tools: ['session_search'],
    english: () => 'searched history',
    russian: () => 'искал в истории',
  },
  {
    tools: ['grep', 'glob'],
    english: () => 'searched files',
    russian: () => 'искал в файлах',
  },
  {
    tools: ['read', 'read_file'],
    english: (count) => `read ${formatCounted(count, 'file')}`,
    russian: (count) => `прочитал ${count} ${getRussianForm(count, files)}`,
  },
  {
    tools: ['write', 'write_file', 'edit', 'edit_file', 'multiedit'],
    english: (count) => `edited ${formatCounted(count, 'file')}`,
    russian: (count) => `изменил ${count} ${getRussianForm(count, files)}`,
  },
  {
    tools: ['bash', 'shell', 'run_command'],
    english: (count) => `ran ${formatCounted(count, 'command')}`,
    russian: (count) => `выполнил ${count} ${getRussianForm(count, commands)}`,
  },
  {
    tools: ['generate_image', 'edit_image'],
    english: () => 'drew a picture',
    russian: () => 'нарисовал картинку',
  },
  {
    tools: ['data_sql', 'data_describe'],
    // Kept apart from `data_change`, so that the summary shows whether data was modified or only
    // queried.
    english: () => 'looked at the data',
    russian: () => 'смотрел данные',
  },
  {
    tools: ['data_change'],
    english: () => 'changed the data',
    russian: () => 'изменил данные',
  },
  {
    tools: ['data_load'],
    english: () => 'loaded data',
    russian: () => 'загрузил данные',
  },
  {
    tools: ['data_show', 'data_export'],
    english: () => 'saved data',
    russian: () => 'сохранил данные',
  },
  {
    tools: ['memory_update'],
    english: () => 'updated memory',
    russian: () => 'обновил память',
  },
  {
    tools: ['tidy_chat'],
    english: () => 'tidied up the chats',
    russian: () => 'навёл порядок в чатах',
  },
  {
    tools: ['remove_automation'],
    english: () => 'removed an automation',
    russian: () => 'убрал автоматизацию',
  },
  {
    tools: ['coordinate_bots'],
    english: () => 'asked a teammate',
    russian: () => 'подключил коллегу',
  },
];

/**
 * Describes what the steps did, in their order. Tools without an entry in `toolSummaries` are
 * left out.
 */
export function summarizeSteps(titles: string[], language: Language = currentLanguage()): string {
  // The entry object is the key, so different tools of one entry share a count. A Map keeps the
  // position of the first insertion: search, fetch, search gives “Searched the web, opened 1
  // page”.
  const counts = new Map<ToolSummary, number>();
  for (const title of titles) {
    const tool = toolNameFromTitle(title);
    const summary = toolSummaries.find(({ tools }) => tools.includes(tool));
    if (summary) counts.set(summary, (counts.get(summary) ?? 0) + 1);
  }
  const phrases = [...counts].map(([summary, count]) =>
    language === 'ru' ? summary.russian(count) : summary.english(count),
  );
  const text = phrases.join(', ');
  // Also works without phrases: the result is then an empty string.
  return text.charAt(0).toUpperCase() + text.slice(1);
}
