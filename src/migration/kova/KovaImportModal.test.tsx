/*
 * Drives the import window through its buttons and switches against a fake engine, and checks the
 * requests that reach that engine. `openMove` prepares the replies for search and preview, renders
 * the window and returns the `importTeam` mock, whose calls show which bots were newly created.
 * One test repeats a move through partial failures, the other covers the example team.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { createStore } from '../../engine/store';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import type { SettingsStore } from '../../shell/stores/types';
import { agent, card, createDocument } from '../hub/testing/fakeSession';
import { KovaImportModal } from './KovaImportModal';
import { kovaEngine, stubKovaEngine } from './testing/kovaEngine';

beforeEach(stubKovaEngine);

/**
 * The async `act` lets the promises started by the click settle before the test reads the screen.
 */
const press = (name: string | RegExp) =>
  act(async () => fireEvent.click(screen.getByRole('button', { name })));

const bots = ['Ada', 'Ben', 'Cleo'].map((name) => ({ id: name.toLowerCase(), name }));

/**
 * Adds its replies to the current `replies` object, so a test that assigns a whole new object has
 * to do so before this call. The preview returns the same three agents whatever was selected.
 */
async function openMove(found: object[] = bots) {
  kovaEngine.replies['/discover'] = () => [200, { bots: found }];
  kovaEngine.replies['/preview'] = () => [
    200,
    createDocument(bots.map(({ name }) => agent(name, [card(name)]))),
  ];
  // Derives each new id from the name, as in `new-Ben`, so the targets of later requests can be
  // predicted.
  const importTeam = vi.fn(async (team: { package: { agents: { name: string }[] } }) => ({
    bots: team.package.agents.map(({ name }) => ({ id: `new-${name}`, name })),
  }));
  const settingsStore = {
    ...createStore({ mcpServers: [] }),
    loadMcpServers: vi.fn(async () => []),
    importTeam,
  } as unknown as SettingsStore;
  const modal = <KovaImportModal onBack={() => {}} onClose={() => {}} onImported={() => {}} />;
  await act(async () => render(inWorkspace(modal, { settingsStore })));
  return importTeam;
}

it('creates no duplicate bots when a move is repeated after failures', async () => {
  // The bots whose `/apply` request is refused. The test removes ids between attempts to let
  // single bots succeed.
  const fails = new Set(['ada', 'ben', 'cleo']);
  kovaEngine.replies = {
    '/apply': ({ source_agent_id: id, target_bot_id: bot_id }) =>
      fails.has(String(id)) ? [409, { code: 'SOURCE_BUSY' }] : [200, { bot_id, passport_saved: 1 }],
  };
  const [ada, ...others] = bots;
  // Only Ada has a Tolva bot already, so her import must reuse `old-ada` while Ben and Cleo need
  // new bots.
  const importTeam = await openMove([{ ...ada, already_imported_bot_id: 'old-ada' }, ...others]);
  fireEvent.click(screen.getByRole('radio', { name: 'Whole team at once' }));
  await press('Show what will move');
  fireEvent.click(screen.getByRole('switch', { name: 'Keep «Note Ben»' }));
  const memory = screen.getByRole('switch', { name: "Bring the team's shared memory" });
  await act(async () => fireEvent.click(memory));
  // Switching the team memory requests a new preview. Ben's card was switched off before that, and
  // the last assertion shows that this choice survives the new preview.
  expect(kovaEngine.requests.at(-1)).toMatchObject(['/preview', { include_team_memory: false }]);
  await press('Move: 3');
  expect(screen.getByRole('alert').textContent).toMatch(/Kova is busy/);

  // Ada and Cleo now succeed and Ben still fails, which gives 2 moved and 1 not finished.
  fails.delete('ada');
  fails.delete('cleo');
  await press('Move: 3');
  expect(screen.getByText(/^Moved: 2. Not finished: 1/)).toBeTruthy();
  fails.clear();
  await press('Move: Ben');
  expect(screen.queryByText(/Not finished/)).toBeNull();
  // Three attempts create bots just once; the repeats reuse the ids from the first attempt.
  expect(importTeam).toHaveBeenCalledTimes(1);
  expect(importTeam.mock.calls[0]?.[0].package.agents.map(({ name }) => name)).toEqual([
    ...['Ben', 'Cleo'],
  ]);
  const targets = kovaEngine.requests.flatMap(([path, body]) =>
    path === '/apply' ? [body.target_bot_id] : [],
  );
  // Three requests in the first attempt, three in the second and one for Ben in the third make
  // seven, and each bot keeps its target throughout.
  expect(targets).toEqual([
    ...['old-ada', 'new-Ben', 'new-Cleo', 'old-ada', 'new-Ben', 'new-Cleo', 'new-Ben'],
  ]);
  expect(kovaEngine.requests.findLast(([path]) => path === '/apply')?.[1].passport_toggles).toEqual(
    {
      Ben: false,
    },
  );
});

it('does not allow moving the example team', async () => {
  await openMove();
  // Without any replies the next search ends in the example team, which replaces the bots found
  // before.
  kovaEngine.replies = {};
  await press('Search again');
  expect(screen.getByText(/This is an example team/)).toBeTruthy();
  const next = screen.getByRole<HTMLButtonElement>('button', { name: 'Show what will move' });
  expect(next.disabled).toBe(true);
});
