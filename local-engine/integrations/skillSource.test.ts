/*
 * Checks how a skill source becomes a URL and what an installation from it gives. The first test
 * calls the URL function directly. The second serves small pages from a local HTTP server and
 * posts their addresses to the engine, which downloads them. Failed installations are compared by
 * error code, and the two that succeed by the skill list read back.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, it } from 'vitest';
import { TestEngine } from '../testEngine';
import { skillUrlOf } from './skillSource';

const raw = 'https://raw.githubusercontent.com/ann/tools';

it.each([
  ['ann/tools', `${raw}/HEAD/SKILL.md`],
  ['ann/tools/skills/tea', `${raw}/HEAD/skills/tea/SKILL.md`],
  ['https://github.com/ann/tools/tree/main/tea', `${raw}/main/tea/SKILL.md`],
  ['https://github.com/ann/tools/blob/main/tea/Brew.md', `${raw}/main/tea/Brew.md`],
  ['https://skills.example/tea/', 'https://skills.example/tea/SKILL.md'],
  ['https://skills.example/tea.md', 'https://skills.example/tea.md'],
])('finds the URL of the skill file for "%s"', (source, address) => {
  expect(skillUrlOf(source).href).toBe(address);
});

it('installs a skill from a URL switched off, and reports why an installation fails', async () => {
  const skill = '---\nname: Tea\ndescription: Brews tea\n---\nBoil water.';
  // Each entry holds the status, the body and, for a redirect, the Location header. A path without
  // an entry gets a 404, which is how "/none" fails.
  const pages: Record<string, [number, string, string?]> = {
    '/tea/SKILL.md': [302, '', '/moved.md'],
    '/moved.md': [200, skill],
    '/100%/SKILL.md': [200, 'Give all you have.'],
    '/page.md': [200, '<!doctype html><p>Welcome'],
    '/large.md': [200, 'x'.repeat(300_000)],
  };
  const server = createServer((request, response) => {
    const [status, text, location] = pages[request.url ?? ''] ?? [404, ''];
    response.writeHead(status, location ? { location } : {}).end(text);
  });
  // Port 0 lets the system choose a free port, so the address is known only once the server
  // listens.
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  const home = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const engine = await TestEngine.start();
  try {
    const path = `/api/bots/${(await engine.mainBot()).id}/skills`;
    const codes = [];
    for (const source of [
      `${home}/page.md`,
      `${home}/large.md`,
      `${home}/none`,
      'tea',
      engine.url,
    ]) {
      codes.push((await engine.call('POST', path, { source })).body.code);
    }
    expect(codes).toEqual([
      'no_skill_there',
      'skill_too_large',
      'no_skill_there',
      'bad_source',
      'source_unreachable',
    ]);
    await engine.call('POST', path, { source: `${home}/tea` });
    // This text has no front matter, so the name comes from the folder. Its lone "%" is not valid
    // URL encoding and must survive decoding as "100%".
    await engine.call('POST', path, { source: `${home}/100%` });
    expect((await engine.call('GET', path)).body.skills).toMatchObject([
      { name: '100%', description: 'Give all you have.' },
      { name: 'Tea', description: 'Brews tea', enabled: false, source: `${home}/tea` },
    ]);
  } finally {
    server.close();
    await engine.remove();
  }
});
