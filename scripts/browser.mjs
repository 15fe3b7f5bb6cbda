import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { findChromium } from '../local-engine/reach/browser/installed.mjs';

export { findChromium, quietBrowser } from '../local-engine/reach/browser/installed.mjs';

/** Finds a Chromium, or installs the system's own where this user may. */
export function ensureChromium() {
  const found = findChromium();
  if (found) return found;
  if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    console.log('Installing Chromium from the system packages …');
    const quiet = { stdio: ['ignore', 'ignore', 'inherit'] };
    spawnSync('apt-get', ['update', '-qq'], quiet);
    spawnSync('apt-get', ['install', '-y', '-qq', '--no-install-recommends', 'chromium'], {
      ...quiet,
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    });
  }
  const installed = findChromium();
  if (installed) return installed;
  console.error(
    'The browser journeys need Chromium or Chrome: install one, or name it in TOLVA_CHROMIUM.',
  );
  process.exit(1);
}
