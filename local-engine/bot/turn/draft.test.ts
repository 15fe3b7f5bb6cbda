/*
 * Checks how an answer that takes several steps is stored, with a real engine and a scripted model
 * whose first step calls a tool and whose second ends or never answers.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestModel } from '../../integrations/models/testModel';
import { TestEngine } from '../../testEngine';

let tolva: TestEngine;
let model: TestModel;
beforeEach(async () => {
  [tolva, model] = await Promise.all([TestEngine.start(), TestModel.start()]);
  await tolva.connectModel(model, 'large');
});
afterEach(() => Promise.all([tolva.remove(), model.stop()]));

const searchCall = { name: 'session_search', arguments: '{"words":"figures"}' };

test('text before a tool call is stored once, also if the engine ends during the next step', async () => {
  model.replies = [{ text: 'Let me look.', calls: [searchCall] }, { isSilent: true }];
  const before = (await tolva.messages()).length;
  await tolva.send('What did I ask for?');
  // The second request shows that the tool has run and the next step has begun, so the restart
  // falls into that step.
  await expect.poll(() => model.requests.length).toBe(2);
  tolva = await tolva.restart();
  // Skips the earlier messages and the user's own question, leaving what the bot's turn stored.
  const texts = (await tolva.messages()).slice(before + 1).map(({ text }) => text);
  expect(texts).toEqual(['Let me look.', '', expect.stringContaining('was cut off')]);
});

test('the reasoning of two steps is separated by a blank line', async () => {
  model.replies = [
    { thought: 'I have to look.', calls: [searchCall] },
    { thought: 'Nothing there.', text: 'No.' },
  ];
  const { reasoning } = await tolva.ask('Did I ask for figures?');
  expect(reasoning).toBe('I have to look.\n\nNothing there.');
});
