/** When a routine runs next. Times of day are meant in the time zone of this computer, unless the
 * schedule names one. */

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;

type Schedule = Record<string, unknown>;

export const defaultZone = (): string => Intl.DateTimeFormat().resolvedOptions().timeZone;

/**
 * Intl throws for a zone it does not know; the catch turns that into an answer.
 */
export function isTimeZone(zone: string): boolean {
  try {
    return zone.length <= 64 && Boolean(new Intl.DateTimeFormat('en-US', { timeZone: zone }));
  } catch {
    return false;
  }
}

/**
 * In the order of the fields: minute, hour, day, month, weekday. Sunday may be written as 0 or 7.
 */
const ranges = [
  [0, 59],
  [0, 23],
  [1, 31],
  [1, 12],
  [0, 7],
] as const;

/** The values that each of the five fields allows, or null when the expression is not valid. */
export function parseCron(expression: string): Set<number>[] | null {
  const fields = expression.trim().split(/\s+/);
  if (fields.length !== 5) return null;
  const sets = fields.map((field, index) => parseField(field, ranges[index] ?? [0, 0]));
  return sets.every((set) => set !== null) ? sets : null;
}

function parseField(field: string, [min, max]: readonly [number, number]): Set<number> | null {
  const values = new Set<number>();
  for (const item of field.split(',')) {
    // An item is a star, a number or a span, each with an optional step. Names such as MON do not
    // match, nor does the empty item after a trailing comma.
    const match = /^(\*|(\d{1,2})(?:-(\d{1,2}))?)(?:\/(\d{1,2}))?$/.exec(item);
    if (!match) return null;
    const [, all, from, to, every] = match;
    const low = all === '*' ? min : Number(from);
    const high = all === '*' ? max : Number(to ?? from);
    const step = Number(every ?? 1);
    // A step of 0 must be refused here, because the loop below would never end with it.
    if (low < min || high > max || low > high || step < 1) return null;
    for (let value = low; value <= high; value += step) values.add(value);
  }
  return values;
}

interface LocalTime {
  minute: number;
  hour: number;
  day: number;
  month: number;
  weekday: number;
}

const WEEKDAYS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];
/**
 * Building a formatter is slow and a search needs the local time at each step, so one is kept for
 * each zone.
 */
const formats = new Map<string, Intl.DateTimeFormat>();

function localTime(at: number, timeZone: string): LocalTime {
  let format = formats.get(timeZone);
  if (!format) {
    const numeric = 'numeric';
    // The h23 cycle writes midnight as hour 0, which is how the hour field counts.
    format = new Intl.DateTimeFormat('en-US', {
      timeZone,
      minute: numeric,
      hour: numeric,
      day: numeric,
      month: numeric,
      weekday: 'short',
      hourCycle: 'h23',
    });
    formats.set(timeZone, format);
  }
  const parts = Object.fromEntries(format.formatToParts(at).map((part) => [part.type, part.value]));
  return {
    minute: Number(parts.minute),
    hour: Number(parts.hour),
    day: Number(parts.day),
    month: Number(parts.month),
    weekday: WEEKDAYS.indexOf(parts.weekday ?? ''),
  };
}

/** The next time that fits the fields. A day that cannot fit is passed over by its hours, so a
 * search through a whole year stays short. */
function nextFit(fields: Set<number>[], timeZone: string, after: number): number | null {
  const [minutes, hours, days, months, weekdays] = fields as [
    Set<number>,
    Set<number>,
    Set<number>,
    Set<number>,
    Set<number>,
  ];
  const isEveryDay = days.size === 31;
  // A star gives eight values, because Sunday counts as 0 and as 7; 0-6 and 1-7 give seven.
  const isEveryWeekday = weekdays.size >= 7;
  // When both day and weekday are restricted, one of them is enough; otherwise both must hold, and
  // the open one does so by itself. From 9 January 2027 on, day 13 or Friday is first met on
  // Wednesday the 13th.
  const fitsDay = ({ day, weekday }: LocalTime): boolean => {
    const isWeekday = weekdays.has(weekday) || (weekday === 0 && weekdays.has(7));
    if (isEveryDay || isEveryWeekday) return days.has(day) && isWeekday;
    return days.has(day) || isWeekday;
  };
  // When the clocks go back, an hour comes twice; its slots still count once.
  const last = JSON.stringify(localTime(after, timeZone));
  // The local time holds no year, so without the limit of one day the same date and weekday in a
  // later year would pass for a repetition.
  const wasRun = (at: number, time: LocalTime) => at < after + DAY && JSON.stringify(time) === last;
  // Starts at the next full minute, so the result is later than after: both 09:00:00 and 09:00:30
  // lead to 09:01.
  let at = Math.floor(after / MINUTE) * MINUTE + MINUTE;
  // Five years are enough to meet a 29 February in the usual rhythm of four; a date that never
  // comes ends in null.
  for (const end = after + 5 * 366 * DAY; at < end; ) {
    const time = localTime(at, timeZone);
    if (!months.has(time.month) || !fitsDay(time) || !hours.has(time.hour)) {
      // Goes on to the next full hour of local time: at minute 17 it adds 43 minutes. This also
      // works in zones whose offset is not a whole number of hours.
      at += (60 - time.minute) * MINUTE;
    } else if (!minutes.has(time.minute) || wasRun(at, time)) {
      at += MINUTE;
    } else {
      return at;
    }
  }
  return null;
}

const range = (from: number, to: number): Set<number> =>
  new Set(Array.from({ length: to - from + 1 }, (_, index) => from + index));

function nextAtTime(schedule: Schedule, after: number): number | null {
  const match = /^(\d{1,2}):(\d{2})$/.exec(String(schedule.time));
  if (!match) return null;
  // Daily and weekly schedules are treated alike; if the list holds no whole numbers, all days
  // count.
  const chosen = Array.isArray(schedule.weekdays) ? schedule.weekdays.filter(Number.isInteger) : [];
  const weekdays = chosen.length > 0 ? new Set<number>(chosen) : range(0, 6);
  const fields = [
    new Set([Number(match[2])]),
    new Set([Number(match[1])]),
    range(1, 31),
    range(1, 12),
  ];
  return nextFit([...fields, weekdays], defaultZone(), after);
}

export function nextRunAfter(schedule: Schedule, after: number): number | null {
  switch (schedule.type) {
    case 'once':
      // A moment equal to after has passed already and gives null.
      return Number(schedule.at) > after ? Number(schedule.at) : null;
    case 'daily':
    case 'weekly':
      return nextAtTime(schedule, after);
    case 'interval': {
      const every = Number(schedule.everyMinutes) * MINUTE;
      const anchor = Number(schedule.anchorAt);
      // Runs stay on the grid of the anchor, however late the last one was. With an anchor at
      // 10:00, 45 minutes and after at 11:00, one interval is complete, so the second one's end,
      // 11:30, is next. Exactly at 10:45 the answer is 11:30 too.
      return anchor > after ? anchor : anchor + (Math.floor((after - anchor) / every) + 1) * every;
    }
    case 'cron': {
      const fields = parseCron(String(schedule.expression));
      // An invalid expression gives null, just like a schedule without a further time.
      return fields && nextFit(fields, String(schedule.timeZone ?? 'UTC'), after);
    }
    default:
      return null;
  }
}
