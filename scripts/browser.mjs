import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { findChromium } from '../local-engine/integrations/browser/findChromium.mjs';

export {
  findChromium,
  headlessSwitches as quietBrowser,
} from '../local-engine/integrations/browser/findChromium.mjs';

/** The browser of most journeys: Chromium's program without windows opens pages in three quarters of
 * the time. Where it is not installed, the whole browser does the same. */
export function findJourneyBrowser() {
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean);
  const shells = folders.map((folder) => join(folder, 'chromium-headless-shell'));
  return shells.find((path) => existsSync(path)) ?? findChromium();
}

/** Finds a Chromium, or installs the system's own where this user may. */
export function ensureChromium() {
  const found = findChromium();
  if (found) return found;
  if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    console.log('Installing Chromium from the system packages …');
    const quiet = { stdio: ['ignore', 'ignore', 'inherit'] };
    spawnSync('apt-get', ['update', '-qq'], quiet);
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
    // One by one: some releases have no such shell.
    for (const name of ['chromium', 'chromium-headless-shell']) {
      const options = ['install', '-y', '-qq', '--no-install-recommends', name];
      spawnSync('apt-get', options, { ...quiet, env });
    }
  }
  const installed = findChromium();
  if (installed) return installed;
  console.error(
    'The browser journeys need Chromium or Chrome: install one, or name it in TOLVA_CHROMIUM.',
  );
  process.exit(1);
}
