/*
 * Reduces a step title to one short label in the chosen language. The title is cleaned and a
 * leading verb is split off; then the first case that fits decides: a path, a known tool, a
 * technical name, or plain text. If nothing readable remains, the general fallback label is used.
 */
import { shortenText } from '../../../engine/shortenText';
import { currentLanguage, type Language } from '../../../i18n/translate';
import { type BilingualLabel, TOOL_LABELS, TOOL_VERB_LABELS } from './toolNames';

const maxLength = 60;
/**
 * The verb must be followed by white space and more text, so a lone 'read' or a name such as
 * 'read_file' is not split.
 */
const verbPrefix = /^(file|read|edit|write|run|call|tool|using|use)(?:\s*[:·-])?\s+(\S.*)$/i;
/**
 * The repetition removes stacked prefixes: 'agent_browser_open' loses 'agent_' and then
 * 'browser_', which leaves 'open'.
 */
const namePrefixes =
  /^(?:mcp_{1,2}[a-z\d-]+_{1,2}|mcp[_-]|agents?[_-]|agent_browser[_-]|browser[_-]|computer[_-]|functions?\.)+/i;
const joinedWords = /^[a-z\d]+(?:[_-]+[a-z\d]+)+$/i;

export const pickLanguage = ([english, russian]: BilingualLabel, language: Language) =>
  language === 'ru' ? russian : english;

export const fallbackLabel = (language: Language) =>
  pickLanguage(['Working step', 'Рабочий шаг'], language);

const isPath = (word: string) => /[\\/]/.test(word) || word === '.' || word === '..';

/**
 * The query and fragment go first, because they may contain slashes themselves. A path such as
 * './' has no real segment and gives an empty string.
 */
const lastSegment = (path: string) =>
  path
    .replace(/[?#].*$/, '')
    .split(/[\\/]/)
    .filter((segment) => !['', '.', '..'].includes(segment))
    .at(-1) ?? '';

/**
 * A word that is nothing but a prefix is kept, since an empty name could not be shown.
 */
const withoutPrefixes = (word: string) => word.replace(namePrefixes, '') || word;

const cleanToolName = (word: string) => withoutPrefixes(word.replace(/[()]+$/, ''));

/**
 * Every run of control characters and white space becomes one space, so that splitting at a space
 * yields no empty words.
 */
const cleanTitle = (title: unknown) =>
  String(title ?? '')
    .replace(/[\p{Cc}\s]+/gu, ' ')
    .trim();

/** Extracts the tool name from a step title, normalized for the lookup tables. */
export const toolNameFromTitle = (title: string): string =>
  cleanToolName(cleanTitle(title).split(' ')[0] ?? '')
    .toLowerCase()
    .replaceAll('-', '_');

/** Turns the technical title of a step into a short readable label. */
export function humanizeStepTitle(title: unknown, language: Language = currentLanguage()): string {
  const whole = cleanTitle(title);
  if (!whole) return fallbackLabel(language);
  // Without a verb the match is null, and the defaults make the whole title the rest.
  const [, prefix = '', rest = whole] = verbPrefix.exec(whole) ?? [];
  const verb = prefix.toLowerCase();
  const [first = '', ...others] = rest.split(' ');

  if (isPath(first)) {
    const label = TOOL_VERB_LABELS[verb] ?? (['Reading', 'Читаю'] as const);
    return shortenText(`${pickLanguage(label, language)} ${lastSegment(first)}`.trim(), maxLength);
  }
  // The full name is tried first, because some keys include a prefix: 'agent_browser_click' has a
  // label, but the shortened 'click' has none.
  const known = TOOL_LABELS.get(first.toLowerCase()) ?? TOOL_LABELS.get(toolNameFromTitle(first));
  if (known) return pickLanguage(known, language);

  const word = cleanToolName(first);
  // A title such as 'run make test' counts as a technical name because of its verb, although
  // 'make' is a single word.
  if (joinedWords.test(word) || ['run', 'call', 'tool'].includes(verb)) {
    const readable = [word.replace(/[_-]+/g, ' '), ...others.filter((other) => !isPath(other))];
    const text = readable.join(' ').trim();
    const label = text.charAt(0).toUpperCase() + text.slice(1);
    return shortenText(label, maxLength) || fallbackLabel(language);
  }
  const parts = rest
    .split(' ')
    .map((part) => (isPath(part) ? lastSegment(part) : withoutPrefixes(part)));
  return shortenText(parts.filter(Boolean).join(' '), maxLength) || fallbackLabel(language);
}
