import { absenceWords, presenceWords, typingWords } from './labelWords';
import { toPattern } from './matchWords';
import { amount, has } from './page/amounts';
import { PRESSED } from './page/listTexts';
import { holdsAll, holdsRuns } from './wordOrder';

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const DAY = 24 * 60 * MINUTE;
const units = { second: SECOND, minute: MINUTE, hour: 60 * MINUTE, day: DAY };

/** What stands behind the number in "3 minutes ago" or "vor 3 Min.", in milliseconds. */
const unitWords = new Map<string, number>();
/** How many days away "today" or "übermorgen" is. */
const dayWords = new Map<string, number>();
const nowWords = new Set<string>();
for (const language of ['en', 'de', 'es', 'fr', 'ru']) {
  const near = new Intl.RelativeTimeFormat(language, { numeric: 'auto' });
  nowWords.add(near.format(0, 'second'));
  for (const days of [-2, -1, 0, 1, 2]) {
    const text = near.format(days, 'day');
    if (!/\d/.test(text)) dayWords.set(text, days);
  }
  for (const style of ['long', 'short', 'narrow'] as const)
    for (const [unit, length] of Object.entries(units))
      for (const count of [1, 2, 5]) {
        const format = new Intl.RelativeTimeFormat(language, { style });
        const parts = format.formatToParts(-count, unit as keyof typeof units);
        const [word = ''] = parts.at(-1)?.value.trim().split(/\s/) ?? [];
        if (word) unitWords.set(word, length);
      }
}

const listWords = (words: Iterable<string>): string =>
  [...words]
    .sort((one, other) => other.length - one.length)
    .map((word) => word.replace('.', '\\.'))
    .join('|');
const days = new RegExp(`(?<!\\p{L})(?:${listWords(dayWords.keys())})(?!\\p{L})`, 'giu');
/** Such as "3 minutes ago", "vor 2h", "a minute" or "a few seconds". */
const spans = new RegExp(
  `(?<![\\p{L}\\d:.,])(?:(?:[Vv]or|[Hh]ace|[Ii]l y a)\\s)?(?:(?:(\\d{1,3})\\s?|(?:an?|eine[rm]?|una|une?)\\s(?:few\\s)?)(${listWords(unitWords.keys())})|${listWords(nowWords)})(?![\\p{L}\\d])(?:\\s(?:ago|назад)(?!\\p{L}))?`,
  'gu',
);

/** A text, and when it was read. */
export interface Reading {
  text: string;
  at: number;
}

/** A sum with the marks around it, which belong to the same words. */
const sums = new RegExp(`\\S{0,3}${amount.source}\\S{0,3}`, 'gu');

/** Makes "61 234,50 €" one number. */
const joinSums = (text: string): string =>
  text.replace(amount, (sum) => sum.replace(/(?<=\d)[^\S\n](?=\d)/g, ''));

/** By how much a price that moves all the time may differ from the one that somebody has read. */
const MAX_MOVE = 0.01;

/**
 * Whether a sum is about as high as another one. Only the last mark in a number begins its cents, unless three
 * digits follow, as in "1,204".
 */
function isNear(word: string, other: string): boolean {
  const [before = [], now = []] = [word, other].map((one) =>
    one.match(/\d[\d.,'’]*/g)?.map((number) => {
      const [, whole = number, cents = ''] = /^(.*)[.,](\d{1,2}|\d{4,})\D*$/.exec(number) ?? [];
      return Number(`${whole.replace(/\D/g, '')}.${cents}`);
    }),
  );
  return before.every((sum, at) => Math.abs((now[at] ?? 0) - sum) <= sum * MAX_MOVE);
}

/** What "now" becomes. */
const NOW = `~0/${SECOND}`;

/** The parts of a time, as `splitWords()` leaves them, such as "2027-01-05 at 14:05". */
const timePart = '(?:~\\d+/\\d+-?|\\d\\d?:\\d\\d|\\d{4}-\\d\\d-\\d\\d|at|um|a las|à|в)';
/** Such as "online" and "last seen 5 minutes ago". */
const presence = new RegExp(
  `(?<!\\p{L})(?:${toPattern(absenceWords)}(?:\\s+${timePart}(?!\\S))+|${toPattern(presenceWords)}(?!\\p{L}))`,
  'giu',
);

/** A line such as "Eve is typing…", which comes and goes. */
const typing = new RegExp(`^.{0,60}(?<!\\p{L})${toPattern(typingWords)} ?(?:…|\\.{3})$`, 'gimu');

/** Only these say that a time is over, and not how long something lasts. */
const pastWords = /^(?:vor|hace|il y a)\s|\s(?:ago|назад)$/i;

/**
 * Splits a text. A span of time becomes one word, which ends with "-" if it may be how long something lasts.
 * "tomorrow" becomes the day that it means.
 */
const splitWords = ({ text, at }: Reading): string[] =>
  joinSums(text.replace(typing, ''))
    .replace(spans, (span, count = 1, unit = '') => {
      const length = unitWords.get(unit) ?? SECOND;
      const isPast = unit === '' || span === text.trim() || pastWords.test(span);
      return ` ~${unit ? Number(count) * length : 0}/${length}${isPast ? '' : '-'} `;
    })
    .replace(days, (word) =>
      new Date(at + (dayWords.get(word.toLowerCase()) ?? 0) * DAY).toLocaleDateString('sv'),
    )
    .replace(presence, ' ~there ')
    .split(/\s+/)
    .filter(Boolean);

interface Time {
  ms: number;
  unit: number;
  isClock: boolean;
  /** Whether it gets longer as time passes. */
  isPast: boolean;
}

/** Reads a time of day, or how long something is ago. */
function readTime(word: string): Time | null {
  const [, hours, minutes] = /^(\d{1,2}):(\d\d)$/.exec(word) ?? [];
  if (hours)
    return {
      ms: (Number(hours) * 60 + Number(minutes)) * MINUTE,
      unit: MINUTE,
      isClock: true,
      isPast: false,
    };
  const [, length, unit, end] = /^~(\d+)\/(\d+)(-?)$/.exec(word) ?? [];
  return length
    ? { ms: Number(length), unit: Number(unit), isClock: false, isPast: end === '' }
    : null;
}

/** Whether a time of day is the one at which it was read. Some clocks count to twelve. */
function isReadingTime({ ms }: Time, at: number): boolean {
  const date = new Date(at);
  const minutes = date.getHours() * 60 + date.getMinutes() - ms / MINUTE;
  const difference = Math.abs(minutes) % (12 * 60);
  return Math.min(difference, 12 * 60 - difference) <= 1;
}

/** Whether a time has moved on by as much as has passed, as far as its unit can show it. */
function hasPassed(before: Time | null, now: Time | null, [start, end]: [number, number]): boolean {
  if (!before || !now || before.isClock !== now.isClock) return false;
  // An appointment can also be as much later.
  if (before.isClock) return isReadingTime(before, start) && isReadingTime(now, end);
  if (now.ms > before.ms && !now.isPast) return false;
  const passedMs = end - start;
  const tolerance = Math.min(Math.max(before.unit, now.unit), Math.max(MINUTE, passedMs));
  return Math.abs(Math.abs(now.ms - before.ms) - passedMs) <= tolerance;
}

/** Returns the only whole number in a word, such as the one in "(1,204)". "web-4" and "#4" are names. */
const readCount = (word: string): number =>
  Number(
    /^[^\p{L}\d#№]*(\d+)[^\p{L}\d]*$/u.exec(word.replace(/(?<=\d)[.,](?=\d{3}(?!\d))/g, ''))?.[1],
  );

/** Whether a number has gone on like the one of the unread letters: by one. */
export function hasCounted(word: string, other: string): boolean {
  if (word === NOW) return true;
  // Pages show no zero.
  const [before, now] = [readCount(word), other === '' ? 0 : readCount(other)];
  return Math.abs(now - before) <= 1;
}

/** So many words in small letters are a sentence. Names and addresses have fewer. */
const MIN_SAID = 3;

/**
 * Returns the lines of a page without the oldest ones of a conversation, which go when new ones come. What
 * stood before and behind them must stand together now, so that nothing has taken their place.
 */
export function dropOldest(before: string, now: string): string {
  const lines = before.split('\n');
  const text = `\n${now}\n`;
  const isNext = (one: number, next: number) => text.includes(`\n${lines[one]}\n${lines[next]}\n`);
  const start = lines.findIndex((_, at) => at > 0 && !isNext(at - 1, at));
  const end = lines.findIndex((_, at) => at > start && isNext(start - 1, at));
  const oldest = lines.slice(start, end).join(' ');
  const hasNew = !text.endsWith(`\n${lines.slice(end).join('\n')}\n`);
  const said = oldest.match(/(?<!\S)\p{Ll}+(?![^\s.,!?])/gu) ?? [];
  const isConversation =
    said.length >= MIN_SAID && !has(oldest, amount) && end - start <= lines.length - end;
  return start > 0 && end > 0 && hasNew && isConversation
    ? [...lines.slice(0, start), ...lines.slice(end)].join('\n')
    : before;
}

interface Options {
  /** What stood there a moment later, so that numbers that go on by themselves differ. */
  later?: string;
  /** Whether a number of a text that is no sum or time of day may have become another one, or gone. */
  isCounter?: (word: string, other: string, text: string) => boolean;
  /** Whether no texts may have been added either, in front of `PRESSED` if that stands there. */
  isWhole?: boolean;
}

/** Splits texts where others may stand: where a card has left some out, and below what is pressed. */
function listRuns(texts: string[][]): string[][][] {
  const end = texts.findLastIndex(([word]) => word === PRESSED);
  const runs: string[][][] = [[]];
  for (const [index, words] of texts.entries()) {
    const isGap = words.join() === '…';
    if (!isGap) runs.at(-1)?.push(words);
    if (isGap || (end >= 0 && index >= end)) runs.push([]);
  }
  return runs;
}

const withoutNumbers = (word: string): string => word.replace(/\d[\d.,]*/g, '');

/**
 * Whether all texts still stand there unchanged, in the same order, each on a line of its own. Others may
 * have come. Only what goes on by itself can differ: times, and numbers that change while somebody watches, of
 * which sums only a little.
 */
export function holdsTexts(
  now: Reading,
  before: Reading,
  { later = now.text, isCounter = () => false, isWhole = false }: Options = {},
): boolean {
  const split = ({ text, at }: Reading) =>
    text
      .split('\n')
      .map((line) => splitWords({ text: line, at }))
      .filter((words) => words.length > 0);
  const [earlier, texts, next] = [split(before), split(now), split({ text: later, at: now.at })];
  const inSums = new Set(
    joinSums(before.text)
      .match(sums)
      ?.flatMap((sum) => sum.split(/\s/)),
  );
  const isCount = (word: string, other: string, text = '') =>
    isCounter(word, other, text) && !readTime(word)?.isClock && !inSums.has(word);
  const isSame = (words: string[], others: string[], index: number): boolean => {
    // Of a long text, a card shows the first words.
    const isCut = words.at(-1) === '…';
    if (isCut ? others.length < words.length : others.length !== words.length) return false;
    const soon = next.length === texts.length ? next[index] : others;
    return words.every((word, at) => {
      const other = others[at] ?? '';
      const isNumber = soon?.[at] !== other || isCount(word, other, others.join(' '));
      return (
        word === other ||
        (isCut && at === words.length - 1) ||
        (isNumber &&
          withoutNumbers(word) === withoutNumbers(other) &&
          (!inSums.has(word) || isNear(word, other))) ||
        hasPassed(readTime(word), readTime(other), [before.at, now.at])
      );
    });
  };
  if (isWhole) return holdsRuns(texts, listRuns(earlier), isSame);
  const countNumbers = (all: string[][]) =>
    all.flat().filter((word) => withoutNumbers(word) === '').length;
  const hasLostNumber = countNumbers(texts) < countNumbers(earlier);
  const expected = earlier.filter(
    ([word = '', ...others]) =>
      others.length > 0 ||
      (word !== '…' && !(hasLostNumber && withoutNumbers(word) === '' && isCount(word, ''))),
  );
  return holdsAll(texts, expected, isSame);
}
