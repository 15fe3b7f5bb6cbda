/** The longest delay that a timer accepts, in ms (24 days). For requests that may take any time. */
export const NO_TIMEOUT = 2 ** 31 - 1;
