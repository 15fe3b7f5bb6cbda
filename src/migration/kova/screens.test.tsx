import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createStore } from '../../engine/store';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import type { SettingsStore } from '../../shell/stores/types';
import { agent, card, createDocument } from '../hub/testing/fakeSession';
import { KovaImportModal } from './KovaImportModal';
import { KovaSyncCentre } from './KovaSyncCentre';
import { ShadowCutoverPanel } from './ShadowCutoverPanel';

type Reply = (body: Record<string, string>) => [status: number, body: object];
/** The responses of the engine, by the last part of the path. */
let replies: Record<string, Reply> = {};
let requests: [path: string, body: Record<string, unknown>][] = [];

beforeEach(() => {
  requests = [];
  vi.stubGlobal('fetch', async (path: string, { body }: { body: string }) => {
    const sent = JSON.parse(body);
    requests.push([path.replace('/api/tolva-migration', ''), sent]);
    const name = Object.keys(replies).find((end) => path.endsWith(end));
    const [status, answer] = name ? (replies[name] as Reply)(sent) : [404, {}];
    return new Response(JSON.stringify(answer), { status });
  });
});
afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});

const press = (name: string | RegExp) =>
  act(async () => fireEvent.click(screen.getByRole('button', { name })));
const countRequests = (path: string) => requests.filter(([one]) => one === path).length;

const bots = ['Ada', 'Ben', 'Cleo'].map((name) => ({ id: name.toLowerCase(), name }));
const waiting = { stage: 'imported_paused', paused_routines_count: 1 };
const active = { shadow_cutover: { stage: 'active_in_tolva' }, activated_routines: [{}] };

async function openMove(found: object[] = bots) {
  replies['/discover'] = () => [200, { bots: found }];
  replies['/preview'] = () => [
    200,
    createDocument(bots.map(({ name }) => agent(name, [card(name)]))),
  ];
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
  const fails = new Set(['ada', 'ben', 'cleo']);
  replies = {
    '/apply': ({ source_agent_id: id, target_bot_id: bot_id }) =>
      fails.has(String(id)) ? [409, { code: 'SOURCE_BUSY' }] : [200, { bot_id, passport_saved: 1 }],
  };
  const [ada, ...others] = bots;
  const importTeam = await openMove([{ ...ada, already_imported_bot_id: 'old-ada' }, ...others]);
  fireEvent.click(screen.getByRole('radio', { name: 'Whole team at once' }));
  await press('Show what will move');
  fireEvent.click(screen.getByRole('switch', { name: 'Keep «Note Ben»' }));
  const memory = screen.getByRole('switch', { name: "Bring the team's shared memory" });
  await act(async () => fireEvent.click(memory));
  expect(requests.at(-1)).toMatchObject(['/preview', { include_team_memory: false }]);
  await press('Move: 3');
  expect(screen.getByRole('alert').textContent).toMatch(/Kova is busy/);

  fails.delete('ada');
  fails.delete('cleo');
  await press('Move: 3');
  expect(screen.getByText(/^Moved: 2. Not finished: 1/)).toBeTruthy();
  fails.clear();
  await press('Move: Ben');
  expect(screen.queryByText(/Not finished/)).toBeNull();
  expect(importTeam).toHaveBeenCalledTimes(1);
  expect(importTeam.mock.calls[0]?.[0].package.agents.map(({ name }) => name)).toEqual([
    ...['Ben', 'Cleo'],
  ]);
  const targets = requests.flatMap(([path, body]) =>
    path === '/apply' ? [body.target_bot_id] : [],
  );
  expect(targets).toEqual([
    ...['old-ada', 'new-Ben', 'new-Cleo', 'old-ada', 'new-Ben', 'new-Cleo', 'new-Ben'],
  ]);
  expect(requests.findLast(([path]) => path === '/apply')?.[1].passport_toggles).toEqual({
    Ben: false,
  });
});

it('does not allow moving the example team', async () => {
  await openMove();
  replies = {};
  await press('Search again');
  expect(screen.getByText(/This is an example team/)).toBeTruthy();
  const next = screen.getByRole<HTMLButtonElement>('button', { name: 'Show what will move' });
  expect(next.disabled).toBe(true);
});

it('clears an automatic pause confirmation when Kova resumes, but keeps a manual one', async () => {
  let paused = true;
  replies = {
    '/cutover-status': () => [200, { source_paused_detected: paused }],
    '/shadow-activate': () => [200, active],
  };
  const panel = (
    <ShadowCutoverPanel
      {...{ botId: 'x', botName: 'Ada', sourceBotId: 'ada', shadow: undefined, pausedCount: 1 }}
    />
  );
  await act(async () => render(inWorkspace(panel)));
  expect(screen.queryByRole('checkbox')).toBeNull();

  // The schedules were resumed in Kova. The click detects this and activates nothing.
  paused = false;
  await press('Turn on in Tolva');
  expect(countRequests('/shadow-activate')).toBe(0);
  const tick = () => screen.getByRole<HTMLInputElement>('checkbox');
  expect(tick().checked).toBe(false);

  fireEvent.click(tick());
  await act(async () => fireEvent.focus(window));
  expect(tick().checked).toBe(true);
  await press('Turn on work in Tolva');
  expect(screen.getByText('On in Tolva · schedules started: 1')).toBeTruthy();
});

it('continues with the other bots when the sync of one bot fails', async () => {
  const moved = bots.map((bot) => ({
    ...bot,
    ...{ section: 'Sales', routines_count: 1, shadow_cutover: waiting },
    already_imported_bot_id: `bot-${bot.id}`,
  }));
  replies = {
    '/discover': () => [200, { bots: [...moved, { id: 'dora' }] }],
    '/sync-incremental': ({ source_bot_id }) =>
      source_bot_id === 'ben' ? [500, {}] : [200, { archive: { added: 2 } }],
    '/cutover-status': () => [200, { source_paused_detected: true }],
    '/shadow-activate': () => [200, active],
  };
  await act(async () => render(inWorkspace(<KovaSyncCentre />)));
  expect(screen.queryByText('dora')).toBeNull();
  await press('Bring new messages for all');
  expect(screen.getByText(/^Done for 2 of 3 bots/)).toBeTruthy();

  expect(screen.getByText('Ada, Ben, Cleo')).toBeTruthy();
  const row = () => screen.getAllByRole('listitem')[0] as HTMLElement;
  await act(async () => fireEvent.click(within(row()).getByRole('button', { name: 'Open' })));
  await press('Turn on in Tolva');
  expect(row().textContent).toContain('Running in Tolva');
  expect(screen.getByText('Ben, Cleo')).toBeTruthy();
});

it('reports an outdated vault preview, and a vault that cannot be moved on this device', async () => {
  const login = { id: 'l', site: 'shop.example', needed_by_migrated_bots: true };
  replies = {
    'openkova/discover': () => [200, {}],
    'vault/discover': () => [
      200,
      { ok: true, preview_token: 't', vault_found: true, logins: [login] },
    ],
    'vault/transfer': () => [409, { code: 'INVALID_PREVIEW_TOKEN' }],
  };
  await act(async () => render(inWorkspace(<KovaSyncCentre />)));
  await press(/^Transfer passwords/);
  await press('Show what can be moved');
  await press('Transfer selected (1) to the Tolva vault');
  expect(screen.getByRole('alert').textContent).toMatch(/out of date/);
  replies = {};
  await press('Look again');
  expect(screen.getByText('Available only in Tolva Local on a computer')).toBeTruthy();
  expect(screen.queryByRole('textbox')).toBeNull();
});

it('refers a device without full rights to another device, not to the sign-in', async () => {
  const refuse: Reply = () => [403, { code: 'not_allowed' }];
  replies = { 'openkova/discover': refuse, 'vault/discover': refuse };
  await act(async () => render(inWorkspace(<KovaSyncCentre />)));
  await press(/^Transfer passwords/);
  await press('Show what can be moved');
  expect(screen.getAllByText(/on a device with full rights/)).toHaveLength(2);
  expect(screen.getByText(/^Could not load the list/)).toBeTruthy();
});
