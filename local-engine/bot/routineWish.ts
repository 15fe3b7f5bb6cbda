/*
 * Takes the first “every …” phrase of an English or Russian message and splits the message into a
 * schedule and the remaining task. The unit in the phrase either matches a named rhythm, which
 * gives a daily or weekly schedule, or is read as an interval in minutes. Unknown units and times
 * out of range give null.
 */
import type { Schedule } from '../workspace/schedule';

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

/**
 * The position is the weekday number that ends up in the schedule, with Sunday as 0, so the order
 * must stay.
 */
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

/**
 * The letter lookarounds keep words whole, Cyrillic ones too: in “at 8 among”, the “am” is not
 * read as a time of day.
 */
const spoken =
  /(?<!\p{L})(?:every|each|кажд\p{L}+)\s+(?:(\d+)\s+)?((?:working |рабочий |будний )?\p{L}+)(?:\s+(?:at|в)\s+(\d{1,2})(?:[:.](\d\d))?(?:\s*(am|pm|утра|вечера)(?!\p{L}))?)?/iu;

const twoDigits = (number: number): string => String(number).padStart(2, '0');

function readInterval(count: string | undefined, unit: string, now: number): Schedule | null {
  const minutes = /^(minute|минут)/.test(unit) ? 1 : /^(hours?$|час)/.test(unit) ? 60 : 0;
  // An unknown unit counts as 0 minutes, so “every 3 days” fails the range check, as does “every
  // minute”; “every 2 hours” gives 120.
  const everyMinutes = Number(count ?? 1) * minutes;
  if (everyMinutes < 5 || everyMinutes > 1440) return null;
  return { type: 'interval', everyMinutes, anchorAt: now };
}

/** Reads "every morning at 8" and its like, in both languages; null where nothing repeats. */
export function readRoutineWish(text: string, now: number): RoutineWish | null {
  const match = spoken.exec(text);
  if (!match) return null;
  const [phrase, count, unit = '', hours, minutes = '00', half = ''] = match;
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
  const named = Number(hours ?? rhythm.hour);
  const said = named === 12 && /am/i.test(half) ? 0 : named;
  // Without am or pm, evenings and nights move hours from 6 on past noon: “every evening at 8”
  // gives 20:00, but “every night at 2” stays 02:00.
  const isLater = /pm|вечера/i.test(half) || (half === '' && rhythm.hour >= 19 && said >= 6);
  const hour = isLater && said < 12 ? said + 12 : said;
  if (hour > 23 || Number(minutes) > 59) return null;
  const time = `${twoDigits(hour)}:${minutes}`;
  const { weekdays } = rhythm;
  return {
    schedule: weekdays ? { type: 'weekly', time, weekdays } : { type: 'daily', time },
    task,
  };
}
