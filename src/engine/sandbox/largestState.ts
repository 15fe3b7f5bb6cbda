/** In bytes, for one value and for everything that one app keeps. */
export const LARGEST_STATE = 262_144;
