/*
 * Runs `KnownSites` against a real folder in the system's temporary directory, a new one for each
 * test. Whether the profile folder exists decides what a missing list means, so it is not created
 * up front. The helper `has` builds a new instance per address and thus sees only what the file
 * and the folder tell, as after a restart. Tests about what is kept in memory hold on to one
 * instance instead.
 */
import dns from 'node:dns/promises';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { KnownSites } from './knownSites';

let folder: string;
beforeEach(() => {
  folder = join(mkdtempSync(join(tmpdir(), 'tolva-')), 'profile');
});
// Removes the parent, which exists even if a test never created the profile inside it.
afterEach(() => rmSync(join(folder, '..'), { recursive: true }));

const has = (...addresses: string[]) =>
  Promise.all(addresses.map((address) => new KnownSites(folder).has(address)));

test('a profile remembers the sites of an owner, and no others', async () => {
  new KnownSites(folder).add(
    'https://www.shop.co.uk/till',
    'http://anna.github.io/',
    'about:blank',
  );
  expect(await has('https://shop.co.uk/', 'https://other.co.uk/', 'http://ben.github.io/')).toEqual(
    [true, false, false],
  );
});

test('in a profile without a list, people may have signed in anywhere, also after a restart', async () => {
  mkdirSync(folder);
  // Writes the `*` that stands for all sites, so the next instance reads it from the list.
  new KnownSites(folder).save();
  expect(await has('https://shop.co.uk/')).toEqual([true]);
});

// An empty list is saved as a single line break, which differs from the empty text of a file that
// was cut off.
test('a new profile has an empty list, but a list that was cut off says nothing', async () => {
  new KnownSites(folder).save();
  expect(await has('https://shop.co.uk/')).toEqual([false]);
  writeFileSync(join(folder, 'known-sites'), '');
  expect(await has('https://shop.co.uk/')).toEqual([true]);
});

test('this computer and its network always know the user', async () => {
  expect(await has('http://localhost:3000/', 'http://192.168.1.1/', 'http://[::1]/')).toEqual([
    true,
    true,
    true,
  ]);
});

test('a device of the local network stays known while its name is not found', async () => {
  const sites = new KnownSites(folder);
  expect(await sites.has('http://nas.localhost/')).toBe(true);
  const lookup = vi.spyOn(dns, 'lookup').mockRejectedValue(new Error('EAI_AGAIN'));
  // Carries the replaced `lookup` over to named imports of the module, which would otherwise keep
  // the real function. Restoring it needs the same step.
  syncBuiltinESMExports();
  try {
    expect(await sites.has('http://nas.localhost/')).toBe(true);
    // This name was not looked up before the failure, so nothing is remembered for it.
    expect(await sites.has('http://tv.localhost/')).toBe(false);
  } finally {
    lookup.mockRestore();
    syncBuiltinESMExports();
  }
});

test.each([
  ['Scan this with your phone', true],
  ['QR-Code', true],
  ['Scannez ce code', true],
  ['Escanea este código', true],
  ['Отсканируйте код', true],
  ['Наведите камеру', true],
  ['Point your phone’s camera here', true],
  ['Richten Sie Ihre Kamera auf den Code', true],
  ['Lamps from Scandinavia', false],
  ['Скандинавские лампы', false],
  ['Point and shoot cameras', false],
  ['Наведите курсор на фото', false],
])('a person who sees “%s” can sign in by phone: %s', async (text, expected) => {
  const sites = new KnownSites(folder);
  // The code alone adds nothing yet. Only together with `noteSeen` does the site enter the list.
  sites.noteText('https://shop.co.uk/', text);
  sites.noteSeen('https://shop.co.uk/');
  expect(await sites.has('https://shop.co.uk/')).toBe(expected);
});
