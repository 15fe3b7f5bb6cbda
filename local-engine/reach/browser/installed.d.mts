/** Switches for a browser that nobody sees. */
export const quietBrowser: string[];
/** The path of an installed Chrome or Chromium, or null. */
export function findChromium(): string | null;
