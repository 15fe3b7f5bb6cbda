/*
 * Checks which efforts or variants a model gets from its name and server address, and how a choice
 * turns into the name and effort that are sent.
 */
import { expect, it } from 'vitest';
import { readEfforts, readWishes, withLevels } from './levels';

const hub = 'https://openrouter.ai/api/v1';
const openAi = 'https://api.openai.com/v1';
/**
 * Gives a number for efforts and a string of ids for variants, so one expected value also tells
 * which kind was offered; undefined means neither.
 */
const levelsOf = (url: string, id: string, efforts?: string[]) => {
  const option = withLevels(url, { id, label: id, efforts });
  return option.efforts?.length ?? option.variants?.map((variant) => variant.id).join(' ');
};

it.each([
  [openAi, 'gpt-5-mini', 3],
  [openAi, 'o3', 3],
  [openAi, 'gpt-4o', undefined],
  [openAi, 'gpt-5-chat-latest', undefined],
  [hub, 'openai/gpt-oss-120b', 3],
  [hub, 'meta/llama-4', 'nitro floor'],
  [hub, 'meta/llama-4:free', undefined],
])('knows what %s lets wish of %s', (url, id, levels) => {
  expect(levelsOf(url, id)).toBe(levels);
});

it('believes the list of a server before the name of a model', () => {
  expect(levelsOf(hub, 'new/thinker', readEfforts(['tools', 'reasoning_effort']))).toBe(3);
  expect(readEfforts(['tools'])).toBeUndefined();
});

it('asks for a variant by the name of the model, and for nothing that it does not offer', () => {
  const choice = { instanceId: 'hub', model: 'llama', variant: 'nitro', effort: 'low' };
  // On the hub this name gets variants but no efforts, so the wished variant joins the name and
  // "low" is dropped.
  const llama = withLevels(hub, { id: 'llama', label: 'Llama' });
  expect(readWishes(llama, choice)).toEqual({ name: 'llama:nitro', effort: undefined });
  const thinker = { id: 'llama', label: 'Llama', efforts: ['low'] };
  expect(readWishes(thinker, choice)).toEqual({ name: 'llama', effort: 'low' });
});
