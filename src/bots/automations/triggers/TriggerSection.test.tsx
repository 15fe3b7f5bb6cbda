/*
 * Renders the webhook and app trigger sections together and drives them like a user, with the
 * calls to the engine replaced by mocks. Each test passes its own answers to show, acts through
 * the helpers that it returns, and then checks the page and the recorded calls. Elements are
 * mostly found by their data attributes, so renaming those breaks the tests.
 */
import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { EngineClient } from '../../../engine/client/EngineClient';
import { mockEngineCalls } from '../../../engine/client/testing/mockEngineCalls';
import { EngineError } from '../../../engine/errors';
import { createStore } from '../../../engine/store';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../../shell/stores/testing/fakes';
import type { WorkspaceStore } from '../../../shell/stores/types';
import { AppTriggersSection } from './AppTriggersSection';
import { WebhooksSection } from './WebhooksSection';

/**
 * Builds a mocked call that succeeds with the given value.
 */
const done = (value: unknown) => async () => ({ ok: true, value });
/**
 * Builds a mocked call that the engine refuses. It resolves with ok set to false instead of
 * rejecting, unlike the case without a connection below.
 */
const refused =
  (status: number, error = '') =>
  async () => ({
    ...{ ok: false, status, error, body: {} },
  });
const webhook = { id: 'w', name: 'Orders', enabled: false, eventTypes: ['order.*'] };

/**
 * Both lists are empty unless a test overrides them, because answers are spread after the
 * defaults. The workspace store is returned so that a test can change the connected accounts after
 * rendering.
 */
function show(answers: Parameters<typeof mockEngineCalls>[1] = {}, botId = 'b') {
  const api = mockEngineCalls(new EngineClient(), {
    listWebhooks: done([]),
    listAppTriggers: done([]),
    ...answers,
  });
  const engine = Object.assign(fakeEngine().state, { api });
  const workspace = createStore<{ email: unknown }>({ email: null });
  const workspaceStore = workspace as unknown as WorkspaceStore;
  const sections = (
    <>
      <WebhooksSection botId={botId} />
      <AppTriggersSection botId={botId} />
    </>
  );
  render(inWorkspace(sections, { engine, workspaceStore }));
  // The name is put into the attribute selector as it is, so it may contain a value: webhook="w"
  // finds the row of that webhook. The cast hides a null result, which makes press and type throw
  // if the element is missing.
  const find = (name: string) => document.querySelector(`[data-auto590-${name}]`) as HTMLElement;
  const press = (name: string) => fireEvent.click(find(name));
  const type = (name: string, value: string) => fireEvent.change(find(name), { target: { value } });
  return { find, press, type, workspace };
}
afterEach(cleanup);

it('shows the secret of each new webhook until it is hidden', async () => {
  // Numbers the credentials, so the secrets of the two webhooks can be told apart.
  let number = 0;
  const createWebhook = vi.fn(async () => {
    number += 1;
    const credential = { url: `https://here/${number}`, secret: `s-${number}`, tries: 3, more: {} };
    return { ok: true, value: { webhook: null, credential } };
  });
  const { press, type } = show({ createWebhook });
  for (const name of ['Orders', 'Letters']) {
    press('webhook-new');
    type('webhook-name', name);
    type('webhook-prompt', 'Look');
    press('webhook-save');
    // Waits for the credential of this webhook before the next round opens the form again.
    await screen.findByText(`· ${name}`, { exact: false });
  }
  // An empty field for event types is sent as an empty list, and a new webhook starts disabled.
  expect(createWebhook.mock.calls[0]).toEqual([
    { name: 'Orders', prompt: 'Look', botId: 'b', eventTypes: [], enabled: false },
  ]);
  const [first, second] = document.querySelectorAll<HTMLElement>('[data-auto590-secret]');
  // Fails if the second secret replaced the first, and also narrows both variables for TypeScript.
  if (!first || !second) throw new Error('A secret was pushed out.');
  // The secret must not be on the page at all until it is asked for.
  expect(document.body.textContent).not.toContain('s-1');
  fireEvent.click(within(first).getByRole('button', { name: 'Show' }));
  // The number and the object in the credential are left out; only url and secret are printed.
  expect(first.querySelector('pre')?.textContent).toBe('url: https://here/1\nsecret: s-1\n');
  fireEvent.click(within(first).getByRole('button', { name: 'Hide' }));
  // Hiding removes the first card alone, and the second must remain the same element.
  expect(document.querySelectorAll('[data-auto590-secret]')).toHaveLength(1);
  expect(second.isConnected).toBe(true);
});

// Covers a rejected call as well as calls that resolve with a failure. In each case neither the
// text for an empty list nor the loading placeholder may remain.
it.each([
  [
    'no connection',
    () => Promise.reject(new EngineError('x', 0, 'offline_mode', true)),
    'No connection',
  ],
  ['no permission', refused(403, 'not yours'), 'No access: not yours'],
  ['a server error', refused(500, 'HTTP 500'), 'Error: HTTP 500'],
])(
  'shows an error instead of an empty list if the request for webhooks fails: %s',
  async (_, listWebhooks, text) => {
    show({ listWebhooks });
    expect((await screen.findByRole('alert')).textContent).toContain(text);
    expect(screen.queryByText(/^No webhooks yet/)).toBeNull();
    expect(screen.queryByRole('status', { name: 'Loading webhooks' })).toBeNull();
  },
);

it('switches a webhook on and tests it; a failed test keeps the list unchanged', async () => {
  const listWebhooks = vi.fn(done([webhook]));
  const patchWebhook = vi.fn(done({ ...webhook, enabled: true }));
  const { press, find } = show({ listWebhooks, patchWebhook, testWebhook: refused(500, 'down') });
  expect((await screen.findByText('Orders')).closest('li')?.textContent).toContain('order.*');
  // Clicks twice without waiting. The second click must be ignored, so patchWebhook is expected to
  // run only once.
  press('webhook-toggle');
  press('webhook-toggle');
  await screen.findByText('Webhook on');
  expect(patchWebhook.mock.calls).toEqual([['w', { enabled: true }]]);
  // One call loads the list at the start and one reloads it after the change.
  expect(listWebhooks).toHaveBeenCalledTimes(2);
  press('webhook-test');
  await screen.findByText('Error: down');
  // Still two, as a failed test must not reload the list.
  expect(listWebhooks).toHaveBeenCalledTimes(2);
  expect(find('webhook="w"')).toBeTruthy();
});

const catalogue = {
  events: [{ app: 'github', event: 'issue', label: 'GitHub · New issue' }],
  unavailable: '',
  notConnected: ['Email'],
};

it('names a new app trigger after its event, and reports that the bot cannot use the app', async () => {
  const createAppTrigger = vi.fn(refused(403));
  const { press, type, find } = show({
    getAppTriggerEvents: done(catalogue),
    createAppTrigger,
  });
  press('app-new');
  await screen.findByText('Not connected: Email');
  type('app-prompt', 'Sum it up');
  // A prompt without an event isn't enough to create the trigger.
  expect(find('app-save')).toHaveProperty('disabled', true);
  type('app-event', 'github::issue');
  press('app-save');
  await screen.findByText(/^This bot has no access to the app/);
  const source = { app: 'github', event: 'issue' };
  // The name was left blank, so the label of the event is sent in its place.
  expect(createAppTrigger.mock.calls).toEqual([
    [{ botId: 'b', name: 'GitHub · New issue', prompt: 'Sum it up', ...source }],
  ]);
  // The refused request must not cost the user the typed prompt.
  expect(find('app-prompt')).toHaveProperty('value', 'Sum it up');
});

it('shows why the app events failed to load, and reloads them after an app is connected', async () => {
  const getAppTriggerEvents = vi.fn(done(catalogue));
  // Only the first request fails. Later ones get the catalogue from the default implementation.
  getAppTriggerEvents.mockImplementationOnce(refused(500, 'The engine is tired') as never);
  const { press, workspace } = show({ getAppTriggerEvents });
  press('app-new');
  expect(await screen.findByText('The engine is tired')).toBeTruthy();
  fireEvent.click(screen.getByRole('button', { name: 'Cancel' }));
  // Opening the form again must request the events again instead of keeping the earlier error.
  press('app-new');
  expect(await screen.findByText('Not connected: Email')).toBeTruthy();

  const events = [{ app: 'email', event: 'new_email', label: 'Email · New email' }];
  getAppTriggerEvents.mockImplementation(done({ ...catalogue, events, notConnected: [] }));
  // Changes the email accounts while the form is open, which alone has to trigger a reload.
  act(() => workspace.set({ email: { accounts: [{}] } }));
  expect(await screen.findByText('Email · New email')).toBeTruthy();
  // One request failed, one followed the reopening, and one followed the new account.
  expect(getAppTriggerEvents).toHaveBeenCalledTimes(3);
});
