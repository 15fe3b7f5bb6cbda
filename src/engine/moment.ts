/** The last millisecond of the year 9999. Later dates need a sign, which many programs refuse. */
export const MAX_TIME = Date.UTC(10_000, 0) - 1;

/** Whether a value is a point in time that can be shown as a date, in milliseconds since 1970. */
export const isUsableTime = (value: unknown): value is number =>
  typeof value === 'number' && value >= 0 && value <= MAX_TIME;
