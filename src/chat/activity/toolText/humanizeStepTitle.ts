import { shortenText } from '../../../engine/records/coerce';
import { currentLanguage, type Language } from '../../../i18n/translate';
import { TOOL_LABELS, TOOL_VERB_LABELS, type Wording } from './toolNames';

const mostLetters = 60;
const verbPrefix = /^(file|read|edit|write|run|call|tool|using|use)(?:\s*[:·-])?\s+(\S.*)$/i;
const namePrefixes =
  /^(?:mcp_{1,2}[a-z\d-]+_{1,2}|mcp[_-]|agents?[_-]|agent_browser[_-]|browser[_-]|computer[_-]|functions?\.)+/i;
const joinedWords = /^[a-z\d]+(?:[_-]+[a-z\d]+)+$/i;

export const inLanguage = ([english, russian]: Wording, language: Language) =>
  language === 'ru' ? russian : english;

export const fallbackLabel = (language: Language) =>
  inLanguage(['Working step', 'Рабочий шаг'], language);

const isPath = (word: string) => /[\\/]/.test(word) || word === '.' || word === '..';

const lastSegment = (path: string) =>
  path
    .replace(/[?#].*$/, '')
    .split(/[\\/]/)
    .filter((segment) => !['', '.', '..'].includes(segment))
    .at(-1) ?? '';

const withoutPrefixes = (word: string) => word.replace(namePrefixes, '') || word;

const toolWord = (word: string) => withoutPrefixes(word.replace(/[()]+$/, ''));

const cleanTitle = (title: unknown) =>
  String(title ?? '')
    .replace(/[\p{Cc}\s]+/gu, ' ')
    .trim();

/** The tool that a step title begins with, in the spelling of the tables. */
export const toolOfTitle = (title: string): string =>
  toolWord(cleanTitle(title).split(' ')[0] ?? '')
    .toLowerCase()
    .replaceAll('-', '_');

/** Turns what a tool calls its step into a few words that a person understands. */
export function humanizeStepTitle(title: unknown, language: Language = currentLanguage()): string {
  const whole = cleanTitle(title);
  if (!whole) return fallbackLabel(language);
  const [, said = '', rest = whole] = verbPrefix.exec(whole) ?? [];
  const verb = said.toLowerCase();
  const [first = '', ...others] = rest.split(' ');

  if (isPath(first)) {
    const label = TOOL_VERB_LABELS[verb] ?? (['Reading', 'Читаю'] as const);
    return shortenText(`${inLanguage(label, language)} ${lastSegment(first)}`.trim(), mostLetters);
  }
  const known = TOOL_LABELS.get(first.toLowerCase()) ?? TOOL_LABELS.get(toolOfTitle(first));
  if (known) return inLanguage(known, language);

  const word = toolWord(first);
  if (joinedWords.test(word) || ['run', 'call', 'tool'].includes(verb)) {
    const spoken = [word.replace(/[_-]+/g, ' '), ...others.filter((other) => !isPath(other))];
    const text = spoken.join(' ').trim();
    const label = text.charAt(0).toUpperCase() + text.slice(1);
    return shortenText(label, mostLetters) || fallbackLabel(language);
  }
  const parts = rest
    .split(' ')
    .map((part) => (isPath(part) ? lastSegment(part) : withoutPrefixes(part)));
  return shortenText(parts.filter(Boolean).join(' '), mostLetters) || fallbackLabel(language);
}
