/*
 * Checks how the reasoning efforts or name variants of a model are chosen, and how a user's choice
 * becomes the name and effort to send. Efforts reported by a model list go through `readEfforts`
 * first, and `withEffortsOrVariants` guesses from the name when that yields undefined. No server
 * is needed.
 */
import { expect, it } from 'vitest';
import { readEfforts, resolveModelSelection, withEffortsOrVariants } from './modelEfforts';

const hub = 'https://openrouter.ai/api/v1';
const openAi = 'https://api.openai.com/v1';
/**
 * Gives the number of efforts, else the variant ids joined by a space, else undefined. An empty
 * effort list gives 0, because `??` passes over null and undefined but not 0.
 */
const levelsOf = (url: string, id: string, efforts?: string[]) => {
  const option = withEffortsOrVariants(url, { id, label: id, efforts });
  return option.efforts?.length ?? option.variants?.map((variant) => variant.id).join(' ');
};

it.each([
  [openAi, 'gpt-5-mini', 3],
  [openAi, 'gpt-6.1-sol', 5],
  [openAi, 'gpt-10', 5],
  [openAi, 'o3', 3],
  [openAi, 'gpt-4o', undefined],
  [hub, 'anthropic/claude-opus-6', 5],
  [hub, 'anthropic/claude-3-5-sonnet-20241022', 'nitro floor'],
  [openAi, 'claude-sonnet-4-20250514', undefined],
  [openAi, 'gemini-4-argon', 3],
  [openAi, 'deepseek-v4-pro', 3],
  [openAi, 'deepseek-flash', 3],
  [openAi, 'deepseek-v3.2', undefined],
  [openAi, 'gpt-5-chat-latest', undefined],
  [hub, 'openai/gpt-oss-120b', 3],
  [hub, 'meta/llama-4', 'nitro floor'],
  [hub, 'meta/llama-4:free', undefined],
])(
  'on the server %s, lists the reasoning efforts or variants of the model %s',
  (url, id, levels) => {
    expect(levelsOf(url, id)).toBe(levels);
  },
);

it('prefers the efforts in the model list of the server to those guessed from the model name', () => {
  const efforts = readEfforts({ supported_parameters: ['tools', 'reasoning_effort'] });
  expect(levelsOf(hub, 'new/thinker', efforts)).toBe(3);
  expect(readEfforts({ supported_parameters: ['tools'] })).toBeUndefined();
  const [yes, no] = [{ supported: true }, { supported: false }];
  const effort = { ...yes, low: yes, medium: yes, high: yes, max: yes, xhigh: no };
  const listed = readEfforts({ capabilities: { effort } });
  expect(listed).toEqual(['low', 'medium', 'high', 'max']);
  // An empty list is still an answer: it stops the guess by name, which would give this model 5
  // efforts.
  expect(levelsOf(openAi, 'claude-haiku-9', readEfforts({ capabilities: { effort: no } }))).toBe(0);
});

it('adds a variant to the model name only if the model offers variants', () => {
  const choice = { instanceId: 'hub', model: 'llama', variant: 'nitro', effort: 'low' };
  const llama = withEffortsOrVariants(hub, { id: 'llama', label: 'Llama' });
  expect(resolveModelSelection(llama, choice)).toEqual({ name: 'llama:nitro', effort: undefined });
  // A model with efforts gets no variants, so `nitro` is dropped here and `low` is kept.
  const thinker = { id: 'llama', label: 'Llama', efforts: ['low'] };
  expect(resolveModelSelection(thinker, choice)).toEqual({ name: 'llama', effort: 'low' });
});
