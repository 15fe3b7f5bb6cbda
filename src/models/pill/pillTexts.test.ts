// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { makeInstance } from '../testing/makeInstance';
import { option } from '../testing/renderWithModels';
import { getPillTexts } from './pillTexts';

const effort = { efforts: ['low', 'high'] };
const home = makeInstance('home', 'Codex Home', {
  models: { default: 'gpt', options: [option('gpt', effort), option('mini')] },
});
const work = makeInstance('work', 'Codex Work', {
  models: { default: 'pro', options: [option('pro'), option('gpt', effort)] },
});

// Each row holds the accounts, the selection and the joined text. The second Codex account in row
// two brings in the account name, and the missing effort reads "Default". Row three selects an
// account that is not in the list and still gets a name.
it.each([
  [[home], { instanceId: 'home', model: 'gpt', effort: 'high' }, 'gpt · High'],
  [[home, work], { instanceId: 'home', model: 'gpt' }, 'Codex Home · gpt · Default'],
  [[home], { instanceId: 'gone', model: 'Google X' }, 'X'],
  [[home], undefined, 'No model selected'],
])('shortens the selected model for the pill', (instances, selection, text) => {
  const { account, name, level } = getPillTexts(instances, selection, null);
  // Drops null parts before joining, so a row without an account starts with the model name.
  expect([account, name, level].filter(Boolean).join(' · ')).toBe(text);
});
