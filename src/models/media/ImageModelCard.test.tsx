/*
 * Checks that a saved image model missing from the catalog stays selectable and is saved
 * unchanged, and that the automatic choice clears it.
 */
import { cleanup } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { card, image, press, show, type } from '../testing/helperSettings';

afterEach(cleanup);

it('keeps a chosen image model that is no longer listed, and can reset it to automatic', async () => {
  const imageGen = { primary: { provider: 'old', model: 'm1' } };
  const { save } = await show({ imageGen }, { images: [image], videos: [] });
  const model = card('Image generation model');
  const list = model.getByLabelText<HTMLSelectElement>('Primary model');
  // The saved model comes before the catalog because addSavedModel puts it in front. Its provider
  // id "old" serves as the provider name, and "m1 · current" is its label.
  expect([...list.options].map(({ text }) => text)).toEqual([
    'Automatically',
    'old · m1 · current',
    'OpenAI · GPT Image',
  ]);
  await press(model, 'Save selection');
  expect(save).toHaveBeenLastCalledWith({ imageGen });
  type(model, 'Primary model', '');
  await press(model, 'Save selection');
  // A reset sends null for the provider as well as for the primary model.
  expect(save).toHaveBeenLastCalledWith({ imageGen: { primary: null, provider: null } });
});
