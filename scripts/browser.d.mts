export {
  findChromium,
  headlessSwitches,
} from '../local-engine/integrations/browser/findChromium.mjs';
/**
 * Returns the path of a Chromium. Installs the system's package if none exists and the user may
 * do so.
 */
export function ensureChromium(): string;
/** Returns the browser for most of the browser tests. */
export function findTestBrowser(): string | null;
