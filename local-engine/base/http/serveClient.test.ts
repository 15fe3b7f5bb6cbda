/*
 * Checks over HTTP which addresses get a file, the page or a 404, from one engine that `beforeAll`
 * starts and fills with four small files. The cases only read from it, so their order does not
 * matter. The Windows cases call `findFile` directly with `win32`, so they run on other systems
 * too.
 */
import { writeFileSync } from 'node:fs';
import { join, win32 } from 'node:path';
import { brotliCompressSync } from 'node:zlib';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { TestEngine } from '../../testEngine';
import { findFile } from './serveClient';

let engine: TestEngine;
beforeAll(async () => {
  engine = await TestEngine.start();
  writeFileSync(join(engine.folder, 'index.html'), 'the page');
  writeFileSync(join(engine.folder, 'LICENSE'), 'free');
  writeFileSync(join(engine.folder, 'app.js'), 'plain');
  // Holds other text than `app.js`, so the body alone shows which of the two was sent.
  writeFileSync(join(engine.folder, 'app.js.br'), brotliCompressSync('small'));
});
afterAll(() => engine.remove());

// `/g/room.code` gets the page because routes are matched before extensions. `/license` fails
// because names without an extension are compared with case, and `/%zz` because it cannot be
// decoded.
it.each([
  ['/', 200],
  ['/bots/any', 200],
  ['/BOTS/Any', 200],
  ['/g/room.code', 200],
  ['/app.js', 200],
  ['/LICENSE', 200],
  ['/license', 404],
  ['/missing.js', 404],
  ['/%zz', 404],
  ['/%2e%2e/%2e%2e/package.json', 404],
  ['/.hidden.js', 404],
])('answers %s with %i', async (path, status) => {
  expect((await engine.call('GET', path)).status).toBe(status);
});

it.each([
  ['/nothing', 'text/html,*/*;q=0.8', 'ru-RU,ru;q=0.9', '<html lang="ru">'],
  ['/missing.js', 'text/html,*/*;q=0.8', 'en-GB', '<html lang="en">'],
  ['/missing.js', '*/*', 'ru-RU', 'There is nothing at this address.'],
  ['/v1/missing.js', 'text/html', 'ru-RU', 'There is nothing at this address.'],
  ['/api/nothing', 'text/html', 'ru-RU', 'no_such_call'],
])('answers the wrong address %s for %s in %s with %s', async (path, accept, language, text) => {
  const headers = { accept, 'accept-language': language };
  const { status, body } = await engine.call('GET', path, undefined, headers);
  expect([status, typeof body === 'string' ? body : JSON.stringify(body)]).toEqual([
    404,
    expect.stringContaining(text),
  ]);
});

// `%5c` decodes to a backslash. The third address becomes `/assets\..\..\..\data\tolva.db`, and
// `normalize` drops every `..` above the root, which leaves `/data/tolva.db` below the client. In
// the last one the `..` parts survive and count as hidden names, hence null.
it.each([
  ['/assets/app.js', 'C:\\dist\\client\\assets\\app.js'],
  ['/bots/any', 'C:\\dist\\client\\index.html'],
  ['/assets%5c..%5c..%5c..%5cdata%5ctolva.db', 'C:\\dist\\client\\data\\tolva.db'],
  // Two separators at the start name a server, whose `..` the system keeps.
  ['/%5c..%5c..%5c..%5cdata%5ctolva.db', null],
])('on Windows, %s never leaves the folder of the client', (address, expected) => {
  const file = findFile(address, win32);
  expect(file && win32.join('C:\\dist\\client', file)).toBe(expected);
});

it('sends the compressed copy only to browsers that accept its encoding', async () => {
  const read = async (encoding: string) =>
    (await engine.call('GET', '/app.js', undefined, { 'accept-encoding': encoding })).body;
  expect(await read('gzip, br')).toBe('small');
  expect(await read('gzip')).toBe('plain');
});
