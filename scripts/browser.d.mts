export {
  findChromium,
  headlessSwitches as quietBrowser,
} from '../local-engine/integrations/browser/findChromium.mjs';
/** Finds a Chromium, or installs the system's own where this user may. */
export function ensureChromium(): string;
/** The browser of most journeys. */
export function findJourneyBrowser(): string | null;
