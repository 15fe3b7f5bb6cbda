import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { findChromium } from '../local-engine/integrations/browser/findChromium.mjs';

export {
  findChromium,
  headlessSwitches,
} from '../local-engine/integrations/browser/findChromium.mjs';

/**
 * Returns the browser for most of the browser tests: the headless shell of Chromium, which opens
 * pages in three quarters of the time. If it is not installed, returns the complete browser.
 */
export function findTestBrowser() {
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean);
  const shells = folders.map((folder) => join(folder, 'chromium-headless-shell'));
  return shells.find((path) => existsSync(path)) ?? findChromium();
}

/**
 * Returns the path of a Chromium. Installs the system's package if none exists and the user may
 * do so.
 */
export function ensureChromium() {
  const found = findChromium();
  if (found) return found;
  if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    console.log('Installing Chromium from the system packages …');
    const quiet = { stdio: ['ignore', 'ignore', 'inherit'] };
    spawnSync('apt-get', ['update', '-qq'], quiet);
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
    // Installs the packages one by one, because some releases have no headless shell.
    for (const name of ['chromium', 'chromium-headless-shell']) {
      const options = ['install', '-y', '-qq', '--no-install-recommends', name];
      spawnSync('apt-get', options, { ...quiet, env });
    }
  }
  const installed = findChromium();
  if (installed) return installed;
  console.error(
    'Chromium or Chrome was not found. Install one, or set TOLVA_CHROMIUM to its path.',
  );
  process.exit(1);
}
