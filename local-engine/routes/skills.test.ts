/*
 * Tests the skill routes by calling a running engine over HTTP. Every test starts its own engine
 * and works on the main bot, whose path is kept in `skills` and reshaped for related routes. The
 * cases cover assignments across a restart, translations, a disabled library and name conflicts.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestEngine } from '../testEngine';

let tolva: TestEngine;
let skills: string;
beforeEach(async () => {
  tolva = await TestEngine.start();
  // The bot's id is known only once the engine runs. Appending "-library" to this path gives the
  // route that assigns shared skills.
  skills = `/api/bots/${(await tolva.mainBot()).id}/skills`;
});
// Reads the variable at the end of the test, so after a restart it is the new engine that gets
// removed.
afterEach(() => tolva.remove());

interface Entry {
  name: string;
  description: string;
  enabled: boolean;
  everyBot: boolean;
}
const library = '/api/skills-library';
const readLibrary = async () => (await tolva.call<{ skills: Entry[] }>('GET', library)).body.skills;

test('a shared skill stays switched off and assigned to one bot after a restart', async () => {
  // Uses whichever skill comes first, so the test does not depend on a particular name in the
  // library.
  const [first] = await readLibrary();
  expect(first).toMatchObject({ enabled: true, everyBot: false, description: expect.any(String) });
  const path = `${library}/${first?.name}`;
  expect((await tolva.call('GET', path)).body.text).toContain(`name: ${first?.name}`);
  await tolva.call('PATCH', path, { enabled: false });
  // The duplicate and the unknown name are deliberate: of these three entries, exactly one
  // assignment must remain after the restart.
  await tolva.call('PUT', `${skills}-library`, { skills: [first?.name, first?.name, 'unknown'] });

  // The returned engine has to replace the old one, or the calls below and the clean-up would use
  // the one that was stopped.
  tolva = await tolva.restart();
  expect((await readLibrary())[0]?.enabled).toBe(false);
  expect((await tolva.call('GET', skills)).body.assignedSkills).toEqual([first?.name]);
  const { bots } = (await tolva.call<{ bots: { id: string }[] }>('GET', '/api/bots')).body;
  // Needs a second bot in a new workspace. Its empty list shows that the assignment belongs to one
  // bot and not to all.
  const other = await tolva.call('GET', `/api/bots/${bots[1]?.id}/skills`);
  expect(other.body.assignedSkills).toEqual([]);

  await tolva.call('PUT', `${skills}-library`, { skills: [] });
  expect((await tolva.call('GET', skills)).body.assignedSkills).toEqual([]);
});

test('the shared skills are the same in both languages, with translated descriptions', async () => {
  const inLanguage = async (language: string) => {
    const headers = { 'accept-language': language };
    const { body } = await tolva.call<{ skills: Entry[] }>('GET', library, undefined, headers);
    return body.skills;
  };
  const [english, russian] = [await inLanguage('en'), await inLanguage('ru')];
  // Compares the order too, which the loop below relies on when it pairs descriptions by index.
  expect(russian.map(({ name }) => name)).toEqual(english.map(({ name }) => name));
  for (const [at, { name, description }] of english.entries()) {
    // The second argument of expect adds the skill's name to a failure message, since the loop
    // checks many skills.
    expect(description, name).toMatch(/^[A-Z][a-z]/);
    expect(russian[at]?.description, name).toMatch(/^[А-Я][а-я]/);
  }
});

test('with the skills library switched off, a bot still has its own skills', async () => {
  // The bot's own skill is saved while the library is still on, so the test shows that it outlasts
  // the switch.
  await tolva.call('POST', skills, { name: 'plan', text: 'Ask first.' });
  await tolva.call('PATCH', '/api/config', { features: { skillsLibrary: false } });
  expect(await tolva.call('GET', library)).toMatchObject({
    status: 404,
    body: { code: 'skills_library_off' },
  });
  expect((await tolva.call('GET', skills)).body).toMatchObject({
    skills: [{ name: 'plan' }],
    library: [],
    assignedSkills: [],
  });
});

test('saves an edited skill under a new name, and never overwrites another skill', async () => {
  const template = skills.replace(/skills$/, 'skill-template');
  // The YAML marker `>-` folds the two lines into "Plans the week" without a final line break. The
  // separate description is empty, so the expected value can only come from this text.
  const text = '---\nname: plan-v2\ndescription: >-\n  Plans\n  the week\n---\nAsk.';
  const edited = { name: 'plan-v2', description: '', source: 'edited from plan', text };
  const saved = await tolva.call('POST', template, { ...edited, enabled: true });
  expect(saved.body).toMatchObject({ installed: true });
  // Reuses the name with other text. The checks below confirm that the refusal left the first text
  // unchanged.
  const again = await tolva.call('POST', template, { ...edited, text: 'Lost' });
  expect(again).toMatchObject({ status: 400, body: { code: 'skill_exists' } });
  expect((await tolva.call('GET', `${skills}/plan-v2`)).body.text).toBe(text);
  expect((await tolva.call('GET', skills)).body.skills).toEqual([
    {
      name: 'plan-v2',
      description: 'Plans the week',
      enabled: true,
      source: 'edited from plan',
    },
  ]);
});
