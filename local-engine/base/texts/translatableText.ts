import { markLineBreaks, showHiddenCharacters } from '../../../src/engine/showHiddenCharacters';
import { toMarkdown } from '../../../src/engine/toMarkdown';
import { isUsableTime } from '../../../src/i18n/isUsableTime';
import type { Workspace } from '../../context';
import type { Mask } from '../createMask';
import { asFields, isRecord } from '../http/input';
import { fillTemplate, localeOf, type TextValues, translate } from './language';
import { localDateTimeOf, timeZoneOf } from './timeZone';

/**
 * A text of the engine with its values, stored untranslated so that each reader gets it in their
 * own language.
 */
export interface TranslatableText {
  text: string;
  /** The values to insert into the text. A list of numbers holds times in milliseconds. */
  values?: Record<string, string | number | number[] | TranslatableText>;
}

/** A string was written by a person, a bot or a page, and is not translated. */
export type TextLine = string | TranslatableText;

/** Whether a stored value can be formatted as a text. */
export const isTextLine = (value: unknown): value is TextLine =>
  typeof value === 'string' ||
  (isRecord(value) &&
    typeof value.text === 'string' &&
    (value.values === undefined || isRecord(value.values)) &&
    Object.values(asFields(value.values)).every(
      (part) => typeof part === 'number' || Array.isArray(part) || isTextLine(part),
    ));

export interface CardText {
  head: TextLine;
  lines: TextLine[];
  /** Stands above the lines: what has happened since the question was written. */
  note?: TextLine;
}

/**
 * Formats a time with its weekday, in the person's time zone. The year is named when it is not
 * the current one.
 */
export function formatTimeWithWeekday(w: Workspace, at: number): string {
  if (!isUsableTime(at)) return '?';
  const [year, thisYear] = [at, w.clock.now()].map((one) => localDateTimeOf(w, one)[0].slice(0, 4));
  const day = { weekday: 'short', day: 'numeric', month: 'short' } as const;
  const time = { hour: '2-digit', minute: '2-digit' } as const;
  return new Date(at).toLocaleString(localeOf(w), {
    ...day,
    ...(year !== thisYear && { year: 'numeric' }),
    ...time,
    timeZone: timeZoneOf(w),
  });
}

function formatValues(
  w: Workspace,
  values: TranslatableText['values'] = {},
  format: typeof formatLine,
): TextValues {
  const entries = Object.entries(values).map(([place, value]) => {
    if (typeof value === 'number') return [place, value];
    if (!Array.isArray(value)) return [place, format(w, value)];
    return [place, value.map((at) => formatTimeWithWeekday(w, at)).join(' · ')];
  });
  return Object.fromEntries(entries);
}

/** The Markdown that the engine's own texts contain: bold words and links. */
const markup = /\*\*|\[([^[\]\n]+)\]\([^()\s]+\)/g;

/** Formats a text for cards, rooms and lists, which show plain text. */
export function formatLine(w: Workspace, line: TextLine): string {
  if (typeof line === 'string') return line;
  const text = translate(w, line.text).replace(markup, (_, label = '') => label);
  return fillTemplate(text, formatValues(w, line.values, formatLine));
}

/** Formats a text for a chat, which shows Markdown. */
export function formatMarkdown(w: Workspace, line: TextLine): string {
  if (typeof line === 'string') return toMarkdown(line);
  return translate(w, line.text, formatValues(w, line.values, formatMarkdown));
}

/** Changes what people, bots and pages have written in a text. The engine's own words stay. */
function mapForeignText(line: TextLine, change: (text: string) => string): TextLine {
  if (typeof line === 'string') return change(line);
  const entries = Object.entries(line.values ?? {}).map(([place, value]) => [
    place,
    typeof value === 'number' || Array.isArray(value) ? value : mapForeignText(value, change),
  ]);
  return { ...line, values: Object.fromEntries(entries) };
}

/** Hides secrets in the words of a card, before the card is formatted. */
export const hideInCardText = ({ head, lines, note }: CardText, hide: Mask): CardText => ({
  head: mapForeignText(head, hide),
  lines: lines.map((line) => mapForeignText(line, hide)),
  ...(note && { note: mapForeignText(note, hide) }),
});

export function formatCard(w: Workspace, { head, lines, note }: CardText) {
  const format = (line: TextLine) => markLineBreaks(showHiddenCharacters(formatLine(w, line)));
  return {
    title: format(head).replaceAll('\n│ ', ' '),
    subtitle: [...(note ? [note, ''] : []), ...lines].map(format).join('\n'),
  };
}

/**
 * Returns the card's text in the language of its first reader, together with the parts from which
 * it is translated for others.
 */
export function createCardText(w: Workspace, head: TextLine, ...lines: TextLine[]) {
  const words: CardText = { head, lines };
  return { ...formatCard(w, words), words };
}
