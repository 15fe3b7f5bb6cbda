/*
 * Tests copying a bot through the API, with a test model connected so that the prompt sent for the
 * copy can be inspected. The first test gives the main bot instructions, a memory file, two kinds
 * of skills and a routine, copies it, and compares both the stored state and what the model
 * receives. The second covers reading instructions back.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestModel } from '../../integrations/models/testModel';
import { TestEngine } from '../../testEngine';

let tolva: TestEngine;
let model: TestModel;
beforeEach(async () => {
  // Engine and model do not depend on each other while starting; they are joined later by
  // connectModel.
  [tolva, model] = await Promise.all([TestEngine.start(), TestModel.start()]);
});
afterEach(() => Promise.all([tolva.remove(), model.stop()]));

interface ToldBot {
  id: string;
  threadId: string;
  name: string;
  color: string;
  messages: unknown[];
}
const listBots = async () => (await tolva.call<{ bots: ToldBot[] }>('GET', '/api/bots')).body.bots;

test('a copied bot keeps instructions, memory and skills, but its routines are switched off', async () => {
  const instanceId = await tolva.connectModel(model, 'large');
  const [main] = await listBots();
  const bot = `/api/bots/${main?.id}`;
  const instructions = 'Always end with a haiku.';
  const modelSelection = { instanceId, model: 'large' };
  await tolva.call('PATCH', bot, { instructions, modelSelection, color: 'pink' });
  const note = { path: 'MEMORY.md', text: 'Anna eats no nuts.' };
  await tolva.call('PUT', `${bot}/memory/file`, note);
  // One skill is written for this bot and the next is chosen from the library. They are kept in
  // separate tables, so both need copying.
  await tolva.call('POST', `${bot}/skills`, { name: 'letters', text: 'Writes short letters.' });
  await tolva.call('PUT', `${bot}/skills-library`, { skills: ['weekly-plan'] });
  const schedule = { type: 'daily', time: '07:00' };
  const routine = { name: 'News', prompt: 'Read the news', botId: main?.id, enabled: true };
  await tolva.call('POST', '/api/routines', { ...routine, schedule });

  const { status, body } = await tolva.call('POST', `${bot}/duplicate`, {});
  // The paused flag is true because the original has a routine; without routines it would be
  // false.
  expect([status, body.paused]).toEqual([201, true]);
  const copy = (await listBots()).at(-1);
  // The copy is expected at the end of the list, with the looks of the original but a name of its
  // own.
  expect(copy).toMatchObject({ ...(body.bot as object), name: 'Tolva copy', color: 'pink' });
  expect(copy).toMatchObject({ messages: [] });
  expect(copy).not.toHaveProperty('defaultBot');
  const { routines } = (await tolva.call<{ routines: object[] }>('GET', '/api/routines')).body;
  // Matching the whole array also checks that there are exactly two routines. The original stays
  // enabled, and the copy has no next run, so the news is not read twice.
  expect(routines).toMatchObject([
    { ...routine, schedule },
    { ...routine, botId: copy?.id, schedule, enabled: false, nextRunAt: null },
  ]);

  const { threadId } = copy as ToldBot;
  const message = { text: 'Hello', threadId, sendId: 's' };
  await tolva.call('POST', `/api/bots/${copy?.id}/messages`, message);
  await tolva.waitUntilIdle(threadId);
  // Takes the first message of the latest model request, which shows that the copied rows are
  // really used in a conversation and do not merely exist.
  const systemPrompt = String(model.requests.at(-1)?.messages[0]?.content);
  for (const part of [instructions, note.text, '- letters: ', '- weekly-plan: '])
    expect(systemPrompt).toContain(part);
});

test('the instructions of a bot can be read back, and are not part of the list of bots', async () => {
  const [main] = await listBots();
  const instructionsPath = `/api/bots/${main?.id}/instructions`;
  expect((await tolva.call('GET', instructionsPath)).body).toEqual({ text: '' });
  await tolva.call('PATCH', `/api/bots/${main?.id}`, { instructions: 'Be brief.' });
  expect((await tolva.call('GET', instructionsPath)).body).toEqual({ text: 'Be brief.' });
  // Searches the entire list as text, so the instructions would be noticed under any field name.
  expect(JSON.stringify(await listBots())).not.toContain('Be brief.');
});
