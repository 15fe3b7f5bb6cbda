/*
 * Checks how typed lists become names. Apps are split at each separator, but folders in two ways:
 * text that starts like a path is split only where another path begins, so commas inside names
 * survive, and other text at commas and semicolons.
 */
import { expect, it } from 'vitest';
import { parseApps, parseFolders } from './lentNames';

it('splits apps at commas, semicolons and line breaks, without duplicates', () => {
  expect(parseApps('files; GitHub, files\nNotes')).toEqual(['files', 'GitHub', 'Notes']);
});

it.each([
  ['~/Documents/Müller, Söhne & Co', ['~/Documents/Müller, Söhne & Co']],
  ['Documents, My Letters', ['Documents', 'My Letters']],
  ['~/A; ~/B, ~/A\n', ['~/A', '~/B']],
  ['~/Invoices; open, /srv/My Shop,/opt/shop, ', ['~/Invoices; open', '/srv/My Shop', '/opt/shop']],
  // A pasted list: the text field makes one line of it.
  ['/Users/ann/My Letters /Users/ann/Taxes', ['/Users/ann/My Letters', '/Users/ann/Taxes']],
  [
    '"C:\\Users\\Ann\\My Letters" "D:\\Taxes, 2026"',
    ['C:\\Users\\Ann\\My Letters', 'D:\\Taxes, 2026'],
  ],
  ['C:\\A;d:/B, \\\\nas\\share, ~', ['C:\\A', 'd:/B', '\\\\nas\\share', '~']],
])('finds the folders in %j', (text, folders) => {
  expect(parseFolders(text)).toEqual(folders);
});

// The names all differ, so only the maximum can remove the last one.
it('ignores the eleventh folder', () => {
  const folders = Array.from({ length: 11 }, (_, index) => `~/${index}`);
  expect(parseFolders(folders.join(', '))).toEqual(folders.slice(0, 10));
});
