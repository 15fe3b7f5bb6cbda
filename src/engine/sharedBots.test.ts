// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { deviceStorage } from './deviceStorage';
import { normalizeLease } from './records/lease';
import { hasSharedBot, isSharedBot, readSharedBots, sharedBotsKey } from './sharedBots';

// Stored bots would otherwise carry over into the next test.
beforeEach(() => deviceStorage.remove(sharedBotsKey));

it('returns the same object until the stored text changes', () => {
  deviceStorage.write(sharedBotsKey, '{"a": {"kind": "gift"}, "b": null}');
  const bots = readSharedBots();
  expect(bots).toEqual({ a: { kind: 'gift' }, b: null });
  // toBe compares identity: an equal object, parsed again, would fail here.
  expect(readSharedBots()).toBe(bots);
  // 'b' is stored as null and 'toString' is merely inherited, so neither counts as shared.
  expect([hasSharedBot('a'), hasSharedBot('b'), hasSharedBot('toString')]).toEqual([
    true,
    false,
    false,
  ]);
  deviceStorage.write(sharedBotsKey, '{"c": {}}');
  expect(readSharedBots()).toEqual({ c: {} });
});

it.each([['[1]'], ['"text"'], ['null'], ['{broken']])(
  'reads the stored text %s as no shared bots',
  (text) => {
    deviceStorage.write(sharedBotsKey, text);
    expect(readSharedBots()).toEqual({});
    // Unusable text must also give the same object on repeated reads.
    expect(readSharedBots()).toBe(readSharedBots());
  },
);

it('returns no shared bots when the storage is blocked', () => {
  vi.spyOn(Storage.prototype, 'getItem').mockImplementation(() => {
    throw new Error('blocked');
  });
  expect(readSharedBots()).toEqual({});
});

it.each([
  ['yes if it has a lease', 'b', normalizeLease({}), true],
  ['yes if this device remembers it', 'a', undefined, true],
  ['no if the engine has removed the lease', 'a', null, false],
  ['no if nothing is known', 'b', undefined, false],
])('checks whether a bot is shared: %s', (_, id, shared, isShared) => {
  // Only 'a' is remembered on the device, so 'b' can be shared only through its lease.
  deviceStorage.write(sharedBotsKey, '{"a": {"kind": "gift"}}');
  // The field is left out when undefined: a missing lease lets the stored entry decide, while null
  // overrules it.
  expect(isSharedBot({ id, ...(shared !== undefined && { shared }) })).toBe(isShared);
});
