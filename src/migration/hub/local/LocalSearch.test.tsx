/*
 * Drives the whole local search screen through its buttons and selects, with a real store but
 * mocked store actions. Each test hands over the values that a search should find, presses the
 * search button and checks what the screen then offers. The mocks record the calls, which shows
 * both what was requested and that nothing was requested too early.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { createStore } from '../../../engine/store';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../../shell/stores/testing/fakes';
import type { SettingsStore } from '../../../shell/stores/types';
import { LocalSearch } from './LocalSearch';

afterEach(cleanup);

/**
 * The async act also waits for the promises that a click starts, so the next check sees the
 * finished state.
 */
const press = async (name: string) =>
  act(async () => fireEvent.click(screen.getByRole('button', { name })));
const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name });
const pick = (label: string, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } });

/**
 * Renders the screen before any search. The found values reach the store when the mocked detection
 * is called, not earlier, so a test that skips the search button sees no results.
 */
async function show(found: object) {
  const store = createStore({ detection: null, grok: null, connector: null, webOnly: false });
  const actions = {
    detectImports: vi.fn(async () => store.set(found)),
    importSetup: vi.fn(async () => ({ tools: { added: ['a'], present: [], skipped: [] } })),
    importGrokPart: vi.fn(async () => {}),
    createBot: vi.fn(async () => ({ id: 'new' })),
  };
  // The bot that the mocked creation returns is listed from the start, because the mock adds
  // nothing to the engine. Without it, the target select would have no option for the id "new".
  const bots = [
    { id: 'mira', name: 'Mira' },
    { id: 'new', name: 'Ara' },
  ] as never;
  const engine = fakeEngine({ bots }).state;
  const settingsStore = { ...store, ...actions } as unknown as SettingsStore;
  await act(async () => {
    render(inWorkspace(<LocalSearch />, { settingsStore, engine }));
  });
  return actions;
}

/**
 * Rex has an asset in the connector and Ara has none, which lets one test see the assets button
 * both disabled and enabled.
 */
const grok = { files: [], bots: ['Ara', 'Rex'] };
const connector = { arrived: [], assets: [{ bot: 'Rex' }] };

it('shows a notice instead of the search when only the browser mode is available', async () => {
  await show({ webOnly: true });
  await press('Find on this computer');
  expect(screen.getByText('Browser mode available')).toBeTruthy();
  expect(screen.queryByRole('button')).toBeNull();
});

it('imports only the kinds that were found and selected', async () => {
  const tools = [{ name: 'files', source: 'Cursor' }];
  const { importSetup } = await show({ detection: { skills: [], tools }, grok, connector });
  await press('Find on this computer');
  const [skills, servers] = screen.getAllByRole<HTMLInputElement>('checkbox');
  expect(skills?.disabled).toBe(true);
  if (servers) fireEvent.click(servers);
  // No skills were found, so clearing the servers leaves nothing to import.
  expect(button('Import selected').disabled).toBe(true);
  if (servers) fireEvent.click(servers);
  await press('Import selected');
  expect(importSetup).toHaveBeenCalledWith(true, true);
  // The mocked response has no skills part, so the notice consists of the MCP sentence alone.
  expect(screen.getByText('MCP: 1 added, 0 already present, 0 skipped.')).toBeTruthy();
});

it('transfers an agent to the selected bot only after a confirmation', async () => {
  const detection = { skills: [], tools: [] };
  const { createBot, importGrokPart } = await show({ detection, grok, connector });
  await press('Find on this computer');
  // A source is preselected, but no target has been chosen yet.
  expect(button('Transfer history').disabled).toBe(true);
  await press('Prepare Tolva agent');
  await press('Create one agent');
  expect(createBot).toHaveBeenCalledWith(
    expect.objectContaining({ name: 'Ara', title: 'Ara · Tolva' }),
  );
  // The target is now the created bot, so it is Ara's lack of assets that keeps this disabled.
  expect(button('Transfer assets').disabled).toBe(true);
  await press('Transfer history');
  // Selecting another agent closes the confirmation.
  pick('Source', 'Rex');
  expect(screen.queryByRole('button', { name: 'Confirm transfer' })).toBeNull();
  await press('Transfer assets');
  expect(importGrokPart).not.toHaveBeenCalled();
  await press('Confirm transfer');
  // The target chosen by the creation survives the change of source from Ara to Rex.
  expect(importGrokPart).toHaveBeenCalledWith('assets', 'new', 'Rex');
});
