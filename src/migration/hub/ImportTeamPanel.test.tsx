/*
 * Checks that a choice about a missing teammate survives when the server answers the team request
 * with 404. The panel is rendered twice with the same scope and migration id, and the second one
 * can know the choice only from the browser's storage.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import type { TeamGraph } from '../../engine/migration/teamGraph';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { ImportTeamPanel } from './ImportTeamPanel';
import { agent } from './testing/fakeSession';

// The choices are kept in the local storage, so one left from an earlier run would change the
// first render.
beforeEach(() => window.localStorage.clear());

const press = async (name: string | RegExp) =>
  act(async () => fireEvent.click(screen.getByRole('button', { name })));

it('remembers the choice for a missing teammate when the engine cannot store teams', async () => {
  // Gus is a member of the folder but not among the agents, and the unresolved link makes him a
  // missing teammate. His displayed name comes from the part of the note before the separator.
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
  const fetch = vi.fn(
    async (_path: string, _init: RequestInit) => new Response('', { status: 404 }),
  );
  vi.stubGlobal('fetch', fetch);
  // The name differs from that of the agent, so the row proves that the created bot's name wins.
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
  expect(screen.getByRole('listitem').textContent).toBe('OfficeAda the secondGus');
  await press('Skip');
  await press('Save the team');
  expect(screen.getByText(/^Saved in this browser/)).toBeTruthy();
  const body = JSON.parse(String(fetch.mock.calls[0]?.[1].body));
  // The request still carries the choice, although the server then rejects the team.
  expect(body).toMatchObject({ migration_id: 'm1', bots, choices: { gus: 'skip' } });
  // Unmounting drops the React state. Without it, the second render would also leave two sets of
  // buttons on the page.
  unmount();
  panel();
  expect(screen.getByRole('button', { name: 'Skip' }).getAttribute('aria-pressed')).toBe('true');
});
