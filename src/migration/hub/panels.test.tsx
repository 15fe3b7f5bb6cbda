/*
 * Tests four panels of the import window separately: the redaction banner, the list of apps, the
 * team and the browser import. Each panel is rendered inside a workspace that holds just the store
 * values and mocks it needs. The checks go by visible text and roles, and where an action leaves
 * the panel, by the event, request or store call it causes.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { takeCatalogFocus } from '../../connectors/setup/catalogFocus';
import { EngineError } from '../../engine/errors';
import type { TeamGraph } from '../../engine/migration/teamGraph';
import { onPageEvent } from '../../engine/pageEvents';
import { createStore } from '../../engine/store';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import type { SettingsStore } from '../../shell/stores/types';
import { BrowserImport } from './BrowserImport';
import { ImportConnectorsPanel } from './ImportConnectorsPanel';
import { ImportTeamPanel } from './ImportTeamPanel';
import { RedactionBanner } from './RedactionBanner';
import { agent } from './testing/fakeSession';

// The team test saves a choice in the browser, which must not leak into another test.
beforeEach(() => window.localStorage.clear());
afterEach(() => {
  cleanup();
  // Takes back the replaced fetch, so that later tests do not get its 404.
  vi.unstubAllGlobals();
});

const press = async (name: string | RegExp) =>
  act(async () => fireEvent.click(screen.getByRole('button', { name })));

it('shows the redaction result before anything is imported', () => {
  const summary = 'No secret keys found · 100% brought over';
  const { rerender } = render(inWorkspace(<RedactionBanner />, {}));
  const banner = screen.getByRole('status');
  expect(banner.textContent).toMatch(/^Nothing has been brought over yet\./);
  expect(banner.textContent).toContain(summary);
  // Rendering again keeps the same status element, so the reference taken above now reads the
  // compact text. The exact comparison proves that the opening sentence is gone.
  rerender(inWorkspace(<RedactionBanner compact />, {}));
  expect(banner.textContent).toBe(summary);
});

it('lists each app of the agents once and opens the chosen one in Apps', async () => {
  const connection = (name: string, mcp_url?: string) => ({
    source_id: name,
    name,
    kind: 'mcp',
    mcp_url,
    auth_status: '',
  });
  // Four agents share the same three apps, yet one row per app is expected. The row names the
  // first three agents, so Dora does not appear.
  const agents = ['Ada', 'Ben', 'Cleo', 'Dora'].map((name) =>
    agent(name, [], {
      connections: [connection('Notion'), connection('Slack'), connection('Stock')],
    }),
  );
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
  // The focus is read after the press, once the panel has had the chance to set it. Slack leaves
  // its catalog id, while Stock, which has to be added by hand, leaves null.
  expect([opened.mock.calls.length, takeCatalogFocus()]).toEqual([1, 'slack-mcp']);
  await press('Add in Apps');
  expect([opened.mock.calls.length, takeCatalogFocus()]).toEqual([2, null]);
  stop();
});

it('remembers the choice for a missing teammate when the engine cannot store teams', async () => {
  // Gus is a member of the folder but has no agent, so the graph also lists him as an unresolved
  // link. That is what makes the panel ask for a choice.
  const graph: TeamGraph = {
    folders: [{ source_id: 'f', name: 'Office', member_source_agent_ids: ['ada', 'gus'] }],
    rooms: [],
    delegations: [],
    unresolved_links: [
      {
        from_source_agent_id: 'ada',
        missing_source_id: 'gus',
        kind: 'agent',
        note: 'Gus · Office',
      },
    ],
  };
  // Answers each request with 404, which stands for an engine that cannot store teams.
  const fetch = vi.fn(
    async (_path: string, _init: RequestInit) => new Response('', { status: 404 }),
  );
  vi.stubGlobal('fetch', fetch);
  const bots = [{ id: '1', name: 'Ada the second' }];
  const panel = () =>
    render(
      inWorkspace(
        <ImportTeamPanel
          graph={graph}
          agents={[agent('Ada')]}
          bots={bots}
          scope="local"
          migrationId="m1"
        />,
      ),
    );
  const { unmount } = panel();
  // Ada appears under the name of her imported bot, "Ada the second", not under the name in the
  // export.
  expect(screen.getByRole('listitem').textContent).toBe('OfficeAda the secondGus');
  await press('Skip');
  await press('Save the team');
  expect(screen.getByText(/^Saved in this browser/)).toBeTruthy();
  const body = JSON.parse(String(fetch.mock.calls[0]?.[1].body));
  // The request is sent with the full choice even though the engine then turns it down; the
  // browser copy comes in addition.
  expect(body).toMatchObject({ migration_id: 'm1', bots, choices: { gus: 'skip' } });
  // Unmounting discards the component's state, so the pressed button afterwards proves that the
  // choice was read back from storage.
  unmount();
  panel();
  expect(screen.getByRole('button', { name: 'Skip' }).getAttribute('aria-pressed')).toBe('true');
});

it('imports an export of up to 4 MB only after a preview', async () => {
  // The first import fails and later ones succeed: the one-time rejection is used up before the
  // default result set below.
  const importTeam = vi.fn().mockRejectedValueOnce(new EngineError('', 500));
  importTeam.mockResolvedValue({ bots: [{}], routines: 0, offeredSkills: 2, skipped: 1 });
  const settingsStore = { ...createStore({}), importTeam } as unknown as SettingsStore;
  render(inWorkspace(<BrowserImport />, { settingsStore }));
  const file = new File(['{}'], 'large.json');
  // The file holds two bytes, so its size is overridden with 5 × 1024 × 1024 = 5,242,880 bytes,
  // which is above the limit without building a large file.
  Object.defineProperty(file, 'size', { value: 5 * 1024 * 1024 });
  const picker = screen.getByLabelText('Choose file', { selector: 'input' });
  await act(async () => fireEvent.change(picker, { target: { files: [file] } }));
  expect(screen.getByRole('alert').textContent).toMatch(/over 4 MB/);

  // Ten agents exceed what the preview lists: it names eight and sums up the other two in one
  // line.
  const bots = Array.from({ length: 10 }, (_, index) => ({
    name: `Bot ${index}`,
    memories: ['x'],
  }));
  // Words around the JSON imitate a pasted chat answer; the panel has to find the export inside
  // it.
  const text = `Here: ${JSON.stringify({ format: 'grok-bot-export', version: 1, bots })} Done.`;
  fireEvent.change(screen.getByRole('textbox'), { target: { value: text } });
  // Entering text clears the error left by the oversized file.
  expect(screen.queryByRole('alert')).toBeNull();
  await press('Show preview');
  expect(screen.getByText('And 2 more agents.')).toBeTruthy();
  expect(importTeam).not.toHaveBeenCalled();
  await press('Import 10 agents');
  expect(screen.getByRole('alert')).toBeTruthy();
  // The same button works again without a new preview, so a failed import has not lost the parsed
  // agents.
  await press('Import 10 agents');
  expect(screen.getByRole('status').textContent).toContain(
    'Agents added: 1; routines: 0; skills awaiting review: 2; records skipped: 1.',
  );
  // The field is emptied after success, whereas the failed attempt had to keep its data.
  expect(screen.getByRole<HTMLTextAreaElement>('textbox').value).toBe('');
});
