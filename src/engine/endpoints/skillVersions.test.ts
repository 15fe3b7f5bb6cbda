import { describe, expect, it } from 'vitest';
import { EngineClient } from '../client/EngineClient';
import { stubFetch } from '../client/testing/stubFetch';
import {
  copySkillAsNewVersion,
  nextSkillVersionName,
  renameSkillFrontMatter,
  skillDescription,
} from './skillVersions';

const long = 'a'.repeat(63);

it.each([
  ['plan', ['plan', 'plan-v2'], 'plan-v3'],
  ['plan-v3', ['plan-v3'], 'plan-v2'],
  [long, [long], `${long}-`],
  [`${long}a`, [`${long}a`], `${long.slice(0, 50)}-v1000`],
])('the version after %s, with %j taken, is %s', (name, taken, next) => {
  expect(nextSkillVersionName(name, taken)).toBe(next);
});

it('finds a free name when 999 versions are taken', () => {
  const taken = Array.from({ length: 999 }, (_, version) => `plan-v${version + 1}`);
  expect(nextSkillVersionName('plan', taken)).toBe('plan-v1000');
});

it.each([
  ['Ask first.', '---\nname: b\ndescription: b\n---\n\nAsk first.'],
  ['---\nname: a\nname: c\n---\nname: d', '---\nname: b\nname: c\n---\nname: d'],
  ['---\r\ntitle: $&\r\n---\r\n$1', '---\r\nname: b\r\ntitle: $&\r\n---\r\n$1'],
  ['---\n---\n', '---\nname: b\n---\n'],
  ['---\nname: a\nno end', '---\nname: b\ndescription: b\n---\n\n---\nname: a\nno end'],
])('sets the new name in the front matter of %j', (text, renamed) => {
  expect(renameSkillFrontMatter(text, 'b')).toBe(renamed);
});

it.each([
  ['---\nname: a\ndescription: "Plans the week\n---', 'Plans the week'],
  ['---\ndescription: >\n  Plans the week\n---', ''],
  ['description: Not in the head', ''],
])('reads the description of %j as %j', (text, description) => {
  expect(skillDescription(text)).toBe(description);
});

describe('saving an edited skill', () => {
  const skill = { name: 'plan', description: 'Plans', enabled: true, source: 'bot', shared: false };
  const copy = (text: string, name = skill.name) =>
    copySkillAsNewVersion(new EngineClient(), 'b', { ...skill, name }, text, [name]);

  it('saves a new version, then switches the old one off', async () => {
    const sent = stubFetch({ body: { installed: true } });
    expect(await copy('---\nname: plan\n---\nAsk.')).toEqual({
      ok: true,
      value: { name: 'plan-v2' },
    });
    expect(sent.map(({ path, body }) => [path, body])).toEqual([
      [
        '/api/bots/b/skill-template',
        {
          name: 'plan-v2',
          description: 'Plans',
          source: 'edited from plan',
          text: '---\nname: plan-v2\n---\nAsk.',
          enabled: true,
        },
      ],
      ['/api/bots/b/skills/plan', { enabled: false }],
    ]);
  });

  it('leaves the old version on when the engine does not save the new one', async () => {
    const sent = stubFetch({ body: { installed: false } });
    expect(await copy('Ask.')).toMatchObject({
      ok: false,
      error: 'The new version was not saved; the old one still works.',
    });
    expect(sent).toHaveLength(1);
  });

  it('reports when the old version could not be switched off', async () => {
    stubFetch({ body: {} }, { status: 500 });
    expect(await copy('Ask.')).toMatchObject({ ok: true, value: { oldStillOn: true } });
  });

  it('rejects an invalid name or a text above 256 KiB before sending anything', async () => {
    const sent = stubFetch({});
    expect(await copy('Ask.', long)).toMatchObject({ status: 400, error: 'bad name' });
    const head = '---\nname: plan-v2\n---\n';
    const room = 256 * 1024 - head.length;
    expect(await copy(`${head}é${'x'.repeat(room - 1)}`)).toMatchObject({
      status: 413,
      error: 'SKILL.md > 256 KiB',
    });
    expect(sent).toEqual([]);
    expect((await copy(`${head}é${'x'.repeat(room - 2)}`)).ok).toBe(true);
  });

  it('appends the version number to a name in Cyrillic letters', async () => {
    stubFetch({});
    expect(await copy('Ask.', 'Недельный отчёт')).toMatchObject({
      value: { name: 'Недельный отчёт-v2' },
    });
  });
});
