import type { Schedule } from '../../homes/routines/schedule';

/** Work that a message wants again and again. */
export interface RoutineWish {
  schedule: Schedule;
  /** What is left of the message without the time; empty when it names nothing else. */
  task: string;
}

interface Rhythm {
  words: RegExp;
  weekdays?: number[];
  /** When it begins if no time is said. */
  hour: number;
}

const weekdayNames = [
  /^(sunday|воскресенье)$/,
  /^(monday|понедельник)$/,
  /^(tuesday|вторник)$/,
  /^(wednesday|среду)$/,
  /^(thursday|четверг)$/,
  /^(friday|пятницу)$/,
  /^(saturday|субботу)$/,
];

const rhythms: Rhythm[] = [
  { words: /^(morning|утро)$/, hour: 8 },
  { words: /^(day|день)$/, hour: 9 },
  { words: /^(evening|вечер)$/, hour: 19 },
  { words: /^(night|ночь)$/, hour: 22 },
  {
    words: /^(weekday|working day|рабочий день|будний день)$/,
    weekdays: [1, 2, 3, 4, 5],
    hour: 9,
  },
  { words: /^(weekend|выходные)$/, weekdays: [0, 6], hour: 10 },
  ...weekdayNames.map((words, weekday) => ({ words, weekdays: [weekday], hour: 9 })),
];

const hourNames = [
  'one two three four five six seven eight nine ten eleven twelve'.split(' '),
  'час два три четыре пять шесть семь восемь девять десять одиннадцать двенадцать'.split(' '),
];
const hourWords = hourNames.flat().join('|');
const halfWords = 'am|pm|утра|дня|вечера|in the (?:morning|afternoon|evening)';

const spoken = new RegExp(
  String.raw`(?<!\p{L})(?:every|each|кажд\p{L}+)\s+(?:(\d+)\s+)?((?:working |рабочий |будний )?\p{L}+)(?:\s+(?:at|в)\s+(\d{1,2}|(?:${hourWords})(?!\p{L}))(?:[:.](\d\d))?(?:\s*(${halfWords})(?!\p{L}))?)?`,
  'iu',
);

/** "7" and "seven" alike. */
function readHours(words: string | number): number {
  const named = hourNames.map((names) => names.indexOf(String(words).toLowerCase()) + 1);
  return named.find((hour) => hour > 0) ?? Number(words);
}

const twoDigits = (number: number): string => String(number).padStart(2, '0');

function readInterval(count: string | undefined, unit: string, now: number): Schedule | null {
  const minutes = /^(minute|минут)/.test(unit) ? 1 : /^(hours?$|час)/.test(unit) ? 60 : 0;
  const everyMinutes = Number(count ?? 1) * minutes;
  if (everyMinutes < 5 || everyMinutes > 1440) return null;
  return { type: 'interval', everyMinutes, anchorAt: now };
}

interface ClockWords {
  hours: string | number;
  minutes?: string | undefined;
  /** "am", "вечера" and the like. */
  half?: string | undefined;
  /** When such work usually begins. */
  usual: number;
}

/** "8" is in the evening for work of the evening. Null for no time of the day. */
function readClock({ hours, minutes = '00', half = '', usual }: ClockWords): string | null {
  const named = readHours(hours);
  const said = named === 12 && /am/i.test(half) ? 0 : named;
  const isLater =
    /pm|дня|вечера|afternoon|evening/i.test(half) || (half === '' && usual >= 19 && said >= 6);
  const hour = isLater && said < 12 ? said + 12 : said;
  return hour > 23 || Number(minutes) > 59 ? null : `${twoDigits(hour)}:${minutes}`;
}

const moves = [
  /^(?:please |can you )?(?:move|shift|reschedule|change)\s+(.+?)\s+to\s+(.+)$/isu,
  /^(?:пожалуйста,? )?(?:перенеси|передвинь|сдвинь|измени)(?:те)?\s+(.+?)\s+на\s+(.+)$/isu,
];

const clock =
  /^(\d{1,2})(?:[:.](\d\d))?(?:\s*(am|pm|утра|вечера|o[’']clock|час\p{L}*))?(?:\s+please)?[.!?]*$/iu;

/** Another time for work that repeats already. */
export interface MoveWish {
  /** What is to be moved, in the words of the message. */
  what: string;
  /** The new schedule of work that has run by this one so far; null where it names no time. */
  from: (known: Schedule) => Schedule | null;
}

/** Reads "move it to 10" and its like, in both languages. */
export function readMoveWish(text: string, now: number): MoveWish | null {
  const [, what = '', to = ''] = moves.map((move) => move.exec(text.trim())).find(Boolean) ?? [];
  const rhythm = readRoutineWish(to, now);
  if (rhythm) return { what, from: () => rhythm.schedule };
  const [, hours, minutes, half] = clock.exec(to) ?? [];
  if (hours === undefined) return null;
  return {
    what,
    from(known) {
      const usual = Number.parseInt(String(known.time), 10);
      const time = readClock({ hours, minutes, half, usual });
      return Number.isNaN(usual) || !time ? null : { ...known, time };
    },
  };
}

/** Reads "every morning at 8" and its like, in both languages; null where nothing repeats. */
export function readRoutineWish(text: string, now: number): RoutineWish | null {
  const match = spoken.exec(text);
  if (!match) return null;
  const [phrase, count, unit = '', hours, minutes, half] = match;
  const rhythm = rhythms.find(({ words }) => words.test(unit.toLowerCase()));
  const task = text
    .replace(phrase, ' ')
    .replace(/^[\s,.:;–—-]+|[\s,:;–—-]+$/g, '')
    .replace(/\s+/g, ' ')
    .replace(/ (?=[.,!?])/g, '')
    .replace(/^./u, (letter) => letter.toUpperCase());
  if (!rhythm || count) {
    const schedule = readInterval(count, unit.toLowerCase(), now);
    return schedule && { schedule, task };
  }
  const time = readClock({ hours: hours ?? rhythm.hour, minutes, half, usual: rhythm.hour });
  if (!time) return null;
  const { weekdays } = rhythm;
  return {
    schedule: weekdays ? { type: 'weekly', time, weekdays } : { type: 'daily', time },
    task,
  };
}
