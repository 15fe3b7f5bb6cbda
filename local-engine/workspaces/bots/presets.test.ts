/*
 * Tests over HTTP which presets the engine offers and what a new bot takes from its preset, its
 * own title and the main bot. Each test starts its own engine in `tolva` and removes it
 * afterwards, so bots and settings do not carry over. `presets` and `make` wrap the calls that the
 * tests share.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestModel } from '../../integrations/models/testModel';
import { TestEngine } from '../../testEngine';
import type { Preset } from './presets';

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(() => tolva.remove());

const presets = async (language = 'en') => {
  const headers = { 'accept-language': language };
  const path = '/api/bot-presets';
  return (await tolva.call<{ presets: Preset[] }>('GET', path, undefined, headers)).body.presets;
};
interface Made {
  id: string;
  threadId: string;
  title?: string;
  description?: string;
  modelSelection: object;
}
/**
 * Takes the id from the creating call and looks the bot up in the list, so that the tests compare
 * what a client gets there.
 */
async function make(fields: object): Promise<Made> {
  const { body } = await tolva.call('POST', '/api/bots', { useDefaults: true, ...fields });
  const { bots } = (await tolva.call<{ bots: Made[] }>('GET', '/api/bots')).body;
  return bots.find(({ id }) => id === body.id) as Made;
}

test('offers the same complete presets in both languages', async () => {
  const [english, russian] = [await presets(), await presets('ru')];
  expect(english.length).toBeGreaterThanOrEqual(6);
  expect(russian.map(({ id }) => id)).toEqual(english.map(({ id }) => id));
  // All five texts must begin with the expected letters, so an empty one fails too. A `---` would
  // mean that front matter has leaked into a text.
  const isComplete = (letters: RegExp) => (preset: Preset) =>
    [preset.name, preset.title, preset.description, preset.greeting, preset.instructions].every(
      (text) => letters.test(text) && !text.includes('---'),
    );
  // Comparing the filtered list with the whole one makes a failure show which presets are
  // incomplete.
  expect(english.filter(isComplete(/^[A-Z][a-z]/))).toEqual(english);
  expect(russian.filter(isComplete(/^[А-Я]/))).toEqual(russian);
});

test('a preset sets the role, skills and greeting of a bot, and the user’s own texts replace it', async () => {
  // The planner comes first because presets keep the order of `skillsByPreset`.
  const [planner] = await presets();
  // The title only repeats the name and the description is empty, so neither counts as the user's
  // own text and both give way to the preset.
  const plain = await make({ name: 'Nora', title: 'Nora', description: '', presetId: 'planner' });
  expect(plain).toMatchObject({ title: planner?.title, description: planner?.description });
  const [greeting] = await tolva.messages(plain.threadId);
  expect(greeting).toMatchObject({ role: 'bot', text: expect.stringContaining('I am Nora.') });
  const { body } = await tolva.call('GET', `/api/bots/${plain.id}/skills`);
  expect(body.assignedSkills).toContain('weekly-plan');

  // With the library off, `createBotFromPreset` skips the skills, and creating the bot must still
  // work.
  await tolva.call('PATCH', '/api/config', { features: { skillsLibrary: false } });
  const own = { title: 'My trips', description: 'Finds quiet places.' };
  expect(await make({ name: 'Otto', ...own, presetId: 'planner' })).toMatchObject(own);

  // An unknown preset is an error and does not fall back to a plain bot.
  const lost = { name: 'Lost', presetId: 'nobody' };
  expect((await tolva.call('POST', '/api/bots', lost)).status).toBe(404);
});

test('without a preset, the title of a bot becomes its description unless it is only the name', async () => {
  expect(await make({ name: 'Ida', title: 'Plans my trips', description: '' })).toMatchObject({
    description: 'Plans my trips',
  });
  expect((await make({ name: 'Ida', title: 'Ida', description: '' })).description).toBeUndefined();
});

test('a new bot uses the model of the main bot and the instructions of its preset', async () => {
  const model = await TestModel.start();
  // The model is connected before the bot is made, because a new bot takes over the model that the
  // main bot has by then.
  await tolva.connectModel(model);

  const [planner] = await presets();
  const { id, threadId } = await make({ name: 'Nora', title: 'Nora', presetId: 'planner' });
  // The reply has to be in place before the message is sent, since the bot's turn uses it.
  model.replies = [{ text: 'Let us begin with Monday.' }];
  await tolva.call('POST', `/api/bots/${id}/messages`, { text: 'Hi', threadId, sendId: 'one' });
  expect((await tolva.waitUntilIdle(threadId)).at(-1)?.text).toBe('Let us begin with Monday.');
  // The last request is the one for this message; it holds the system text first and then the
  // conversation.
  const [system, first] = model.requests.at(-1)?.messages ?? [];
  // The conversation begins with the bot's greeting, but many model servers require the first
  // message to be from the user.
  expect(first?.role).toBe('user');
  expect(system?.content).toContain('You are Nora.');
  expect(system?.content).toContain(planner?.instructions);
  await model.stop();
});
