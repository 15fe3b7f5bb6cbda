/** Builds the whole product, unless nothing has changed since the last build. */
export function buildAll(): Promise<void>;
