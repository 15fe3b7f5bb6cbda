/*
 * Runs the setup import through the HTTP API of a test engine whose home folder is a temporary
 * directory. The single test is one story: each import builds on the files and entries left by the
 * steps before, so their order matters.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { TestEngine } from '../../testEngine';

const home = mkdtempSync(join(tmpdir(), 'tolva-home-'));
let engine: TestEngine;
beforeAll(async () => {
  engine = await TestEngine.start({ homeFolder: home });
});
afterAll(async () => {
  await engine.remove();
  rmSync(home, { recursive: true, force: true });
});

/**
 * Strings are written as they are, which allows damaged JSON; objects are serialized.
 */
function write(path: string, content: string | object): void {
  mkdirSync(dirname(join(home, path)), { recursive: true });
  writeFileSync(join(home, path), typeof content === 'string' ? content : JSON.stringify(content));
}

const findSetup = async () => (await engine.call('GET', '/api/setup-import')).body;
const importSetup = async (skills: boolean, tools: boolean) =>
  (await engine.call('POST', '/api/setup-import', { skills, tools })).body;

it('finds skills and MCP servers of other assistants, and imports chosen ones switched off', async () => {
  expect(await findSetup()).toEqual({ skills: [], tools: [] });
  write('.claude/skills/tea/SKILL.md', '---\nname: tea\ndescription: Makes tea\n---\nBoil water.');
  write('.claude/skills/tea/steps.sh', 'boil');
  // The password makes the redaction count a hit, so `mail` is found but later skipped.
  write('.claude/skills/mail/SKILL.md', 'Sign in with password: hunter2secret');
  write('.claude/skills/notes.txt', 'no skill');
  // Loses to the `tea` of Claude Code, which comes earlier in the list of assistants.
  write('.codex/skills/tea/SKILL.md', 'Another tea.');
  write('.gemini/settings.json', 'damaged {');
  write('.cursor/mcp.json', {
    mcpServers: {
      'My Files': { command: 'files', args: ['--root', '/tmp'], env: { KEY: 'k3y-of-the-files' } },
      plain: { url: 'http://files.example/mcp' },
    },
  });
  write('.config/Code/User/mcp.json', { servers: { docs: { url: 'https://docs.example/mcp' } } });
  // Skills are sorted by folder name within an assistant, and servers follow the order of the
  // assistants. `My Files` has become a slug.
  const found = {
    skills: [
      { name: 'mail', source: 'Claude Code' },
      { name: 'tea', source: 'Claude Code' },
    ],
    tools: [
      { name: 'my-files', source: 'Cursor' },
      { name: 'plain', source: 'Cursor' },
      { name: 'docs', source: 'VS Code' },
    ],
  };
  expect(await findSetup()).toEqual(found);

  // The 2 is the `SKILL.md` of `mail` plus the `steps.sh` of `tea`.
  expect(await importSetup(true, false)).toEqual({
    skills: { added: ['tea'], present: [], skipped: ['mail'], filesLeftOut: 2 },
  });
  expect((await findSetup()).tools).toEqual(found.tools);
  const { id } = await engine.mainBot();
  const { body: learned } = await engine.call('GET', `/api/bots/${id}/skills`);
  expect(learned.skills).toMatchObject([{ name: 'tea', enabled: false, source: 'Claude Code' }]);

  // `plain` has an unencrypted address and is refused, yet `docs` after it is still added.
  const tools = { added: ['my-files', 'docs'], present: [], skipped: ['plain'] };
  expect(await importSetup(false, true)).toEqual({ tools });
  const { body: known } = await engine.call('GET', '/api/mcp/servers');
  expect(known.servers).toMatchObject([
    { name: 'docs', enabled: false },
    { name: 'my-files', enabled: false },
  ]);
  // The value from `env` must not come back when servers are listed.
  expect(JSON.stringify(known)).not.toContain('k3y-of-the-files');
  // A second import adds nothing. `toMatchObject` ignores the fields not named here, such as
  // `skipped`.
  expect(await importSetup(true, true)).toMatchObject({
    skills: { added: [], present: ['tea'] },
    tools: { added: [], present: ['my-files', 'docs'] },
  });
});
