/*
 * Tests the whole catalogue page against fake servers: search, the jump to a requested service,
 * turning a service on, and entering a client secret. `show` prepares the stores and renders the
 * page, and `cardOf` limits queries to one card, because many cards contain the same buttons and
 * fields. Storage is emptied before each test, so nothing saved by one test reaches the next.
 */
import { cleanup, fireEvent, render, screen, within } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { connectorCatalog } from '../catalog/catalog';
import { setCatalogFocus } from '../setup/catalogFocus';
import { fakeServers } from '../testing/fakeServers';
import { ConnectorStorefront } from './ConnectorStorefront';

const keyId = '123e4567-e89b-12d3-a456-426614174000';

/**
 * Loads the config and the server list before rendering, so the first render already has both.
 * `behaviour` sets what the fake servers contain.
 */
async function show(behaviour: Parameters<typeof fakeServers>[0] = {}) {
  const workspace = fakeServers(behaviour);
  await Promise.all([
    workspace.settingsStore.loadConfig(),
    workspace.settingsStore.loadMcpServers(),
  ]);
  render(inWorkspace(<ConnectorStorefront />, workspace));
  return workspace;
}

const cards = () => document.querySelectorAll('[data-connector-id]');
/**
 * Throws with the id when the card is not rendered, which also happens when its group is
 * collapsed.
 */
const cardOf = (id: string) => {
  const card = document.querySelector<HTMLElement>(`[data-connector-id="${id}"]`);
  if (!card) throw new Error(`There is no card for ${id}.`);
  return within(card);
};
const search = (text: string) =>
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: text } });

beforeEach(() => {
  window.localStorage.clear();
  window.sessionStorage.clear();
  // Requests that go through the global `fetch` get a 404, so no test depends on a network.
  vi.stubGlobal('fetch', async () => new Response(null, { status: 404 }));
});
afterEach(cleanup);

it('finds a service in any group, in English and in Russian', async () => {
  await show();
  const inFirstGroup = cards().length;
  expect(inFirstGroup).toBeGreaterThan(10);
  // Fewer cards than catalogue entries shows that some groups start collapsed.
  expect(inFirstGroup).toBeLessThan(connectorCatalog.length);
  // Covers a service name, a Russian phrase with extra spaces and mixed case, and an English
  // phrase. The card must be found even if its group was collapsed before the search.
  for (const words of ['zendesk', '  ПОДДЕРЖКА клиентов', 'Customer support']) {
    search(words);
    expect(cardOf('zendesk-support-readonly').getByRole('heading')).toBeTruthy();
  }
  search('nowhere to be found');
  expect(cards()).toHaveLength(0);
  expect(screen.getByText(/^Nothing found for “nowhere to be found”/)).toBeTruthy();
  fireEvent.click(screen.getByRole('button', { name: 'Clear search' }));
  expect(cards()).toHaveLength(inFirstGroup);
});

it('scrolls to the requested service when it opens', async () => {
  const scrolled: Element[] = [];
  // jsdom has no `scrollIntoView`, so this replacement records the elements that the page scrolls
  // to.
  HTMLElement.prototype.scrollIntoView = function scrollIntoView() {
    scrolled.push(this);
  };
  // Must come before `show`, because the page reads the requested service during its first render.
  setCatalogFocus('make');
  await show();
  // The page scrolls after a short timer, so the check has to wait.
  await vi.waitFor(() =>
    expect(scrolled.map((card) => card.getAttribute('data-connector-id'))).toContain('make'),
  );
  expect(document.activeElement?.getAttribute('data-connector-id')).toBe('make');
});

it('allows turning on a service only after a read test', async () => {
  await show({ servers: [{ id: 'github' }] });
  const card = cardOf('github');
  const turnOn = card.getByRole<HTMLButtonElement>('button', { name: 'Turn on: GitHub' });
  expect(turnOn.disabled).toBe(true);
  fireEvent.click(card.getByRole('button', { name: 'Test read: GitHub' }));
  await vi.waitFor(() => expect(turnOn.disabled).toBe(false));
  fireEvent.click(turnOn);
  expect(await card.findByRole('button', { name: 'Turn off: GitHub' })).toBeTruthy();
  expect(card.getByText('Connected')).toBeTruthy();
});

it('accepts a client secret from the vault or as text, and clears it after a save', async () => {
  await show({ vault: [{ id: keyId, label: 'Slack app' }] });
  search('oauth app');
  const slack = cardOf('slack-mcp');
  const secretIn = (id: string) => cardOf(id).getByLabelText<HTMLInputElement>(/^Client Secret/);
  const pick = await slack.findByLabelText('Pick the Slack Client Secret from Vault');
  fireEvent.change(pick, { target: { value: `vault:${keyId}` } });
  expect(secretIn('slack-mcp').value).toBe(`vault:${keyId}`);
  // The choice must stay within the Slack card and not reach another card with the same field.
  expect(secretIn('hubspot-mcp').value).toBe('');
  expect(slack.getByText(/^From Vault: "Slack app"/)).toBeTruthy();

  // Typed text replaces the vault reference, so the caption with the vault label must disappear.
  fireEvent.change(secretIn('slack-mcp'), { target: { value: 's3cret' } });
  expect(slack.queryByText(/^From Vault/)).toBeNull();
  // The client id is missing, so nothing is sent. The typed secret is cleared anyway.
  fireEvent.click(slack.getByRole('button', { name: 'Save and connect: Slack' }));
  expect(await slack.findByRole('alert')).toBeTruthy();
  await vi.waitFor(() => expect(secretIn('slack-mcp').value).toBe(''));
});
