/** What the clocks on the wall show, in milliseconds as if they stood at universal time: so days and
 * hours can be counted without thinking of zones. */

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;

const formats = new Map<string, Intl.DateTimeFormat>();

function formatOf(timeZone: string): Intl.DateTimeFormat {
  let format = formats.get(timeZone);
  if (!format) {
    const part = 'numeric';
    const parts = { year: part, month: part, day: part, hour: part, minute: part } as const;
    format = new Intl.DateTimeFormat('en-US', { timeZone, hourCycle: 'h23', ...parts });
    formats.set(timeZone, format);
  }
  return format;
}

/** To the minute. */
export function wallTime(at: number, timeZone: string): number {
  const parts = formatOf(timeZone).formatToParts(at);
  const read = (type: string) => Number(parts.find((part) => part.type === type)?.value);
  return Date.UTC(read('year'), read('month') - 1, read('day'), read('hour'), read('minute'));
}

/** When the clocks first show a time. One that they leave out counts as the moment at which they
 * jump over it. */
export function firstMomentOf(wall: number, timeZone: string): number {
  const [before = 0, after = 0] = [wall - DAY, wall + DAY].map(
    (near) => wall - (wallTime(near, timeZone) - near),
  );
  const shows = (at: number) => wallTime(at, timeZone) === wall;
  if (shows(before)) return before;
  if (shows(after)) return after;
  let at = after;
  while (wallTime(at, timeZone) < wall) at += MINUTE;
  return at;
}
