/*
 * Drives the whole sheet through its buttons, tabs and search field against fake engine stores.
 * `servers` and `email` act as the engine's data: a test assigns them before `show()`, which
 * copies them into real stores, and a later `loadMcpServers` publishes whatever `servers` holds by
 * then. `press` clicks inside one row and waits for the promises that follow. Catalogue focus and
 * the mocks outlive a render, so they are reset after each test.
 */
import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { EngineError } from '../../../engine/errors';
import { emitPageEvent } from '../../../engine/pageEvents';
import type {
  ConnectedService,
  EmailState,
  McpServer,
} from '../../../engine/records/workspaceTypes';
import { createStore } from '../../../engine/store';
import { settle } from '../../../shell/engineState/testEngine';
import type { EngineState } from '../../../shell/engineState/types';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { fakeClient, pending } from '../../../shell/stores/testing/fakes';
import type { SettingsStore, WorkspaceStore } from '../../../shell/stores/types';
import { consumeRequestedServer, NEW_SERVER } from '../../mcp/openServer';
import { takeCatalogFocus } from '../../setup/catalogFocus';
import { ConnectAppsSheet } from './ConnectAppsSheet';

const { api, method } = fakeClient();
const onClassic = vi.fn();
/**
 * Reassigned, not mutated, to imitate a change in the engine. The sheet sees the new array at the
 * next `loadMcpServers` call.
 */
let servers: McpServer[];
let email: EmailState;
const addEmailAccount = vi.fn();

async function show(connections: ConnectedService[] = []) {
  const settings = createStore({ mcpServers: servers });
  const workspace = createStore({ email });
  // Reads `servers` when it is called, not when `show` runs, so a reload after a patch delivers
  // the patched list.
  const loadMcpServers = vi.fn(async () => {
    settings.set({ mcpServers: servers });
    return servers;
  });
  render(
    inWorkspace(<ConnectAppsSheet onClose={() => {}} onClassic={onClassic} />, {
      engine: {
        ...createStore({ connections }),
        api,
        loadSection: vi.fn(),
      } as unknown as EngineState,
      settingsStore: { ...settings, loadMcpServers } as unknown as SettingsStore,
      workspaceStore: {
        ...workspace,
        loadEmail: vi.fn(),
        async addEmailAccount(fields: { address: string }) {
          // The mock is awaited first, so a rejection leaves the store untouched and the row stays
          // unconnected.
          await addEmailAccount(fields);
          const accounts = [{ address: fields.address, state: 'connected' }];
          workspace.set({ email: { state: 'connected', accounts } });
        },
      } as unknown as WorkspaceStore,
    }),
  );
  // Lets the loads started by the mount effect finish before a test looks at the rows.
  await act(settle);
}

/**
 * Searching within one row matters because several rows have buttons with the same label. A
 * missing id throws here, which gives a clearer failure than a null element would.
 */
const row = (id: string) => {
  const found = document.querySelector<HTMLElement>(`[data-r18-app="${id}"]`);
  if (!found) throw new Error(`There is no row "${id}".`);
  return within(found);
};
/**
 * Accessible names have the form "label: service", so patterns anchored with `^` match on the
 * label.
 */
const press = async (id: string, name: RegExp) => {
  fireEvent.click(row(id).getByRole('button', { name }));
  await act(settle);
};
/**
 * The name defaults to the id. Values in `more` win because they are spread last.
 */
const server = (id: string, more: Partial<McpServer> = {}): McpServer => ({
  ...{ id, name: id, enabled: false, scope: 'team', hasApps: false },
  ...more,
});

beforeEach(() => {
  servers = [];
  email = { state: 'signed-out', accounts: [] };
});
afterEach(() => {
  cleanup();
  // Takes any connector id that a test left behind, so that the next test starts without a
  // catalogue focus.
  takeCatalogFocus();
  onClassic.mockReset();
  addEmailAccount.mockReset();
});

it('keeps the form and what was typed until the mailbox is connected', async () => {
  await show();
  await press('other-email', /^Connect/);
  const type = (label: string, value: string) =>
    fireEvent.change(screen.getByLabelText(label), { target: { value } });
  type('Email', 'anna@example.com');
  type('App Password', 'one');
  // Only the first submission fails. The second one falls back to the plain mock, which resolves.
  addEmailAccount.mockRejectedValueOnce(new EngineError('x', 400, 'email_connection_failed'));
  // The `$` selects the form's submit button, since the name of the row's own button goes on with
  // ": " and the service.
  await press('other-email', /^Connect$/);
  expect(row('other-email').getByRole('alert').textContent).toMatch(/Check the app password/);
  expect(screen.getByLabelText<HTMLInputElement>('App Password').value).toBe('one');

  await press('other-email', /^Connect$/);
  expect(addEmailAccount).toHaveBeenLastCalledWith({
    address: 'anna@example.com',
    password: 'one',
  });
  // The form disappears because the store now reports a connected account, which turns the row's
  // status to connected.
  expect(screen.queryByLabelText('App Password')).toBeNull();
  expect(screen.getByRole('status').textContent).toBe('anna@example.com is connected.');
  // A connected mailbox shows a pill in place of its button.
  expect(row('other-email').queryByRole('button')).toBeNull();
});

it('switches a signed-in Google app on and off in place', async () => {
  // The id differs from the name on purpose: the row is found as "google-drive", but the patch has
  // to receive "gd".
  servers = [server('gd', { name: 'google-drive', authState: 'signed-in' })];
  await show();
  const patch = method('patchMcpServerEnabled').mockRejectedValueOnce(new Error('no'));
  await press('google-drive', /^Off/);
  expect(row('google-drive').getByRole('alert')).toBeTruthy();
  // Changes the list that the following reload reads. Without this the row would stay off after a
  // successful patch.
  patch.mockImplementation(async (id: string, enabled: boolean) => {
    servers = servers.map((one) => (one.id === id ? { ...one, enabled } : one));
  });
  await press('google-drive', /^Off/);
  expect(patch).toHaveBeenLastCalledWith('gd', true);
  // Starting a new attempt clears the error of the previous one.
  expect(row('google-drive').queryByRole('alert')).toBeNull();
  await press('google-drive', /^Turn off/);
  expect(patch).toHaveBeenLastCalledWith('gd', false);
  expect(row('google-drive').getByRole('button', { name: /^Off/ })).toBeTruthy();
});

it('runs one sign-in at a time, and opens the catalogue for apps that need more steps', async () => {
  servers = [server('google-gmail'), server('google-docs')];
  await show();
  // Stays unresolved during the next clicks, which keeps the first sign-in running.
  const answer = pending<object>();
  const signIn = method('startMcpSignIn').mockReturnValue(answer.promise);
  await press('google-gmail', /^Authorize/);
  await press('google-docs', /^Authorize/);
  expect(signIn).toHaveBeenCalledExactlyOnceWith('google-gmail');
  // Opening the catalogue does not go through the sign-in lock, so it works while Gmail is still
  // waiting.
  await press('github', /^Connect/);
  expect(takeCatalogFocus()).toBe('github');
  expect(onClassic).toHaveBeenCalledOnce();
  // An answer without a sign-in page ends the attempt with an error on the row that started it.
  await act(async () => answer.resolve({}));
  expect(row('google-gmail').getByRole('alert').textContent).toMatch(/Google did not return/);

  // The engine has no MCP server for this Google app, so the button opens its entry in the
  // catalogue.
  await press('google-sheets', /^Authorize/);
  expect(takeCatalogFocus()).toBe('google-workspace');
});

it('opens the catalogue from a connected app, and shows what is wrong with the app', async () => {
  servers = [
    server('weather', { enabled: true, authState: 'required' }),
    server('notion', { enabled: true }),
  ];
  await show();
  expect(row('weather').getByText('Service sign-in required')).toBeTruthy();
  await press('weather', /^Connected/);
  // This server has no known connector entry, so the catalogue opens without a focus, whereas
  // "notion" below has one.
  expect(takeCatalogFocus()).toBeNull();
  await press('notion', /^Connected/);
  expect(takeCatalogFocus()).toBe('notion');
  expect(onClassic).toHaveBeenCalledTimes(2);
});

it('offers to add an MCP server in a search for "mcp"', async () => {
  await show();
  const search = (value: string) =>
    fireEvent.change(screen.getByRole('searchbox'), { target: { value } });
  search('mcp');
  // The row that adds a server counts as a result, so the empty message must not appear beside it.
  expect(screen.queryByText('Nothing found. Try another search.')).toBeNull();
  fireEvent.click(screen.getByRole('button', { name: 'Add: Your own MCP server' }));
  expect(consumeRequestedServer()).toBe(NEW_SERVER);
  search('trello');
  expect(screen.queryByRole('button', { name: /MCP server/ })).toBeNull();
});

it('filters the apps by tab and by search text', async () => {
  await show([{ id: 'telegram', name: 'Telegram', connected: true, pending: false }]);
  const ids = () =>
    [...document.querySelectorAll<HTMLElement>('[data-r18-app]')].map((one) => one.dataset.r18App);
  // Connected rows come before the others.
  expect(ids()[0]).toBe('telegram');
  fireEvent.click(screen.getByRole('tab', { name: 'Connected' }));
  expect(ids()).toEqual(['telegram']);
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: 'nothing like it' } });
  expect(screen.getByText('Nothing found. Try another search.')).toBeTruthy();
  // Moves from "Connected" back to "All". The unconnected mailbox row could not be found
  // otherwise, and the query also shows that case and outer spaces are ignored.
  fireEvent.keyDown(screen.getByRole('tablist'), { key: 'ArrowLeft' });
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: ' OTHER-email ' } });
  expect(ids()).toEqual(['other-email']);
  // No row belongs to the MCP category here, so its tab is left out.
  expect(screen.queryByRole('tab', { name: 'MCP' })).toBeNull();
});

it('announces a service that was turned on automatically', async () => {
  await show();
  // `void` makes the callback return undefined, so `act` treats it as synchronous.
  act(() => void emitPageEvent('tolva:oauth-auto-on-seq64', { id: 'notion', name: 'Notion' }));
  expect(screen.getByRole('status').textContent).toMatch(/^Notion is connected and on/);
});
