// @vitest-environment jsdom
import { expect, it } from 'vitest';
import type { EngineConfig } from '../../engine/records/providerTypes';
import type { Bot, ComputerRow, Thread } from '../../engine/records/types';
import { getWorkPlaces, type WorkPlacesInput } from './workPlaces';

const withBrowser = { browserEngine: { kind: 'engine', myChrome: false } } as EngineConfig;

/**
 * Builds the input for bot "b" with thread "t". config and row are taken out of changes because
 * they belong inside status, while the remaining changes replace whole input fields. Without a row
 * the engine reports no computer; a given row counts as ready unless it sets its own state.
 */
function listPlaces(
  bot: Partial<Bot> = {},
  thread: Partial<Thread> = {},
  changes: Partial<WorkPlacesInput> & { config?: EngineConfig; row?: Partial<ComputerRow> } = {},
) {
  const { config = withBrowser, row, ...rest } = changes;
  const computers = row ? [{ botId: 'b', state: 'ready', ...row } as ComputerRow] : [];
  return getWorkPlaces({
    bot: { id: 'b', tasks: [{ threadId: 't', ...thread }], ...bot } as Bot,
    threadId: 't',
    scope: 'bot',
    instances: [],
    status: { config, computers, checkedAt: 0 } as unknown as WorkPlacesInput['status'],
    computers: { cloud: null, local: null },
    isNotMac: false,
    showsAbsentComputer: true,
    ...rest,
  });
}

it('offers all places for a bot, but only some of them for a thread', () => {
  expect(listPlaces().listed).toEqual(['chat', 'browser', 'cloud', 'local', 'auto']);
  expect(listPlaces({}, {}, { scope: 'thread' }).listed).toEqual(['browser', 'local', 'auto']);
  // With no Mac available, this setting drops "local" from the list. It stays listed when it is
  // the current place, so the selection never disappears from the picker, though isComputerHidden
  // is still true.
  const nowhere = { showsAbsentComputer: false };
  expect(listPlaces({}, {}, nowhere).listed).toEqual(['chat', 'browser', 'cloud', 'auto']);
  expect(listPlaces({ computer: 'local' }, {}, nowhere)).toMatchObject({
    listed: ['chat', 'browser', 'cloud', 'local', 'auto'],
    isComputerHidden: true,
  });
});

it('treats a connected server as a ready cloud computer', () => {
  // "cloud" has no entry of its own in the readiness lookup, so the row decides, and its kind
  // "vps" is first mapped to "cloud".
  const row = { kind: 'vps', name: 'Attic' } as const;
  expect(listPlaces({ computer: 'cloud' }, {}, { row }).isReady).toBe(true);
});

it('uses the place chosen for the thread itself, not one inherited from its bot', () => {
  const bot = { computer: 'off' } as const;
  const own = listPlaces(bot, { surface: 'browser' }, { scope: 'thread' });
  expect(own).toMatchObject({ current: 'browser', isPinned: true, ownMode: null, isReady: true });
  // The same surface with the source "auto" is not a choice of the thread, so the thread falls
  // back to "auto". In the bot's scope the thread's surface is ignored and "off" gives "chat".
  const taken = { surface: 'browser', surfaceSource: 'auto' } as const;
  expect(listPlaces(bot, taken, { scope: 'thread' })).toMatchObject({
    current: 'auto',
    isPinned: false,
  });
  expect(listPlaces(bot, taken).current).toBe('chat');
  // Once a thread has its own place, all five places are refused in the bot's scope.
  expect(Object.values(listPlaces(bot, { surface: 'browser' }).refusals)).not.toContain(null);
});

it('reports what is missing, and asks for macOS permissions only if a Mac is possible', () => {
  const config = { browserEngine: { kind: 'unavailable' } } as EngineConfig;
  const outside = listPlaces({}, {}, { config });
  expect(outside).toMatchObject({ hasNoBrowser: true, needsPermissions: true, isReady: false });
  // With neither browser nor Mac available, "auto" is not ready but can still be chosen. That is
  // why available is true while the state is "unknown".
  expect(outside.readiness.auto).toMatchObject({ state: 'unknown', available: true });
  expect(listPlaces({}, {}, { isNotMac: true }).needsPermissions).toBe(false);
  // The row's kind is "auto", so autoKind tells which computer it really is.
  const ready = listPlaces({ computer: 'local' }, {}, { row: { kind: 'auto', autoKind: 'local' } });
  expect(ready).toMatchObject({ isReady: true, needsPermissions: false });
  expect(listPlaces({ computer: 'cloud' }, {}, { row: { kind: 'cloud' } }).isReady).toBe(true);
});
