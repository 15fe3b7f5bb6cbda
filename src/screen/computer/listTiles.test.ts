// @vitest-environment jsdom
import { expect, it } from 'vitest';
import type { Bot, ComputerRow } from '../../engine/records/types';
import type { SurfaceStatus } from '../../shell/engineState/types';
import { listTiles } from './listTiles';

/**
 * Holds just the fields these tests rely on, which is why the cast goes through `unknown`.
 */
const bot = { id: 'b', name: 'Mira', tasks: [], busy: false } as unknown as Bot;
const ready = { browserEngine: { kind: 'engine' } } as SurfaceStatus['config'];

/**
 * Runs `listTiles` for thread 't' and indexes the result by preset. A row belongs to bot 'b'
 * unless it names another, because its own fields are spread last. The object keeps the order of
 * insertion, so its keys also show the order of the tiles.
 */
function tilesWith(computers: Partial<ComputerRow>[], change: Partial<Bot> = {}, config = ready) {
  const rows = computers.map((row) => ({ botId: 'b', ...row }));
  const surfaceStatus = { computers: rows, config } as unknown as SurfaceStatus;
  const tiles = listTiles({ ...bot, ...change }, 't', { instances: [], surfaceStatus });
  return Object.fromEntries(tiles.map((tile) => [tile.preset, tile]));
}

it('lists the tiles of all places in a fixed order', () => {
  expect(Object.keys(tilesWith([]))).toEqual(['auto', 'cloud', 'vm', 'local', 'browser', 'chat']);
});

// The last column is tone, status and action joined by spaces. The two asleep rows differ on
// purpose: a computer of kind 'vps' counts as starting, while one of kind 'auto' is ignored until
// it is ready.
it.each([
  [
    'an own server that is ready',
    { kind: 'vps', state: 'ready' },
    'cloud',
    'ready Connected select',
  ],
  [
    'an own server that is asleep',
    { kind: 'vps', state: 'asleep' },
    'cloud',
    'pending Starting… setup',
  ],
  [
    'an automatically selected computer that is ready',
    { kind: 'auto', autoKind: 'cloud', state: 'ready' },
    'cloud',
    'ready Connected select',
  ],
  [
    'an automatically selected computer that is asleep',
    { kind: 'auto', autoKind: 'cloud', state: 'asleep' },
    'cloud',
    'setup Not connected setup',
  ],
  [
    'a computer of another kind',
    { kind: 'vps', state: 'ready' },
    'vm',
    'setup Not connected setup',
  ],
  [
    'a computer of another bot',
    { botId: 'x', kind: 'vm', state: 'ready' },
    'vm',
    'setup Not connected setup',
  ],
] as const)('shows the status of a computer: %s', (_, row, preset, shown) => {
  const tile = tilesWith([row])[preset];
  expect(`${tile?.tone} ${tile?.status} ${tile?.action}`).toBe(shown);
});

// A 'vps' row may count for one tile only. Here the bot's own setting moves it from the cloud tile
// to the private one, so the cloud tile must lose it.
it('shows a connected server as the private computer when the bot is set to it', () => {
  const { vm, cloud } = tilesWith([{ kind: 'vps', state: 'ready' }], { computer: 'vm' });
  expect([vm?.status, cloud?.status]).toEqual(['Connected', 'Not connected']);
});

// Without a surface status there are no rows at all, so 'Connected' can only come from the known
// cloud computer.
it('offers a computer of the account that the bot does not use yet', () => {
  const cloud = { text: 'Online', tone: 'green', status: 'online', label: 'Attic' };
  const known = { cloud, local: null };
  const tiles = listTiles(bot, 't', { instances: [], surfaceStatus: null }, known);
  expect(tiles.find(({ preset }) => preset === 'cloud')).toMatchObject({
    title: 'Cloud computer',
    status: 'Connected',
    action: 'select',
  });
});

// A tile that leads to setup gets no refusal reason, so `reason` stays null for the missing
// browser. In the second case the thread's task is bound to 'local', and both selectable tiles
// must carry the refusal text.
it('blocks the browser tile without Chrome, and explains why a pinned thread cannot switch', () => {
  const missing = tilesWith([], {}, { browserEngine: { noChrome: true } } as never).browser;
  expect(missing).toMatchObject({ tone: 'blocked', action: 'setup', reason: null });
  const pinned = tilesWith([], { tasks: [{ threadId: 't', surface: 'local' }] } as never);
  expect(pinned.chat?.reason).toMatch(/pinned/);
  expect(pinned.browser?.reason).toMatch(/pinned/);
});

// Either being on a Mac or knowing a local computer is enough for the Mac title. The empty object
// suffices as a computer because only its presence is checked.
it.each([
  ['on a Mac', true, null, 'This Mac'],
  ['elsewhere with a connected Mac', false, {}, 'This Mac'],
  ['elsewhere without a Mac', false, null, 'This computer'],
])('speaks of a Mac only if there is one: %s', (_, isOnMac, mac, title) => {
  const known = { cloud: null, local: mac as never };
  const tiles = listTiles(bot, 't', { instances: [], surfaceStatus: null }, known, isOnMac);
  expect(tiles.find(({ preset }) => preset === 'local')?.title).toBe(title);
});
