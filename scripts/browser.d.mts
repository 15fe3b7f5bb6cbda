/** Switches for a browser that nobody sees. */
export const quietBrowser: string[];
/** The path of an installed Chromium, or null. */
export function findChromium(): string | null;
/** Finds a Chromium, or installs the system's own where this user may. */
export function ensureChromium(): string;
