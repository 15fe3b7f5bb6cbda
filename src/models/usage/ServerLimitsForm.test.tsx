/*
 * Checks the server limits form together with its loading and saving, with only the engine's
 * responses mocked. One test follows an edit from invalid input to a request that holds just the
 * changed limit. The other covers an engine that rejects the limits calls with 404 or 405.
 */
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { mockEngineCalls } from '../../engine/client/testing/mockEngineCalls';
import { EngineError } from '../../engine/errors';
import { normalizeServerLimits } from '../../engine/records/usage';
import { createParts, press, show } from '../testing/usageParts';
import { ServerLimitsForm } from './ServerLimitsForm';

afterEach(cleanup);

const limitField = (label: string) => screen.getByLabelText<HTMLInputElement>(label);
const canSave = () =>
  !screen.getByRole<HTMLButtonElement>('button', { name: 'Save limits' }).disabled;

it('sends only the limits that were changed', async () => {
  const { api, parts } = createParts();
  const patchTolvaLimits = vi.fn(async () => undefined);
  const getTolvaLimits = async () => normalizeServerLimits({ maxBots: 400 });
  // Must run before `show`, because the form already asks for the limits when it mounts.
  mockEngineCalls(api, { getTolvaLimits, patchTolvaLimits });
  await show(<ServerLimitsForm />, parts);
  const change = (label: string, value: string) =>
    fireEvent.change(limitField(label), { target: { value } });

  change('Maximum bots', '');
  expect(screen.getByRole('alert').textContent).toBe('Enter a whole number of 1 or more');
  expect(canSave()).toBe(false);
  // The text differs from the loaded 400, so the form counts as touched. That alone must not
  // enable saving.
  change('Maximum bots', ' 0400');
  expect(screen.getByText('Unsaved changes')).toBeTruthy();
  expect(canSave()).toBe(false);
  change('Maximum bots', '600');
  await press('Save limits');
  expect(patchTolvaLimits).toHaveBeenCalledExactlyOnceWith({ maxBots: 600 });
  expect(screen.getByText('Saved')).toBeTruthy();
  expect(limitField('Maximum bots').value).toBe('600');
  // The hint appears only for limits that the engine lists as defaulted, so this counts those
  // fields after the save.
  expect(screen.getAllByText(/^Default: /)).toHaveLength(5);
});

it('shows a notice when the engine does not support limits, and can check again', async () => {
  const { api, parts } = createParts();
  const getTolvaLimits = vi.fn(async () => normalizeServerLimits({ maxBots: 400 }));
  // Only the first request fails. The one after "Check again" gets the limits, and the form
  // appears.
  getTolvaLimits.mockRejectedValueOnce(new EngineError('no', 404));
  // Rejecting the save with 405 must lead back to the same notice as the failed load.
  const patchTolvaLimits = () => Promise.reject(new EngineError('no', 405));
  mockEngineCalls(api, { getTolvaLimits, patchTolvaLimits });
  await show(<ServerLimitsForm />, parts);
  expect(screen.getByText('Not configured on this server yet')).toBeTruthy();
  await press('Check again');
  fireEvent.click(screen.getByRole('switch', { name: 'Exclude archived bots' }));
  await press('Save limits');
  expect(screen.getByText('Not configured on this server yet')).toBeTruthy();
});
