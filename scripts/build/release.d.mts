/** Builds everything, unless nothing has changed since the last time. */
export function buildAll(): Promise<void>;
