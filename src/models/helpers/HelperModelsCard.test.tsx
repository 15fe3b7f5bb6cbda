/*
 * Covers the card that connects the helper model: saving a service, the "Saved" mark and the
 * Cloudflare connection. Each case works through visible labels and then checks button states or
 * the patch that was sent. The "Saved" cases also cover the image cards, since they must behave in
 * the same way.
 */
import { cleanup } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { button, card, press, show, type } from '../testing/helperSettings';

afterEach(cleanup);

it('saves a helper provider with all required fields, and keeps an automatic one', async () => {
  const decider = { enabled: true, configured: true, provider: 'workersai' };
  const { save } = await show({ decider });
  const runner = card('Fast models for internal decisions');
  // Reads the list anew on each call, because its entries change with the selected service.
  const options = () =>
    [...runner.getByLabelText('Provider').querySelectorAll('option')].map((one) => one.text);
  expect(options()[0]).toBe('Automatically · Cloudflare Workers AI');
  expect(runner.queryByLabelText('New key')).toBeNull();
  await press(runner, 'Save helper');
  // No provider is sent, so saving the form untouched does not turn the automatic choice into a
  // fixed one.
  expect(save).toHaveBeenLastCalledWith({ decider: { enabled: true } });

  type(runner, 'Provider', 'custom');
  // The automatic entry exists only while it is selected, so "Off" moves to the top.
  expect(options()[0]).toBe('Off');
  type(runner, 'Gateway address', ' https://a.example/v1 ');
  // The address alone is not enough, as a custom gateway also needs a model. The key is not part
  // of this check.
  expect(button(runner, 'Save helper').disabled).toBe(true);
  type(runner, 'Model', 'quick');
  type(runner, 'New key', 'k-1');
  await press(runner, 'Save helper');
  const customBaseUrl = 'https://a.example/v1';
  const custom = { customBaseUrl, customModel: 'quick', customApi: 'chat', customKey: 'k-1' };
  expect(save).toHaveBeenLastCalledWith({
    decider: { provider: 'custom', enabled: true, ...custom },
  });
});

// The number picks among buttons with the same name: the card in the last two rows has two "Save"
// buttons.
it.each([
  ['Fast models for internal decisions', 'Save helper', 0, 'Provider', 'openrouter'],
  ['Image generation model', 'Save selection', 0, 'Primary model', ''],
  ['Keys, fallback model and limits', 'Save', 0, 'Model', 'quick'],
  ['Keys, fallback model and limits', 'Save', 1, /^Images per reply/, '3'],
])('%s: %s (%i) shows "Saved" until a field changes', async (name, word, index, field, value) => {
  await show({});
  const part = card(name);
  expect(part.queryByText('Saved')).toBeNull();
  await press(part, word, index);
  expect(part.getByText('Saved')).toBeTruthy();
  type(part, field, value);
  expect(part.queryByText('Saved')).toBeNull();
});

it('connects Cloudflare only with a valid account ID', async () => {
  const { save } = await show({});
  const runner = card('Fast models for internal decisions');
  type(runner, 'New token', 't-1');
  // The first ID is one character short; the second has the right length, but g is not a
  // hexadecimal digit.
  for (const id of ['A'.repeat(31), 'g'.repeat(32)]) {
    type(runner, 'Account ID', id);
    expect(button(runner, 'Connect Cloudflare').disabled).toBe(true);
  }
  type(runner, 'Account ID', 'Ab'.repeat(16));
  await press(runner, 'Connect Cloudflare');
  expect(save).toHaveBeenCalledExactlyOnceWith({
    decider: { workersAiToken: 't-1', workersAiAccountId: 'Ab'.repeat(16) },
  });
});
