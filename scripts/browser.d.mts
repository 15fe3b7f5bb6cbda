export { findChromium, quietBrowser } from '../local-engine/reach/browser/installed.mjs';
/** Finds a Chromium, or installs the system's own where this user may. */
export function ensureChromium(): string;
/** The browser of most journeys. */
export function findJourneyBrowser(): string | null;
