// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen, within } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import { DownloadBlock } from './DownloadBlock';
import { IosInstallHint } from './IosInstallCard';

/**
 * The iPad entry has the user agent of a Mac, so only its 5 touch points give it away. The other
 * entries have no `fingers` and fall back to 0.
 */
const agents = {
  windows: { userAgent: 'Mozilla/5.0 (Windows NT 10.0; Win64; x64)', platform: 'Win32' },
  linux: { userAgent: 'Mozilla/5.0 (X11; Linux x86_64)', platform: 'Linux x86_64' },
  iphone: { userAgent: 'Mozilla/5.0 (iPhone; CPU iPhone OS 18_0)', platform: 'iPhone' },
  ipad: { userAgent: 'Mozilla/5.0 (Macintosh; Intel Mac OS X)', platform: 'MacIntel', fingers: 5 },
};
/**
 * Has to run before rendering, because the components detect the device in their first render.
 * `values` is spread last and can add or replace properties such as `standalone`. The language is
 * English to match the texts that the tests look for.
 */
function visitWith(name: keyof typeof agents, values = {}) {
  const { fingers = 0, ...agent } = { fingers: 0, ...agents[name] };
  vi.stubGlobal('navigator', { ...agent, maxTouchPoints: fingers, language: 'en', ...values });
}
const show = (node: React.ReactNode) => render(<I18nProvider>{node}</I18nProvider>);
/**
 * Throws if the list is closed. The iPhone / iPad entry is a button and not a link, hence 4 links
 * in 5 entries.
 */
const links = () => within(screen.getByRole('list')).getAllByRole<HTMLAnchorElement>('link');

beforeEach(() => vi.stubEnv('VITE_TOLVA_CLOUD_HOST', 'cloud.example'));
afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
});

it('offers the app for this computer first, and all others in a list', () => {
  visitWith('windows');
  show(<DownloadBlock openSignal={1} />);
  const primary = screen.getByRole<HTMLAnchorElement>('link', { name: /Windows — free/ });
  expect(primary.href).toBe(
    'https://cloud.example/api/desktop/download?platform=win&arch=x64&format=exe',
  );
  // The signal is already 1, but it leaves the list closed where a download fits.
  expect(screen.queryByRole('list')).toBeNull();
  fireEvent.click(screen.getByRole('button', { name: 'Other platforms' }));
  expect(links()).toHaveLength(4);
  expect(links().filter((link) => link.textContent?.includes('Recommended'))).toHaveLength(1);
});

// Linux has no entry among the installer kinds and becomes `other`, so signal 1 opens the list
// without a click.
it('opens the list if there is no app for this computer', () => {
  visitWith('linux');
  show(<DownloadBlock openSignal={1} />);
  expect(links()).toHaveLength(4);
});

it.each([
  ['iphone', {}, true],
  ['ipad', {}, true],
  ['iphone', { standalone: true }, false],
  ['windows', {}, false],
] as const)('shows the home screen hint on %s with %j: %s', (name, values, isShown) => {
  visitWith(name, values);
  show(<IosInstallHint />);
  expect(screen.queryByRole('region') !== null).toBe(isShown);
});
