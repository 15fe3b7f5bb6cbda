/*
 * Drives the helper jobs card through a faked configuration: it types into the fields, presses
 * Save and compares the patch that was sent. The second case also changes the configuration behind
 * the form, to prove that a refresh merges with typed input instead of replacing it.
 */
import { act, cleanup, fireEvent } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { normalizeConfig } from '../../engine/records/config';
import { card, press, show, type } from '../testing/helperSettings';
import { helperKeySourceText, helperTimeoutMs } from './helperModes';

afterEach(cleanup);

it('saves the helper jobs and their timeouts', async () => {
  const { save } = await show({ decider: { timeouts: { roomRoutingMs: 700 } } });
  const jobs = card('What helpers do');
  fireEvent.click(jobs.getByLabelText(/^Pick effort/));
  // 20 is below the lower bound of 50, so the patch below must carry 50.
  type(jobs, /^Effort pick/, '20');
  await press(jobs, 'Save');
  expect(save).toHaveBeenCalledExactlyOnceWith({
    decider: {
      jobs: { roomRouting: true, turnEffort: true },
      timeouts: { roomRoutingMs: 700, turnEffortMs: 50 },
    },
  });
  // Blank text means no timeout of its own, numbers are clamped to 50–30000 and rounded, and text
  // that is no number becomes 1000.
  expect(['', ' ', '0', '99999', '99.5', 'x'].map(helperTimeoutMs)).toEqual([
    null,
    null,
    50,
    30_000,
    100,
    1000,
  ]);
  const { decider } = normalizeConfig({ decider: { included: true, keySource: 'A' } }).parity656;
  expect(helperKeySourceText(decider, (text) => text)).toBe('Включено в тариф Tolva');
});

it('keeps unsaved input when another value of the form changes elsewhere, and saves both', async () => {
  const { save, method } = await show({ decider: { timeouts: { roomRoutingMs: 700 } } });
  const jobs = card('What helpers do');
  type(jobs, /^Effort pick/, '80');
  const change = (roomRoutingMs: number) =>
    method('getConfig').mockResolvedValue(
      normalizeConfig({ decider: { timeouts: { roomRoutingMs } } }),
    );
  change(900);
  await act(async () => void window.dispatchEvent(new Event('focus')));
  expect(jobs.getByDisplayValue('900')).toBeTruthy();
  expect(jobs.getByDisplayValue('80')).toBeTruthy();
  // The form still shows 900 here, so the expected 950 proves that saving picks up the newer
  // configuration.
  change(950);
  await press(jobs, 'Save');
  expect(save.mock.lastCall).toMatchObject([
    { decider: { timeouts: { roomRoutingMs: 950, turnEffortMs: 80 } } },
  ]);
});
