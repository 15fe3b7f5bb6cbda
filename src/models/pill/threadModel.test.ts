/*
 * Checks the fallback from a thread's model to the bot's: thread "one" has its own selection and
 * keeps it, while "two" has none and gets the bot's.
 */
import { expect, it } from 'vitest';
import { makeBot, makeThread } from '../../shell/engineState/testEngine';
import { getEffectiveModel } from './threadModel';

it('uses the model of the bot in a thread without its own model', () => {
  const own = { instanceId: 'work', model: 'pro' };
  const tasks = [makeThread('one', { modelSelection: own }), makeThread('two')];
  const bot = makeBot('a', { modelSelection: { instanceId: 'home', model: 'gpt' }, tasks });
  expect([getEffectiveModel(bot, 'one'), getEffectiveModel(bot, 'two')]).toEqual([
    own,
    bot.modelSelection,
  ]);
});
