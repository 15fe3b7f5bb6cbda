/**
 * Gives TypeScript the types of `findChromium.mjs`, which is plain JavaScript.
 */
export const headlessSwitches: string[];
export function findChromium(): string | null;
