const { TOLVA_TEST, TOLVA_PATIENCE } = process.env;
const times = TOLVA_TEST === '1' ? Number(TOLVA_PATIENCE || 1) : 1;

/** How long the world outside may take to answer, in milliseconds. Tests on busy machines wait
 * longer; what somebody was promised within a time keeps to it. */
export const patient = (ms: number): number => ms * times;
