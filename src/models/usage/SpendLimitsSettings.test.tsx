/*
 * These tests render the whole settings page with fake parts and check how editing, saving and
 * reloading work across its cards. Each test takes the spies it needs from `createParts`: `save`
 * records what would be stored, and `method` returns the mock of a named call, so a test can count
 * its calls or make the next one fail. Input goes through `type`, `chooseBot` and `press`, which
 * find controls by their visible names. The expected texts are therefore the English translations,
 * not the Russian keys in the components.
 */
import { act, cleanup, fireEvent, screen, within } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { EngineError } from '../../engine/errors';
import { pending } from '../../shell/stores/testing/fakes';
import { claude, createParts, press, show } from '../testing/usageParts';
import { SpendLimitsSettings } from './SpendLimitsSettings';

// Unmounts the page after each test, or the `screen` queries of the next test would also find the
// old elements.
afterEach(cleanup);
/**
 * The same field label is looked up inside a named group, because the limits for all bots and
 * those for one bot have fields with equal labels.
 */
const type = (group: string, label: string, value: string) =>
  fireEvent.change(within(screen.getByRole('group', { name: group })).getByLabelText(label), {
    target: { value },
  });
const chooseBot = (value: string) =>
  fireEvent.change(screen.getByLabelText('Assistant'), { target: { value } });

// Edits two bots in turn and leaves the invalid one out of view. Token limits must be whole
// numbers, so 1.5 blocks the save for every bot, and the page switches back from Ada to Max to
// show the field at fault.
it('saves the limits of all edited bots, and selects a bot with an invalid limit', async () => {
  const { save, parts } = createParts({ caps: { stops: 'everything' } });
  await show(<SpendLimitsSettings />, parts);
  type('Separate bot', 'Dollars per day', '2');
  chooseBot('Max');
  type('Separate bot', 'Tokens per day', '1.5');
  chooseBot('Ada');
  await press('Save limits');
  expect(screen.getByRole('alert').textContent).toMatch(/^Check the limits/);
  expect(screen.getByLabelText<HTMLSelectElement>('Assistant').value).toBe('Max');
  expect(save).not.toHaveBeenCalled();

  // Only Max is corrected here. The limit of 2 dollars for Ada was typed before the refused save
  // and must still be part of the single call.
  type('Separate bot', 'Tokens per day', '1500');
  await press('Save limits');
  expect(screen.getByRole('status').textContent).toBe('Limits saved by the engine.');
  expect(save).toHaveBeenCalledExactlyOnceWith({
    stops: 'everything',
    server: {},
    bots: { Ada: { dailyUsd: 2 }, Max: { dailyTokens: 1500 } },
  });
});

// The save stays open until the test resolves its promise, so the choice of `everything` falls
// between the request and its answer. The answer carries the caps from the store and must not
// overwrite the newer choice.
it('keeps what the user changes while the limits are being saved', async () => {
  const { save, parts } = createParts({ caps: { stops: 'unattended' } });
  const stops = 'What to stop when a limit is reached';
  await show(<SpendLimitsSettings />, parts);
  const saved = pending<object>();
  save.mockReturnValueOnce(saved.promise as never);
  await press('Save limits');
  fireEvent.change(screen.getByLabelText(stops), { target: { value: 'everything' } });
  await act(async () => saved.resolve(parts.settingsStore.get().caps ?? {}));
  expect(screen.getByLabelText<HTMLSelectElement>(stops).value).toBe('everything');
});

// The stored limit is 3 and the typed one is 4. Pressing Update also reloads the caps, which must
// not bring back the 3, and the rejected save must not discard the 4 either.
it('keeps the entered limits after a reload or a failed save', async () => {
  const { save, parts } = createParts({ caps: { server: { dailyUsd: 3 } } });
  await show(<SpendLimitsSettings />, parts);
  type('All of Tolva', 'Dollars per day', '4');
  await press('Update');
  save.mockRejectedValueOnce(new EngineError('busy', 429));
  await press('Save limits');
  expect(screen.getByRole('alert').textContent).toMatch(/^Too many requests/);
  expect(screen.getByDisplayValue('4')).toBeTruthy();
});

// The single call comes from the first render. A start in 2999 lies after the end date, so the
// effect skips its request and the button is disabled.
it('requests no report when the start date is after the end date', async () => {
  const { method, parts } = createParts();
  await show(<SpendLimitsSettings />, parts);
  const getUsage = method('getUsage');
  expect(getUsage).toHaveBeenCalledOnce();
  fireEvent.change(screen.getByLabelText('From'), { target: { value: '2999-01-01' } });
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Update' }).disabled).toBe(true);
  expect(getUsage).toHaveBeenCalledOnce();
});

// The text of the tile has no spaces between its label, value and note, because `textContent`
// joins the elements directly.
it('shows subscription usage separately from billed usage', async () => {
  const report = { notBilled: { turns: 3, tokens: 432 } };
  await show(<SpendLimitsSettings />, createParts({ report }).parts);
  const tile = screen.getByText('Subscription', { selector: 'dt' }).parentElement;
  expect(tile?.textContent).toBe('Subscription432non-billed · 432 tokens');
  expect(screen.getByText('Subscription (estimate): 3 responses')).toBeTruthy();
});

it('shows a notice when no subscription reports a weekly window', async () => {
  await show(<SpendLimitsSettings />, createParts().parts);
  expect(screen.getByRole('region', { name: 'Weekly usage' }).textContent).toBe(
    'Weekly usage · No weekly window reported',
  );
});

// The account has both an error and a weekly value, so the page must show the two together. The
// text keeps the reported 120%, while the meter stops at 100, which is in the danger range from 90
// up.
it('keeps showing subscription usage when a refresh fails', async () => {
  const error = 'Sign in again in Claude';
  const plan = { accounts: [{ ...claude, error, weekly: { usedPercent: 120 } }] };
  const { method, parts } = createParts({ plan });
  await show(<SpendLimitsSettings />, parts);
  expect(screen.getByText('Partial data')).toBeTruthy();
  expect(screen.getByText(/^Sign in to Claude again/)).toBeTruthy();
  expect(screen.getByText('Used 120%')).toBeTruthy();
  expect(screen.getByRole('meter', { name: 'Week: 100% used' }).className).toContain('is-danger');
  method('getPlanUsage').mockRejectedValueOnce(new EngineError('busy', 429));
  await press('Refresh from providers');
  expect(screen.getByRole('alert').textContent).toMatch(/requests.* Showing previous data from /);
  expect(screen.getByText('Used 120%')).toBeTruthy();
});
