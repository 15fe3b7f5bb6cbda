/*
 * Renders the settings page with a fake engine and a fake settings store, then checks what the
 * user sees and which calls the page makes. Each test goes through `open`, which fills the store
 * with the given providers and returns the mocks that a test can assert on. `names` reads the
 * provider rows and `press` clicks a button by its accessible name. The expected texts are
 * English, although the components hand Russian strings to `t`. The page, the stubbed globals and
 * the URL are reset after each test, because some tests change them.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { EngineClient } from '../../engine/client/EngineClient';
import { mockEngineCalls } from '../../engine/client/testing/mockEngineCalls';
import type { ProviderInstance } from '../../engine/records/providerTypes';
import { createStore } from '../../engine/store';
import type { EngineState } from '../../shell/engineState/types';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import type { SettingsStore } from '../../shell/stores/types';
import { makeInstance } from '../testing/makeInstance';
import { AiModelsSettings } from './AiModelsSettings';

afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
  // The desktop test puts `?surface=desktop` in the URL, which would otherwise carry over into
  // later tests.
  window.history.replaceState(null, '', '/');
});

type Props = Parameters<typeof AiModelsSettings>[0];

function open(instances: ProviderInstance[], props: Partial<Props> = {}, values: object = {}) {
  // `values` is spread last, so a test can replace a default, such as `sectionErrors` for a list
  // that failed to load.
  const state = { instances, bots: [], selection: null, sectionErrors: {}, ...values };
  // Resolves to the list given to `open` and does not touch the store. Tests that need another
  // answer override this mock.
  const refreshInstances = vi.fn(async () => instances);
  // Answers with the new account but leaves `state.instances` as it was, so the page's list does
  // not contain "Claude #2".
  const addProviderAccount = async () => ({
    instanceId: 'new',
    instances: [makeInstance('new', 'Claude #2', off)],
  });
  const addServer = vi.fn(async () => ({}));
  const api = mockEngineCalls(new EngineClient(), {
    addProviderAccount,
    addOpenAICompatible: addServer,
  });
  // The page reads state from the engine and calls methods on the same object, so the store and
  // the mocks are merged into one.
  const engine = { ...createStore(state), api, refreshInstances, setNotice: vi.fn() };
  const load = vi.fn(async () => null);
  const settings = {
    ...createStore({
      config: null,
      configError: null,
      mediaModels: [],
      videoModels656: [],
      voices: [],
    }),
    loadConfig: load,
    loadVoices: load,
    loadMediaModels: load,
  };
  render(
    inWorkspace(<AiModelsSettings advanced={false} {...props} />, {
      engine: engine as unknown as EngineState,
      settingsStore: settings as unknown as SettingsStore,
    }),
  );
  return { refreshInstances, addServer, setNotice: engine.setNotice };
}

/**
 * Already used inside `open` above. That works because `open` runs only when a test calls it,
 * after the whole module has been evaluated.
 */
const off = { available: false };
const names = () =>
  [...document.querySelectorAll('.provider-row strong')].map(({ textContent }) => textContent);
/**
 * The async `act` lets promise callbacks started by the click run first, so state that is set
 * after an `await` is rendered before the test goes on.
 */
const press = (name: string | RegExp) =>
  act(async () => void fireEvent.click(screen.getByRole('button', { name })));

it('lists custom and well-known providers first, with the total count', () => {
  const known = Array.from({ length: 8 }, (_, i) =>
    makeInstance(`claude-${i}`, `Claude ${i}`, off),
  );
  const cellar = makeInstance('cellar', 'Cellar', { access: 'custom', url: 'http://cellar' });
  open([...known, cellar, makeInstance('other', 'Other')]);
  // Eight rows are shown out of ten providers: Cellar and Claude 0 to 6. Claude 7 and "Other" are
  // left out of the rows but still count in the total below.
  expect(names()).toEqual(['Cellar', ...known.slice(0, 7).map((one) => one.displayName)]);
  expect(screen.getByText(/All 10 providers are available/)).toBeTruthy();
});

it('offers a provider to a user without a model until "Later" is pressed', async () => {
  // Neither a free fallback nor a practice provider counts as connected, so the offer still
  // appears. The choice then falls on "Codex", although "Agent" comes earlier in the list.
  const free = makeInstance('free', 'Free', { freeFallback: true });
  const practice = makeInstance('practice', 'Practice', { driverKind: 'practice' });
  open([free, practice, makeInstance('a', 'Agent', off), makeInstance('codex', 'Codex', off)]);
  // The button is looked up inside the banner's section, because the card further down has a
  // connect button of its own.
  const status = screen.getByText('Connect your own subscription (BYO)').closest('section');
  fireEvent.click(status?.querySelector('button') as Element);
  expect(screen.getByRole('dialog', { name: 'Codex' })).toBeTruthy();
  await press('Close');
  await press('Connect AI');
  expect(screen.getByRole('dialog', { name: 'Codex' })).toBeTruthy();
  await press('Close');
  await press('Later');
  // "Later" hides only the card. The banner depends on the missing provider alone.
  expect(screen.queryByText('Connect AI to start a conversation')).toBeNull();
});

it('speaks of subscriptions only if the engine can connect one', () => {
  open([makeInstance('openai', 'OpenAI', { ...off, access: 'api' })]);
  expect(screen.getByText('Connect your own API key (BYO)')).toBeTruthy();
  expect(screen.getByText(/^Add an API key\./)).toBeTruthy();
  // Covers both "your subscription" and "your own subscription", so neither wording may be left
  // anywhere on the page.
  expect(screen.queryByText(/your( own)? subscription/)).toBeNull();
});

it('adds Ollama without a key, but another server only with one', async () => {
  const { addServer, setNotice } = open([]);
  await press('Add server / API');
  const dialog = screen.getByRole('dialog', { name: 'Add a real endpoint' });
  const add = [...dialog.querySelectorAll('button')].at(-1) as HTMLButtonElement;
  const type = (name: string, value: string) =>
    fireEvent.change(screen.getByLabelText(name), { target: { value } });
  // The server type that is selected at first needs no key: the form can be sent at once and has
  // no key field.
  expect([add.disabled, screen.queryByLabelText('API key')]).toEqual([false, null]);
  type('Server type', 'custom');
  type('API address', 'http://cellar/v1');
  expect(add.disabled).toBe(true);
  // The spaces check the trimming: the engine must receive "k".
  type('API key', ' k ');
  await act(async () => add.click());
  // No name is typed in this test, so "My server" is the default of the form.
  const server = { displayName: 'My server', url: 'http://cellar/v1', key: 'k' };
  expect(addServer).toHaveBeenCalledExactlyOnceWith(server);
  expect(setNotice).toHaveBeenCalledExactlyOnceWith(
    'Server added. Check its models in the provider list.',
  );
  expect(screen.queryByRole('dialog')).toBeNull();
});

it.each([
  ['a wide window', 'in the chat header', 1440],
  ['a phone', 'in the message field', 390],
])('explains where models are chosen on %s', (_, place, width) => {
  // Answers media queries for the given width. For example, `max-width: 600px` matches at 390 but
  // not at 1440. A query without a maximum width gives `NaN`, and a comparison with `NaN` is
  // false.
  vi.stubGlobal('matchMedia', (query: string) => ({
    matches: width <= Number(/max-width: (\d+)px/.exec(query)?.[1]),
  }));
  open([]);
  expect(screen.getByText(new RegExp(`Choose a model directly ${place} or bot card`))).toBeTruthy();
});

it('hides "Add account" when no provider has subscriptions', () => {
  open([makeInstance('openai', 'OpenAI', { ...off, access: 'api' })]);
  expect(screen.queryByRole('button', { name: 'Add account' })).toBeNull();
  expect(screen.getByText('Connect AI to start a conversation')).toBeTruthy();
});

it('opens the sign-in of a new account even if the refreshed list lacks it', async () => {
  const { refreshInstances } = open([makeInstance('claude', 'Claude', off)]);
  // With neither the refreshed list nor the store holding the new account, the dialog can only
  // come from the instance that the page remembers itself.
  refreshInstances.mockResolvedValue([]);
  await press('Add account');
  await press('Create and sign in');
  expect(screen.getByRole('dialog', { name: 'Claude #2' })).toBeTruthy();
});

it('lists desktop agents only in the desktop app', () => {
  const droid = makeInstance('x', 'Factory Droid', off);
  open([droid, makeInstance('claude', 'Claude', off)], { advanced: true });
  expect(names()).toEqual(['Claude']);
  expect(document.querySelector('[data-desktop-only-r18d-item="x"]')).not.toBeNull();
  // Removes the first page, or else `names` would collect the rows of both.
  cleanup();
  window.history.replaceState(null, '', '/?surface=desktop');
  open([droid], { advanced: true });
  expect(names()).toEqual(['Factory Droid']);
});

it('reloads the providers when a key dialog is cancelled', async () => {
  const key = makeInstance('xaiApi', 'xAI', { ...off, access: 'api' });
  const { refreshInstances } = open([key], { advanced: true });
  await press('Add: xAI');
  await press('Cancel');
  // Closing the dialog triggers the reload, whether or not a key was entered.
  expect(refreshInstances).toHaveBeenCalledOnce();
});

it('shows why the provider list is missing, and retries', async () => {
  const { refreshInstances } = open([], {}, { sectionErrors: { instances: 'No engine.' } });
  expect(screen.getByText('No engine.')).toBeTruthy();
  await press('Retry');
  expect(refreshInstances).toHaveBeenCalledOnce();
});

it('shows the result of a check, but nothing if the check failed', async () => {
  const { refreshInstances, setNotice } = open([
    makeInstance('a', 'A'),
    makeInstance('b', 'B', off),
  ]);
  // Only the first check gets null, which means failure. The second gets the normal list, where
  // just "A" is available, hence the 1 in the notice.
  refreshInstances.mockResolvedValueOnce(null as never);
  await press('Check again');
  expect(setNotice).not.toHaveBeenCalled();
  await press('Check again');
  expect(setNotice).toHaveBeenCalledExactlyOnceWith('Checked. Ready to work: 1');
});
