// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { clearLaunch, readLaunch, stripTelegramHash } from './launch';

// Each launch that is found is written to the tab storage, and an address without one falls back
// to it, so a leftover entry would turn the null rows below into launches.
beforeEach(() => sessionStorage.clear());

const page = 'https://tolva.test/';
/**
 * Encodes twice: the inner `start_param=tasks` becomes `start_param%3Dtasks`, so its `=` survives
 * the parsing of the outer fragment.
 */
const data = (fields: Record<string, string>) =>
  encodeURIComponent(`${new URLSearchParams(fields)}`);

it.each([
  ['', undefined, null],
  ['?tma=10', undefined, null],
  ['#tgWebAppData=', undefined, null],
  ['?tma=1', undefined, { initData: '', version: '8.0', platform: 'test', forced: true }],
  ['#tgWebAppData=a%3D1', undefined, { initData: 'a=1', version: '6.0', platform: 'unknown' }],
  [
    '#tgWebAppData=a%3D1&tgWebAppVersion=7.10&tgWebAppPlatform=ios',
    undefined,
    { version: '7.10', platform: 'ios', forced: false },
  ],
  [
    '#tgWebAppData=a',
    { WebApp: { initData: 'b', version: '9.1' } },
    { initData: 'b', version: '9.1' },
  ],
  [
    `?startapp=x#tgWebAppData=${data({ start_param: 'tasks' })}`,
    undefined,
    { startParam: 'tasks' },
  ],
  // The first parameter that is present counts, even if its value is invalid.
  [`?startapp=x#tgWebAppData=${data({ start_param: 'a b' })}`, undefined, { startParam: '' }],
  ['?startapp=x#tgWebAppData=a%3D1', undefined, { startParam: 'x' }],
])('reads the launch data from the address "%s"', (address, telegram, expected) => {
  const launch = readLaunch(page + address, telegram);
  if (expected) expect(launch).toMatchObject(expected);
  else expect(launch).toBeNull();
});

it('remembers the launch when the tab reloads, until it is cleared', () => {
  const launch = readLaunch(`${page}#tgWebAppData=a%3D1`);
  // This address holds no launch data, so the result can only come from the storage.
  expect(readLaunch(page)).toEqual(launch);
  clearLaunch();
  expect(readLaunch(page)).toBeNull();
  // `forced` must be a boolean. The text "no" makes the whole entry invalid, even though
  // `initData` is fine.
  sessionStorage.setItem('tolva.tma73.launch.v1', '{"initData":"a","forced":"no"}');
  expect(readLaunch(page)).toBeNull();
});

it('keeps the launch data in the address when storage is blocked', () => {
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('refused');
  });
  const href = `${window.location.origin}/#tgWebAppData=a%3D1`;
  expect(readLaunch(href)).toMatchObject({ initData: 'a=1' });
  // jsdom does not start at this address; the failed write has put the launch data there.
  expect(window.location.href).toBe(href);
  vi.restoreAllMocks();
});

// One parameter with the prefix `tgWebApp` drops the whole fragment, including an unrelated `x`. A
// text that is not a URL comes back unchanged.
it.each([
  [`${page}?a=1#tgWebAppData=1`, `${page}?a=1`],
  [`${page}#x&tgWebAppVersion=1`, page],
  [`${page}#x`, `${page}#x`],
  ['no address', 'no address'],
])('removes the Telegram fragment from %s', (href, cleaned) => {
  expect(stripTelegramHash(href)).toBe(cleaned);
});
