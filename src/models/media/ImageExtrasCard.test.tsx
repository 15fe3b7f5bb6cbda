/*
 * Exercises the image extras card from removing a key to a failed check, and compares the payloads
 * that its forms send. The steps share one rendered card, so the invalid address has to be emptied
 * before the server form can save.
 */
import { cleanup } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { button, card, image, press, show, type } from '../testing/helperSettings';

afterEach(cleanup);

it('saves image keys, limits and a custom server, and shows the result of a check', async () => {
  const imageGen = { openaiConfigured: true, customUrl: 'https://a.example', maxPerTurn: 3 };
  const { save, put, method } = await show({ imageGen }, { images: [image], videos: [] });
  const extras = card('Keys, fallback model and limits');
  expect(extras.getByText(/a separate image key/)).toBeTruthy();
  await press(extras, 'Delete');
  expect(put).toHaveBeenLastCalledWith({ imageGen: { key: '' } });
  type(extras, 'API address', 'ftp://a.example');
  expect(button(extras, 'Save').disabled).toBe(true);
  type(extras, 'API address', '');
  await press(extras, 'Save');
  // The payload has no customApiKey, because the key field was left empty.
  expect(put).toHaveBeenLastCalledWith({ imageGen: { customUrl: '', customModel: '' } });

  type(extras, 'Fallback model', 'openai::gpt-image');
  // An empty field counts as 0 and is raised to 1, 11 is cut to 10, and 2.6 is rounded to 3.
  for (const [typed, maxPerTurn] of [
    ['', 1],
    ['11', 10],
    ['2.6', 3],
  ] as const) {
    type(extras, /^Images per reply/, typed);
    // The server form has the first Save button, so index 1 reaches the limits form.
    await press(extras, 'Save', 1);
    expect(save.mock.lastCall).toMatchObject([{ imageGen: { maxPerTurn, complexity: 'medium' } }]);
  }
  const check = method('testMedia656');
  // The empty message makes the card fall back to its general text.
  check.mockResolvedValueOnce({ ok: false, message: '' });
  await press(extras, 'Check');
  expect(extras.getByText("The check didn't pass.").getAttribute('role')).toBe('status');
});
