import type { Schedule } from '../../workspaces/routines/schedule';

/** A request for a planned task, read from a message. */
export interface RoutineIntent {
  schedule: Schedule;
  /** The message without its time. Empty if the message names no task. */
  task: string;
}

interface Frequency {
  words: RegExp;
  weekdays?: number[];
  /** The hour to use if the message names no time. */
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

const frequencies: Frequency[] = [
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

const frequencyPattern = new RegExp(
  String.raw`(?<!\p{L})(?:every|each|кажд\p{L}+)\s+(?:(\d+)\s+)?((?:working |рабочий |будний )?\p{L}+)(?:\s+(?:at|в)\s+(\d{1,2}|(?:${hourWords})(?!\p{L}))(?:[:.](\d\d))?(?:\s*(${halfWords})(?!\p{L}))?)?`,
  'iu',
);

/** Accepts digits and number words, such as "7" and "seven". */
function parseHour(text: string | number): number {
  const named = hourNames.map((names) => names.indexOf(String(text).toLowerCase()) + 1);
  return named.find((hour) => hour > 0) ?? Number(text);
}

const twoDigits = (number: number): string => String(number).padStart(2, '0');

function parseInterval(count: string | undefined, unit: string, now: number): Schedule | null {
  const minutes = /^(minute|минут)/.test(unit) ? 1 : /^(hours?$|час)/.test(unit) ? 60 : 0;
  const everyMinutes = Number(count ?? 1) * minutes;
  if (everyMinutes < 5 || everyMinutes > 1440) return null;
  return { type: 'interval', everyMinutes, anchorAt: now };
}

interface ClockParts {
  hours: string | number;
  minutes?: string | undefined;
  /** The part of the day, such as "am" or "вечера". */
  half?: string | undefined;
  /**
   * The usual hour for the task, such as 20 for an evening task. It decides between morning and
   * evening if the message does not.
   */
  usual: number;
}

/**
 * Returns the time as HH:MM, or null if it is invalid. Without "am" or "pm", "8" means 20:00 for
 * an evening task.
 */
function parseClock({ hours, minutes = '00', half = '', usual }: ClockParts): string | null {
  const parsed = parseHour(hours);
  const hour12 = parsed === 12 && /am/i.test(half) ? 0 : parsed;
  const isLater =
    /pm|дня|вечера|afternoon|evening/i.test(half) || (half === '' && usual >= 19 && hour12 >= 6);
  const hour = isLater && hour12 < 12 ? hour12 + 12 : hour12;
  return hour > 23 || Number(minutes) > 59 ? null : `${twoDigits(hour)}:${minutes}`;
}

const reschedulePatterns = [
  /^(?:please |can you )?(?:move|shift|reschedule|change)\s+(\S.*?)(?<!\s)\s+to\s+(.+)$/isu,
  /^(?:пожалуйста,? )?(?:перенеси|передвинь|сдвинь|измени)(?:те)?\s+(\S.*?)(?<!\s)\s+на\s+(.+)$/isu,
];

const clockPattern =
  /^(\d{1,2})(?:[:.](\d\d))?(?:\s*(am|pm|утра|вечера|o[’']clock|час\p{L}*))?(?:\s+please)?[.!?]*$/iu;

/** A request to move a routine to another time. */
export interface RescheduleIntent {
  /** The name or description of the routine, as typed. */
  what: string;
  /** Returns the new schedule for a routine, or null if its current schedule has no time of day. */
  changeSchedule: (current: Schedule) => Schedule | null;
}

/** Parses English and Russian messages such as "move it to 10". */
export function parseRescheduleIntent(text: string, now: number): RescheduleIntent | null {
  const [, what = '', to = ''] =
    reschedulePatterns.map((move) => move.exec(text.trim())).find(Boolean) ?? [];
  const intent = parseRoutineIntent(to, now);
  if (intent) return { what, changeSchedule: () => intent.schedule };
  const [, hours, minutes, half] = clockPattern.exec(to) ?? [];
  if (hours === undefined) return null;
  return {
    what,
    changeSchedule(current) {
      const usual = Number.parseInt(String(current.time), 10);
      const time = parseClock({ hours, minutes, half, usual });
      return Number.isNaN(usual) || !time ? null : { ...current, time };
    },
  };
}

/** Returns the message without the words that name its time. */
const getTask = (text: string, phrase: string): string =>
  text
    .replace(phrase, ' ')
    .replace(/^[\s,.:;–—-]+|[\s,:;–—-]+$/g, '')
    .replace(/\s+/g, ' ')
    .replace(/ (?=[.,!?])/g, '')
    .replace(/^./u, (letter) => letter.toUpperCase());

const delayPattern =
  /(?<!\p{L})(?:in|через)\s+(?:(\d{1,3})\s+|an?\s+)?(minutes?|hours?|минут\p{L}*|час\p{L}*)(?!\p{L})/iu;

/** Parses a reminder with a delay, such as "Remind me in 20 minutes to take out the cake". */
function parseReminder(text: string, now: number): RoutineIntent | null {
  const [phrase, count = 1, unit = ''] =
    (/(?<!\p{L})(remind me|напомни)/iu.test(text) && delayPattern.exec(text)) || [];
  if (!phrase || Number(count) < 1) return null;
  const minutes = Number(count) * (/^(hour|час)/i.test(unit) ? 60 : 1);
  return { schedule: { type: 'once', at: now + minutes * 60_000 }, task: getTask(text, phrase) };
}

/**
 * Parses English and Russian messages such as "every morning at 8". Returns null if the message
 * names neither a repetition nor the delay of a reminder.
 */
export function parseRoutineIntent(text: string, now: number): RoutineIntent | null {
  const match = frequencyPattern.exec(text);
  if (!match) return parseReminder(text, now);
  const [phrase, count, unit = '', hours, minutes, half] = match;
  const frequency = frequencies.find(({ words }) => words.test(unit.toLowerCase()));
  const task = getTask(text, phrase);
  if (!frequency || count) {
    const schedule = parseInterval(count, unit.toLowerCase(), now);
    return schedule && { schedule, task };
  }
  const time = parseClock({ hours: hours ?? frequency.hour, minutes, half, usual: frequency.hour });
  if (!time) return null;
  const { weekdays } = frequency;
  return {
    schedule: weekdays ? { type: 'weekly', time, weekdays } : { type: 'daily', time },
    task,
  };
}
