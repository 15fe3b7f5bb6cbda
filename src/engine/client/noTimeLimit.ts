/** The longest time that a timer can wait, in ms: 24 days. For calls that take as long as they take. */
export const NO_TIME_LIMIT = 2 ** 31 - 1;
