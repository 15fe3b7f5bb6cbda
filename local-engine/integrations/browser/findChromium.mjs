import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';

/**
 * Install locations of browsers that are not in `PATH`. Edge is based on Chromium and comes with
 * Windows.
 */
const programs = {
  darwin: ['/Applications', join(homedir(), 'Applications')].flatMap((folder) =>
    ['Google Chrome', 'Chromium', 'Microsoft Edge'].map((name) =>
      join(folder, `${name}.app`, 'Contents', 'MacOS', name),
    ),
  ),
  win32: ['Google\\Chrome', 'Chromium', 'Microsoft\\Edge'].flatMap((name) =>
    [process.env.PROGRAMFILES, process.env['PROGRAMFILES(X86)'], process.env.LOCALAPPDATA]
      .filter(Boolean)
      .map((folder) =>
        join(folder, name, 'Application', name.endsWith('Edge') ? 'msedge.exe' : 'chrome.exe'),
      ),
  ),
};

const commands = ['google-chrome', 'google-chrome-stable', 'chromium', 'chromium-browser'];

/** The last result. Each turn of a bot asks many times, and a search tries dozens of paths. */
let found = { searchPath: '', program: '' };

/**
 * Returns the path of an installed Chrome or Chromium, or null. `TOLVA_CHROMIUM` overrides the
 * search.
 */
export function findChromium() {
  const named = process.env.TOLVA_CHROMIUM;
  if (named) return existsSync(named) ? named : null;
  const searchPath = process.env.PATH ?? '';
  if (found.searchPath === searchPath && existsSync(found.program)) return found.program;
  const folders = searchPath.split(delimiter).filter(Boolean);
  const paths =
    programs[process.platform] ??
    commands.flatMap((name) => folders.map((folder) => join(folder, name)));
  const program = paths.find((path) => existsSync(path)) ?? null;
  found = { searchPath, program: program ?? '' };
  return program;
}

/**
 * Command-line switches for a headless browser. They turn off the address bar's suggestions, for
 * which Chrome would render two pages in every new window, and signing in by the browser itself.
 * Chrome only uses the last `--disable-features`, so this list repeats most features that Playwright
 * turns off. Frames of other sites keep data of their own.
 */
export const headlessSwitches = [
  `--disable-features=${[
    'WebUIOmniboxPopup',
    'WebUIOmniboxAimPopup',
    'AiModeOmniboxEntryPoint',
    'AimEnabled',
    'AvoidCorsURLLoaderRestartOnRedirect',
    'AvoidUnnecessaryBeforeUnloadCheckSync',
    'DestroyProfileOnBrowserClose',
    'FedCm',
    'HttpsFirstBalancedModeAutoEnable',
    'HttpsUpgrades',
    'LensOverlay',
    'MediaRouter',
    'NetworkTimeServiceQuerying',
    'OptimizationHints',
    'PaintHolding',
    'PreconnectToSearch',
    'PreloadTopChromeWebUI',
    'SuppressFullscreenFromUnfocusedView',
    'TcpPortRandomizationWin',
  ].join()}`,
];
