/*
 * Checks the panel of imported apps from the grouped rows to the hand-over to the Apps page. Four
 * agents share three connections, one for each outcome: already connected, known but not
 * connected, and unknown. The clicks then show that only a known app leaves a focus for the
 * catalogue.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { takeCatalogFocus } from '../../connectors/setup/catalogFocus';
import { onPageEvent } from '../../engine/pageEvents';
import { createStore } from '../../engine/store';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import type { SettingsStore } from '../../shell/stores/types';
import { ImportConnectorsPanel } from './ImportConnectorsPanel';
import { agent } from './testing/fakeSession';

/**
 * The async `act` lets the promises started by the click settle, so the assertions see the
 * finished state.
 */
const press = async (name: string | RegExp) =>
  act(async () => fireEvent.click(screen.getByRole('button', { name })));

it('lists each app of the agents once and opens the chosen one in Apps', async () => {
  const connection = (name: string, mcp_url?: string) => ({
    source_id: name,
    name,
    kind: 'mcp',
    mcp_url,
    auth_status: '',
  });
  // All four agents have the same connections, so twelve entries must become three rows. The
  // fourth name, Dora, is missing from the expected texts because a row shows three names at most.
  const agents = ['Ada', 'Ben', 'Cleo', 'Dora'].map((name) =>
    agent(name, [], {
      connections: [connection('Notion'), connection('Slack'), connection('Stock')],
    }),
  );
  // The enabled `notion` server makes the first row read as connected. The loader is stubbed
  // because the panel calls it after mounting.
  const settingsStore = {
    ...createStore({ mcpServers: [{ id: 'notion', name: 'notion', enabled: true }] }),
    loadMcpServers: vi.fn(async () => []),
  } as unknown as SettingsStore;
  await act(async () => {
    render(inWorkspace(<ImportConnectorsPanel doc={{ agents }} />, { settingsStore }));
  });
  const rows = screen.getAllByRole('listitem').map((row) => row.textContent);
  expect(rows).toEqual([
    'NotionDirectly · used by Ada, Ben, CleoConnected',
    'SlackDirectly · used by Ada, Ben, CleoSet up in Apps',
    'StockAdd by hand · used by Ada, Ben, CleoAdd in Apps',
  ]);
  const opened = vi.fn();
  const stop = onPageEvent('tolva:open-apps-589', opened);
  await press('Set up in Apps');
  // Taking the focus also empties it. The `null` after the next click therefore proves that an app
  // without a known connector sets no new focus.
  expect([opened.mock.calls.length, takeCatalogFocus()]).toEqual([1, 'slack-mcp']);
  await press('Add in Apps');
  expect([opened.mock.calls.length, takeCatalogFocus()]).toEqual([2, null]);
  stop();
});
