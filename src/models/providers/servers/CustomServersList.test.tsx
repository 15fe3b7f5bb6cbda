/*
 * Tests the server, gateway key and cloud computer cards by rendering them with a fake workspace
 * and checking the requests they send. `show` builds the engine and settings stores, puts the card
 * into them and returns the mocks that record the requests. `type`, `press` and `typedIn` then
 * work on the fields and buttons by their visible labels. Those labels are English, although the
 * components pass Russian texts to `t`, so a changed translation can break a test.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import type { ReactElement } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { EngineClient } from '../../../engine/client/EngineClient';
import { mockEngineCalls } from '../../../engine/client/testing/mockEngineCalls';
import { EngineError } from '../../../engine/errors';
import { normalizeConfig } from '../../../engine/records/config';
import { createStore } from '../../../engine/store';
import type { EngineState } from '../../../shell/engineState/types';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { pending } from '../../../shell/stores/testing/fakes';
import type { SettingsStore } from '../../../shell/stores/types';
import { makeInstance } from '../../testing/makeInstance';
import { CloudComputerKeyCard } from './CloudComputerKeyCard';
import { CustomServerCard } from './CustomServersList';
import { OpenCodeGoKeysCard } from './OpenCodeGoKeysCard';

// Unmounts the card after each test, otherwise label queries in the next test could match two
// cards.
afterEach(cleanup);

/**
 * Renders a card with an engine that stores changes. The last argument is the engine's initial
 * state.
 */
function show(
  card: ReactElement,
  {
    loopbackEngine = true,
    patchInstance = vi.fn(),
    config = {},
    instances = [makeInstance('opencodeGo')],
  },
) {
  // Plays the engine's current list, which a test can make different from the `instance` prop of
  // the card to imitate a change made elsewhere.
  const getInstances = async () => instances;
  const engine = {
    ...createStore({ instances }),
    api: mockEngineCalls(new EngineClient(), { patchInstance, getInstances }),
    refreshInstances: vi.fn(async () => null),
    loadSection: vi.fn(),
    loopbackEngine,
  };
  // The config passes through the real `normalizeConfig`, so tests write it in the engine's form,
  // such as `box.last4`, and the cards read the normalized form.
  const settings = createStore({ config: normalizeConfig(config) });
  // The unused parameter gives the mock a typed argument, which lets tests read
  // `save.mock.lastCall?.[0]`.
  const save = vi.fn(async (_: object) => ({}));
  const settingsStore = { ...settings, saveProviderConfig: save, loadMediaModels: vi.fn() };
  render(
    inWorkspace(card, {
      engine: engine as unknown as EngineState,
      settingsStore: settingsStore as unknown as SettingsStore,
    }),
  );
  return { save, patchInstance };
}

/**
 * Replaces the whole value of the field in one change event instead of typing letter by letter.
 */
const type = (name: string, value: string) =>
  fireEvent.change(screen.getByLabelText(name), { target: { value } });
/**
 * The async `act` lets the promises started by the click settle and their state updates render
 * before the test goes on.
 */
const press = (name: string) =>
  act(async () => void fireEvent.click(screen.getByRole('button', { name })));
const typedIn = (name: string) => screen.getByLabelText<HTMLInputElement>(name).value;

/**
 * Its default model is `a`, and its address is on `localhost`, which the test of the local address
 * warning depends on.
 */
const server = makeInstance('own', 'Own', {
  access: 'custom',
  url: 'http://localhost:11434/v1',
  models: { default: 'a', options: [{ id: 'a', label: 'A' }] },
});

it('explains why the default model cannot be removed, and keeps a saved header value', async () => {
  const patchInstance = vi.fn(async () => ({}));
  // The message is empty, so the special text for the default model must come from status 409
  // alone. Only the first request fails, and the later ones succeed.
  patchInstance.mockRejectedValueOnce(new EngineError('', 409));
  const header = { name: 'X-Key', value: '', secret: true, configured: true, required: true };
  const own = { ...server, customHeaders656: { enabled: true, headers: [header] } };
  const addedElsewhere = { id: 'c', label: 'C' };
  const models = { ...own.models, options: [...own.models.options, addedElsewhere] };
  // The card was rendered with model `a`, while the engine already has `a` and `c`.
  show(<CustomServerCard instance={own} />, { patchInstance, instances: [{ ...own, models }] });
  type('Models (one per line)', 'b');
  await press('Save models');
  // The edit replaced `a` with `b`, and merging it into the engine's list `a`, `c` removes `a`,
  // keeps `c` and adds `b`.
  expect(patchInstance).toHaveBeenLastCalledWith('own', { models: ['c', 'b'] });
  expect(screen.getByRole('alert').textContent).toMatch(/can't remove the default model/);
  await press('Save headers');
  // The headers share one action with the models, so their successful save also removes the old
  // error.
  expect(screen.queryByRole('alert')).toBeNull();
  // The saved secret has an empty field, so the request says `keepExisting` and has no `value`
  // that would overwrite it.
  expect(patchInstance).toHaveBeenLastCalledWith('own', {
    customHeaders: {
      enabled: true,
      headers: [{ name: 'X-Key', keepExisting: true, required: true, secret: true }],
    },
  });
  // Turns the headers off and leaves a name of one space, which is trimmed to nothing. With no
  // named row left, the request sends null instead of an empty list.
  fireEvent.click(screen.getByLabelText('Send my own headers'));
  type('Header name', ' ');
  await press('Save headers');
  expect(patchInstance).toHaveBeenLastCalledWith('own', { customHeaders: null });
});

it('keeps what the user types while the name and the models are being saved', async () => {
  const patchInstance = vi.fn();
  show(<CustomServerCard instance={server} />, { patchInstance });
  for (const [label, button] of [
    ['Name', 'Save name'],
    ['Models (one per line)', 'Save models'],
  ] as const) {
    // This promise stays open until the test resolves it, which leaves time to type `b2` while `b`
    // is being saved.
    const saved = pending<object>();
    patchInstance.mockReturnValueOnce(saved.promise);
    type(label, 'b');
    await press(button);
    type(label, 'b2');
    await act(async () => saved.resolve({}));
    // A successful save resets a field only if its input is still what was sent, so `b2` must
    // survive.
    expect(typedIn(label)).toBe('b2');
  }
});

it('warns about a local address only when the engine runs on another computer', () => {
  const warning = /points at your own computer/;
  show(<CustomServerCard instance={server} />, {});
  expect(screen.queryByText(warning)).toBeNull();
  // The first card has to go before the second one renders, or both would be on the screen.
  cleanup();
  show(<CustomServerCard instance={server} />, { loopbackEngine: false });
  expect(screen.getByText(warning)).toBeTruthy();
});

it('saves a gateway key under its variable name, and deletes one by its name', async () => {
  const config = { opencodeGo: { providerKeys: ['OLD_KEY'] } };
  const { save } = show(<OpenCodeGoKeysCard />, { config });
  // Typing makes this `OPEN-ROUTER KEY`, and normalizing turns the hyphen and the space into
  // underscores. The value is trimmed from ` k ` to `k`.
  type('Variable name', 'open-router key');
  type('Key', ' k ');
  await press('Add key');
  expect(save.mock.lastCall?.[0]).toEqual({
    opencodeGo: { providerKeys: { OPEN_ROUTER_KEY: 'k' } },
  });
  expect([typedIn('Variable name'), typedIn('Key')]).toEqual(['', '']);
  // Starts a new name before deleting another key. The deletion must leave that name in the field,
  // which shows it in capitals.
  type('Variable name', 'half');
  await press('Delete: OLD_KEY');
  expect(save.mock.lastCall?.[0]).toEqual({ opencodeGo: { providerKeys: { OLD_KEY: '' } } });
  expect(typedIn('Variable name')).toBe('HALF');
});

it('shows the cloud computer key only if it is supported, and clears the typed key', async () => {
  // The default config is empty, so the card has no `box` to show.
  show(<CloudComputerKeyCard />, {});
  expect(screen.queryByText('Cloud computer')).toBeNull();
  cleanup();
  const config = { box: { configured: true, last4: 'ab12' } };
  const { save } = show(<CloudComputerKeyCard />, { config });
  expect(screen.getByText('Boat key saved (…ab12).')).toBeTruthy();
  // The text begins with neither `boat_` nor `box_`, so the warning appears, but the key can still
  // be saved.
  type('Boat key', 'other-1');
  expect(screen.getByText(/usually begins with boat_/)).toBeTruthy();
  // Even when the request fails, the typed key must disappear from the field and an error must be
  // shown.
  save.mockRejectedValueOnce(new EngineError('', 500));
  await press('Save key');
  expect([save.mock.lastCall?.[0], typedIn('Boat key')]).toEqual([
    { box: { token: 'other-1' } },
    '',
  ]);
  expect(screen.getByRole('alert')).toBeTruthy();
  await press('Delete');
  expect(save.mock.lastCall?.[0]).toEqual({ box: { token: '' } });
  expect(screen.getByText('Saved')).toBeTruthy();
});
