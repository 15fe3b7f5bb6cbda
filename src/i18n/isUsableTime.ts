/** The end of the year 9999, the last year that has four digits. */
export const MAX_TIME = 253_402_300_799_999;

/** Whether a value is a time in ms that can be stored and shown. 0 means that it is unknown. */
export const isUsableTime = (value: unknown): value is number =>
  typeof value === 'number' && value >= 0 && value <= MAX_TIME;
