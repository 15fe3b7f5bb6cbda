/**
 * Wall time is local time in milliseconds, as if the local clocks showed UTC. Days and hours can
 * be counted in it without regard to time zones.
 */

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;

const formats = new Map<string, Intl.DateTimeFormat>();

/** Throws if the time zone does not exist. */
export function getFormat(timeZone: string): Intl.DateTimeFormat {
  let format = formats.get(timeZone);
  if (!format) {
    const part = 'numeric';
    const parts = { year: part, month: part, day: part, hour: part, minute: part } as const;
    format = new Intl.DateTimeFormat('en-US', { timeZone, hourCycle: 'h23', ...parts });
    formats.set(timeZone, format);
  }
  return format;
}

/** Converts a time to wall time, accurate to the minute. */
export function wallTime(at: number, timeZone: string): number {
  const parts = getFormat(timeZone).formatToParts(at);
  const read = (type: string) => Number(parts.find((part) => part.type === type)?.value);
  return Date.UTC(read('year'), read('month') - 1, read('day'), read('hour'), read('minute'));
}

/**
 * Returns the first moment at which local clocks show a wall time. If daylight saving skips that
 * time, returns the moment of the change.
 */
export function fromWallTime(wall: number, timeZone: string): number {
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
