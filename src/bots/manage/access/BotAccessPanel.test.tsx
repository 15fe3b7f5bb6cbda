/*
 * Tests the access panel as a user sees it, with the engine's calls replaced by mocks. The show
 * function renders the panel for bot 'a' and returns the mocks, so that a test can change an
 * answer before it presses a control and then check both the screen and the calls. The cases cover
 * full access with its confirmations and timeouts, standing permissions, and vault items for own
 * and lent bots.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { mockEngineCalls } from '../../../engine/client/testing/mockEngineCalls';
import type { AllowedAction } from '../../../engine/endpoints/alwaysAllowed';
import { EngineError } from '../../../engine/errors';
import { normalizeLease } from '../../../engine/records/lease';
import type { Bot } from '../../../engine/records/types';
import type { VaultListing } from '../../../engine/records/workspaceTypes';
import { createStore } from '../../../engine/store';
import { makeBot } from '../../../shell/engineState/testEngine';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { fakeClient, fakeEngine, pending } from '../../../shell/stores/testing/fakes';
import type { WorkspaceStore } from '../../../shell/stores/types';
import { BotAccessPanel } from './BotAccessPanel';

/**
 * Every argument has a default, so show() gives an own bot that asks first, with an empty vault,
 * no passkey and no standing permissions.
 */
function show(
  vault: VaultListing['secrets'] = [],
  hasPasskey = false,
  allowed: AllowedAction[] = [],
  values: Partial<Bot> = {},
) {
  const { api } = fakeClient();
  const bot = makeBot('a', { approvalMode: 'ask', mcpServers: null, ...values });
  // The store and getVault hand out this same object, and the mocked updates do not change it.
  // Each vault change in a test therefore starts from the original items, not from the result of
  // the previous change.
  const listing = { secrets: vault, logins: [], managers: [] };
  const calls = {
    getVault: vi.fn(async () => listing),
    setBotAccessAll: vi.fn(async (..._: unknown[]) => ({})),
    updateVaultSecret: vi.fn(async () => ({})),
    getAllowedActions: vi.fn(async () => allowed),
    disallowAction: vi.fn(async (..._: unknown[]) => ({})),
  };
  mockEngineCalls(api, calls);
  // Answers the question whether the account has a passkey, which is asked before full access is
  // granted.
  const send590 = vi.fn(async () => ({
    ok: true,
    status: 200,
    body: { recovery2fa: { passkeyEnabled: hasPasskey } },
  }));
  // The lent bot is in the list to show that it is left out when an item for all bots is narrowed
  // down to named ones.
  const sharedBot = makeBot('lent', { shared: normalizeLease({}) });
  const engine = Object.assign(fakeEngine({ bots: [bot, makeBot('b'), sharedBot] }).state, {
    api: Object.assign(api, { send590 }),
    refreshBots: async () => [bot],
    refreshSurfaceStatus: async () => true,
  });
  // The vault is in the store from the start and loadVault does nothing, so the items are there on
  // the first render.
  const store = createStore({ vault: listing, vaultError: null });
  const workspaceStore = Object.assign(store, { loadVault: vi.fn(async () => {}) });
  const panel = <BotAccessPanel bot={bot} />;
  render(
    inWorkspace(panel, { engine, workspaceStore: workspaceStore as unknown as WorkspaceStore }),
  );
  return { ...calls, send590 };
}

/**
 * The asynchronous act lets the promises that a click starts settle before the test goes on.
 */
const press = (role: string, name: string) =>
  act(async () => {
    fireEvent.click(screen.getByRole(role, { name }));
  });
const allRights = () => screen.getByRole('switch', { name: 'Access All (Admin)' });

/**
 * Accepts by default. A test refuses by queueing a single false, after which the answer is yes
 * again.
 */
const acceptConfirm = vi.fn(() => true);

beforeEach(() => {
  localStorage.clear();
  vi.stubGlobal('confirm', acceptConfirm);
});
// The real clock is restored here and not in the test that replaces it, so it also comes back if
// that test fails.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

it('full access requires a confirmation, and a passkey if the account has one', async () => {
  const { setBotAccessAll, send590 } = show([], true);
  acceptConfirm.mockReturnValueOnce(false);
  await press('switch', 'Access All (Admin)');
  expect(acceptConfirm).toHaveBeenCalledWith(expect.stringMatching(/^Give this bot full access/));
  // Refusing the question stops everything before the account is even asked about passkeys.
  expect(send590).not.toHaveBeenCalled();

  await press('switch', 'Access All (Admin)');
  expect(await screen.findByRole('dialog', { name: 'Confirm with Passkey' })).toBeTruthy();
  await press('button', 'Cancel');
  expect(screen.queryByRole('dialog')).toBeNull();
  // Cancelling the passkey dialog must leave the rights untouched, although the first question was
  // accepted.
  expect(setBotAccessAll).not.toHaveBeenCalled();
});

it('shows a timeout after 15 seconds, and still accepts a late response', async () => {
  vi.useFakeTimers();
  const { setBotAccessAll } = show();
  // This promise stays open until the test resolves it, so the request can outlast the limit of 15
  // seconds.
  const answer = pending<object>();
  setBotAccessAll.mockReturnValueOnce(answer.promise);
  await press('switch', 'Access All (Admin)');
  await vi.waitFor(() => expect(setBotAccessAll).toHaveBeenCalled());
  expect(screen.getByText('Saving full access…')).toBeTruthy();
  await act(() => vi.advanceTimersByTimeAsync(15_000));
  expect(screen.getByRole('alert').textContent).toContain('within 15 seconds');
  expect(allRights().getAttribute('aria-checked')).toBe('false');
  // The timeout only reports that no answer has come; it does not drop the request. The late
  // answer still turns the switch on and removes the alert.
  await act(async () => answer.resolve({}));
  expect(allRights().getAttribute('aria-checked')).toBe('true');
  expect(screen.queryByRole('alert')).toBeNull();
});

it('shows an error if the passkeys could not be loaded', async () => {
  const { send590 } = show();
  // Status 408 stands for a passkey request that timed out. Full access must not be granted while
  // it is unknown whether a passkey is required.
  send590.mockResolvedValueOnce({ ok: false, status: 408, body: {} as never });
  await press('switch', 'Access All (Admin)');
  expect((await screen.findByRole('alert')).textContent).toContain('within 10 seconds');
  expect(allRights().getAttribute('aria-checked')).toBe('false');
});

it('lists the actions that are always allowed, and revokes one', async () => {
  // Both permissions have the same allowKey and scope and differ only in the thread, so their
  // buttons have the same name. The first button belongs to the one for all chats.
  const always = { allowKey: 'a', scope: 'create any bot', threadId: '', threadTitle: '' };
  const here = { ...always, threadId: 't', threadTitle: 'Trip' };
  const { getAllowedActions, disallowAction } = show([], false, [always, here]);
  expect(await screen.findByText('Only in the chat “Trip”')).toBeTruthy();
  const [first] = screen.getAllByRole('button', { name: 'Ask again: create any bot' });
  // The first attempt fails, the second succeeds. The shorter list is already prepared, so the row
  // that remains after the failure shows that the list was not fetched again.
  disallowAction.mockRejectedValueOnce(new EngineError('Not now', 500));
  getAllowedActions.mockResolvedValue([here]);
  const pressFirst = () => act(async () => void fireEvent.click(first as HTMLElement));
  await pressFirst();
  expect(screen.getByRole('alert')).toBeTruthy();
  expect(screen.getByText('In all chats')).toBeTruthy();
  await pressFirst();
  expect(screen.queryByText('In all chats')).toBeNull();
  // The mock receives the bot's id and the action, without the api argument.
  expect(disallowAction).toHaveBeenLastCalledWith('a', always);
});

it('gives the bot access to single vault items or to all of them', async () => {
  const { updateVaultSecret } = show([
    { id: 'mine', name: 'Mine', bots: ['a'] },
    { id: 'shared', name: 'Shared', bots: 'all' },
    { id: 'other', name: 'Other', bots: ['b'] },
  ]);
  // Bot 'a' can use two of the three items, which makes the mode custom.
  expect(screen.getByRole('radio', { checked: true }).textContent).toContain('Custom');
  const toggle = (name: RegExp) =>
    act(async () => {
      fireEvent.click(screen.getByRole('checkbox', { name }));
    });
  await toggle(/Other/);
  await toggle(/Shared/);
  expect((await screen.findByRole('status')).textContent).toContain('Item access disabled');
  await press('radio', 'All Vault items');
  await press('radio', 'None');
  // The first two calls come from the checkboxes; 'all' without bot 'a' becomes ['b']. All Vault
  // items then changes only 'other', because 'a' already has the rest. None changes 'mine' and
  // 'shared', but not 'other', which does not list 'a' in the unchanged listing.
  expect(updateVaultSecret.mock.calls).toEqual([
    ['other', { bots: ['b', 'a'] }],
    ['shared', { bots: ['b'] }],
    ['other', { bots: ['b', 'a'] }],
    ['mine', { bots: [] }],
    ['shared', { bots: ['b'] }],
  ]);
});

it('a lent bot can get access to single vault items, but not to the whole vault', async () => {
  const vault: VaultListing['secrets'] = [
    { id: 'home', name: 'Home', bots: 'all' },
    { id: 'other', name: 'Other', bots: ['b'] },
  ];
  const { updateVaultSecret } = show(vault, false, [], { shared: normalizeLease({}) });
  expect(screen.getByText(/^This bot is lent to you/)).toBeTruthy();
  expect(screen.queryByText(/full access|all MCP servers|Access All/i)).toBeNull();
  acceptConfirm.mockReturnValueOnce(false);
  await press('switch', 'Work without asking');
  const question = expect.stringMatching(/mail, GitHub, services .* stay closed/i);
  expect(acceptConfirm).toHaveBeenLastCalledWith(question);
  // The item for all bots does not count for a lent bot, and 'other' lists only 'b', so the mode
  // is None.
  expect(screen.getByRole('radio', { checked: true }).textContent).toContain('None');
  expect(screen.queryByRole('radio', { name: 'All Vault items' })).toBeNull();
  // Choosing custom only opens the list and saves nothing.
  await press('radio', 'Custom (selected keys)');
  expect(screen.queryByRole('checkbox', { name: /Home/ })).toBeNull();
  await act(async () => void fireEvent.click(screen.getByRole('checkbox', { name: /Other/ })));
  await press('radio', 'None');
  // The last press on None sends no update, because 'a' is not listed in the original 'other'
  // item.
  expect(updateVaultSecret.mock.calls).toEqual([['other', { bots: ['b', 'a'] }]]);
});
