const { TOLVA_TEST, TOLVA_PATIENCE } = process.env;
const factor = TOLVA_TEST === '1' ? Number(TOLVA_PATIENCE || 1) : 1;

/**
 * Scales a timeout in milliseconds for responses of other servers: tests on busy machines wait
 * longer. Don't use it for times that the interface promises.
 */
export const scaleTimeout = (ms: number): number => ms * factor;
