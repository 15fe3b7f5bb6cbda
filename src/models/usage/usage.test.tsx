/*
 * Renders the usage and limit components in a workspace with mocked engine calls, and checks both
 * what the user sees and what is sent. `createParts` builds the mocks, a settings store and two
 * bots, and `show` renders a component with them and waits for its first requests. Raw objects go
 * through the normalizers first, so a test states only the fields it is about. The tests of the
 * server limits form also replace its two endpoint functions through `mockEngineCalls`.
 */
import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react';
import type { ReactElement } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { mockEngineCalls } from '../../engine/client/testing/mockEngineCalls';
import { EngineError } from '../../engine/errors';
import type { PlanUsage, ProviderInstance, UsageCaps } from '../../engine/records/providerTypes';
import {
  normalizePlanUsage,
  normalizeServerLimits,
  normalizeUsageCaps,
  normalizeUsageReport,
} from '../../engine/records/usage';
import { makeBot } from '../../shell/engineState/testEngine';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { createSettingsStore } from '../../shell/stores/settingsStore';
import { fakeClient, fakeEngine } from '../../shell/stores/testing/fakes';
import { ServerLimitsForm } from './ServerLimitsForm';
import { SpendLimitsSettings } from './SpendLimitsSettings';
import { WeeklyUsageMeter } from './WeeklyUsageMeter';

// Without this, the screen queries would also find elements rendered by earlier tests.
afterEach(cleanup);

/** Uses the real settings store with a mocked engine. */
function createParts({
  caps = {},
  plan = { accounts: [] },
  report = {},
  instances = [],
}: {
  caps?: object;
  plan?: object;
  report?: object;
  instances?: ProviderInstance[];
} = {}) {
  const { api, method } = fakeClient();
  const bots = [makeBot('Ada'), makeBot('Max')];
  const engine = { ...fakeEngine({ bots, instances }).state, api };
  const settingsStore = createSettingsStore(engine as never, api);
  // Acts as the engine's memory: a save changes it, and later calls of `getUsageCaps` return the
  // changed limits.
  let stored = normalizeUsageCaps(caps);
  method('getUsage').mockResolvedValue(normalizeUsageReport(report, 'bot'));
  method('getPlanUsage').mockResolvedValue(normalizePlanUsage(plan));
  method('getUsageCaps').mockImplementation(async () => stored);
  // The fields of the body replace the stored ones as a whole, so a body with `bots` drops every
  // bot it does not list. The mock is returned so that tests can inspect the body or make one save
  // fail.
  const save = method('saveUsageCaps').mockImplementation(async (body: Partial<UsageCaps>) => {
    stored = { ...stored, ...body };
    return stored;
  });
  return { api, save, method, parts: { engine: engine as never, settingsStore } };
}

type Parts = ReturnType<typeof createParts>['parts'];

const show = async (element: ReactElement, parts: Parts) => {
  // The first call loads the code of the store's functions, which takes a moment. Later calls
  // respond at once.
  await parts.settingsStore.loadCaps();
  render(inWorkspace(element, parts));
  // Lets the requests started by the first render finish, so that the test sees their results and
  // not the loading state.
  await act(async () => {});
};
/**
 * The async `act` also waits for state updates that follow from resolved promises, such as the
 * message after a save.
 */
const press = (name: string) =>
  act(async () => fireEvent.click(screen.getByRole('button', { name })));
/**
 * The search is limited to one group, because labels such as 'Dollars per day' occur both for all
 * of Tolva and for a separate bot.
 */
const type = (group: string, label: string, value: string) =>
  fireEvent.change(within(screen.getByRole('group', { name: group })).getByLabelText(label), {
    target: { value },
  });
const chooseBot = (value: string) =>
  fireEvent.change(screen.getByLabelText('Assistant'), { target: { value } });

// Ada is selected at first, so the 2 dollars belong to her. Max then gets an invalid token count,
// and switching back to Ada hides it. Saving must therefore check the bots that are not shown too,
// select Max and send nothing.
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

  // Max is still selected after the failed attempt, so this corrects his value without choosing
  // him again.
  type('Separate bot', 'Tokens per day', '1500');
  await press('Save limits');
  expect(screen.getByRole('status').textContent).toBe('Limits saved by the engine.');
  // One request carries the edits of both bots, although only Max is shown. `server` is empty
  // because no limit for all of Tolva was stored or typed.
  expect(save).toHaveBeenCalledExactlyOnceWith({
    stops: 'everything',
    server: {},
    bots: { Ada: { dailyUsd: 2 }, Max: { dailyTokens: 1500 } },
  });
});

// The saved limit is 3 and the typed one is 4. The field must still show 4 after 'Update' and
// after the rejected save.
it('keeps the entered limits after a reload or a failed save', async () => {
  const { save, parts } = createParts({ caps: { server: { dailyUsd: 3 } } });
  await show(<SpendLimitsSettings />, parts);
  type('All of Tolva', 'Dollars per day', '4');
  await press('Update');
  // Rejects only the next save, and status 429 leads to the text about too many requests.
  save.mockRejectedValueOnce(new EngineError('busy', 429));
  await press('Save limits');
  expect(screen.getByRole('alert').textContent).toMatch(/^Too many requests/);
  expect(screen.getByDisplayValue('4')).toBeTruthy();
});

it('requests no report when the start date is after the end date', async () => {
  const { method, parts } = createParts();
  await show(<SpendLimitsSettings />, parts);
  const getUsage = method('getUsage');
  // Showing the settings requests the report once. The same count at the end proves that the
  // changed date caused no further request.
  expect(getUsage).toHaveBeenCalledOnce();
  // The end date is left as it is, and a start in 2999 lies after it.
  fireEvent.change(screen.getByLabelText('From'), { target: { value: '2999-01-01' } });
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Update' }).disabled).toBe(true);
  expect(getUsage).toHaveBeenCalledOnce();
});

it('shows subscription usage separately from billed usage', async () => {
  const report = { notBilled: { turns: 3, tokens: 432 } };
  await show(<SpendLimitsSettings />, createParts({ report }).parts);
  const tile = screen.getByText('Subscription', { selector: 'dt' }).parentElement;
  // `textContent` joins the parts of the tile without spaces, so the label, the count and the note
  // run together here.
  expect(tile?.textContent).toBe('Subscription432non-billed · 432 tokens');
  expect(screen.getByText('Subscription (estimate): 3 responses')).toBeTruthy();
});

/**
 * The menu cases use the same 'claudeAgent' as the `driverKind` of the current model.
 */
const claude = { id: 'claude-1', name: 'Work', driver: 'claudeAgent' };

// The default plan has no accounts, so there is no weekly window to show.
it('shows a notice when no subscription reports a weekly window', async () => {
  await show(<SpendLimitsSettings />, createParts().parts);
  expect(screen.getByRole('region', { name: 'Weekly usage' }).textContent).toBe(
    'Weekly usage · No weekly window reported',
  );
});

it('keeps showing subscription usage when a refresh fails', async () => {
  const error = 'Sign in again in Claude';
  // The account has both an error and a usage value. The error must appear as a notice beside the
  // value and not replace it.
  const plan = { accounts: [{ ...claude, error, weekly: { usedPercent: 120 } }] };
  const { method, parts } = createParts({ plan });
  await show(<SpendLimitsSettings />, parts);
  expect(screen.getByText('Partial data')).toBeTruthy();
  expect(screen.getByText(/^Sign in to Claude again/)).toBeTruthy();
  expect(screen.getByText('Used 120%')).toBeTruthy();
  // The text shows the real 120%, but the meter's name stops at 100%, the end of its scale.
  expect(screen.getByRole('meter', { name: 'Week: 100% used' }).className).toContain('is-danger');
  // The whole request fails this time, not just one account. The data loaded before must stay
  // visible, with a note that it is old.
  method('getPlanUsage').mockRejectedValueOnce(new EngineError('busy', 429));
  await press('Refresh from providers');
  expect(screen.getByRole('alert').textContent).toMatch(/requests.* Showing previous data from /);
  expect(screen.getByText('Used 120%')).toBeTruthy();
});

// Each case gives a title, the reported accounts, the current model and the expected text. With a
// current model, the text starts with its account, or with the provider 'Claude' if nothing is
// reported. Without one, it shows the highest usage of the plans and names the account later.
it.each<[string, PlanUsage['accounts'] | object[], object | null, string]>([
  [
    'for the account of the current model',
    [{ ...claude, weekly: { usedPercent: 40 } }],
    { driverKind: 'claudeAgent' },
    'Work · 40% used · Reset time not provided · Weekly usage',
  ],
  ['without reported usage', [], { driverKind: 'claudeAgent' }, 'Claude · Usage not reported'],
  [
    'without a current model',
    [{ ...claude, weekly: { usedPercent: 40 } }],
    null,
    'Weekly usage · 40% used · Reset time not provided · Work · Highest plan usage',
  ],
])('shows the weekly usage in a menu: %s', async (_case, accounts, model, text) => {
  const { parts } = createParts({ plan: { accounts } });
  // `show` waits only for the spend limits to load, so the plan usage is loaded here before
  // rendering.
  await parts.settingsStore.loadPlanUsage();
  // A null model stays null. Otherwise the fields of the case replace the empty defaults.
  const active = model && { instanceId: 'x', driverKind: null, displayName: null, ...model };
  const onOpenLimits = vi.fn();
  await show(<WeeklyUsageMeter compact active={active} onOpenLimits={onOpenLimits} />, parts);
  const shown = document.querySelector('[data-weekly-state]');
  expect(shown?.textContent).toBe(text);
  if (shown) fireEvent.click(shown);
  // A click opens the limits only in the case without accounts. When usage is shown, the callback
  // must not run.
  expect(onOpenLimits).toHaveBeenCalledTimes(accounts.length === 0 ? 1 : 0);
});

const limitField = (label: string) => screen.getByLabelText<HTMLInputElement>(label);
/**
 * Looks the button up at each call, so the result reflects the latest render.
 */
const canSave = () =>
  !screen.getByRole<HTMLButtonElement>('button', { name: 'Save limits' }).disabled;

// Takes one field through an empty, an equal and a changed value, and expects a request only for
// the last.
it('sends only the limits that were changed', async () => {
  const { api, parts } = createParts();
  // Resolves without new limits, so the form has to work out the saved state from its own changes.
  const patchTolvaLimits = vi.fn(async () => undefined);
  const getTolvaLimits = async () => normalizeServerLimits({ maxBots: 400 });
  mockEngineCalls(api, { getTolvaLimits, patchTolvaLimits });
  await show(<ServerLimitsForm />, parts);
  const change = (label: string, value: string) =>
    fireEvent.change(limitField(label), { target: { value } });

  change('Maximum bots', '');
  expect(screen.getByRole('alert').textContent).toBe('Enter a whole number of 1 or more');
  expect(canSave()).toBe(false);
  // The text differs from the saved '400', so it counts as unsaved. Its number is still 400, so
  // there is nothing to send and saving stays disabled.
  change('Maximum bots', ' 0400');
  expect(screen.getByText('Unsaved changes')).toBeTruthy();
  expect(canSave()).toBe(false);
  change('Maximum bots', '600');
  await press('Save limits');
  expect(patchTolvaLimits).toHaveBeenCalledExactlyOnceWith({ maxBots: 600 });
  expect(screen.getByText('Saved')).toBeTruthy();
  expect(limitField('Maximum bots').value).toBe('600');
  // The engine reported only `maxBots`, so the other five of the six numeric limits are marked as
  // defaults. Saving must not remove those marks.
  expect(screen.getAllByText(/^Default: /)).toHaveLength(5);
});

// Covers both places where missing support can show up: status 404 while loading and status 405
// while saving.
it('shows a notice when the engine does not support limits, and can check again', async () => {
  const { api, parts } = createParts();
  const getTolvaLimits = vi.fn(async () => normalizeServerLimits({ maxBots: 400 }));
  // Only the first load fails, so 'Check again' receives limits and the form appears.
  getTolvaLimits.mockRejectedValueOnce(new EngineError('no', 404));
  const patchTolvaLimits = () => Promise.reject(new EngineError('no', 405));
  mockEngineCalls(api, { getTolvaLimits, patchTolvaLimits });
  await show(<ServerLimitsForm />, parts);
  expect(screen.getByText('Not configured on this server yet')).toBeTruthy();
  await press('Check again');
  // Saving needs at least one change, and this switch provides it without touching a number.
  fireEvent.click(screen.getByRole('switch', { name: 'Exclude archived bots' }));
  await press('Save limits');
  expect(screen.getByText('Not configured on this server yet')).toBeTruthy();
});
