/*
 * Feeds incomplete, wrong and oversized answers to the normalizers and checks what the rest of the
 * app would get. Most expected values are built-in ones, because a field that can't be read falls
 * back to the built-in setup. The home IP cases also pass the normalized state on to
 * describeLayer, so they cover both steps together.
 */
import { describe, expect, it, test } from 'vitest';
import { BUILTIN_PACKAGE_IDS, BUILTIN_PACKAGES } from '../../engine/computers/builtinPackages';
import { describeLayer } from './describeLayer';
import {
  normalizePackageList,
  normalizePackageStatus,
  normalizeSnapshots,
  type PackageLayerStatus,
} from './packageRecords';

/**
 * The order of these ids is the order that the normalized list must follow.
 */
const [founder, concierge, backOffice] = BUILTIN_PACKAGE_IDS;

const builtInTitle = BUILTIN_PACKAGES[0]?.title;

describe('the list of setups', () => {
  it('has a fixed order, ignores unknown setups and is never empty', () => {
    const sent = [
      { packageId: backOffice },
      { packageId: founder, title: 'First' },
      { packageId: founder, title: 'Second' },
      { packageId: 'unheard-of' },
    ];
    // The answer has backOffice first and founder twice. The built-in order puts founder back in
    // front, and the first of its two entries wins.
    const list = normalizePackageList({ packages: sent });
    expect(list.map(({ packageId }) => packageId)).toEqual([founder, backOffice]);
    expect(list[0]?.title.en).toBe('First');
    expect(normalizePackageList([{ packageId: 'unheard-of' }])).toHaveLength(3);
  });

  // A Russian title leaves the English one built in, but an English title also fills in Russian.
  // The last two rows test the limit: 400 characters with the spaces are accepted and trimmed to
  // 398, while 401 are rejected as a whole and not cut.
  test.each([
    [{ ru: 'Имя' }, { ru: 'Имя', en: builtInTitle?.en }],
    [{ en: 'Name' }, { ru: 'Name', en: 'Name' }],
    [` ${'x'.repeat(398)} `, { ru: 'x'.repeat(398), en: 'x'.repeat(398) }],
    ['x'.repeat(401), builtInTitle],
  ])('reads the title %j', (title, shown) => {
    expect(normalizePackageList([{ packageId: founder, title }])[0]?.title).toEqual(shown);
  });

  it('completes the first steps with built-in values', () => {
    // The step without an id is dropped, yet "c" still takes its English text from the third
    // built-in step, because fallbacks go by the position in the answer. The minutes 0.2 and 42
    // are clamped to 1 and 10, and done must be true itself, so 1 doesn't count.
    const wowChecklist = [
      { id: 'a', action: 'explode', estimatedMin: 0.2 },
      { text: 'Without an id' },
      { id: 'c', ru: 'Шаг', action: 'none', estimatedMin: 42, done: 1 },
    ];
    const [one] = normalizePackageList([{ packageId: founder, wowChecklist, routines: [{}] }]);
    expect(one?.wowChecklist).toEqual([
      {
        id: 'a',
        text: BUILTIN_PACKAGES[0]?.wowChecklist[0]?.text,
        action: 'connect_apps',
        estimatedMin: 1,
        done: false,
      },
      {
        id: 'c',
        text: { ru: 'Шаг', en: 'Open the briefs folder' },
        action: 'none',
        estimatedMin: 10,
        done: false,
      },
    ]);
    // The only routine sent has no readable name, so the built-in routines are used.
    expect(one?.routines).toHaveLength(4);
  });
});

describe('the state of a setup', () => {
  // Collects the distinct statuses, so a result with one entry proves that all layers share it.
  const layersOf = (answer: unknown) => [
    ...new Set(normalizePackageStatus(answer).layers.map(({ status }) => status)),
  ];

  it('is completed with defaults when fields are missing', () => {
    expect(normalizePackageStatus({ packageId: concierge })).toMatchObject({
      status: 'applying',
      progressPct: 0,
      networkMode: 'server_ip',
      wowChecklist: [{ id: 'add_watch' }, { id: 'open_screen' }, { id: 'open_files' }],
    });
    expect(layersOf({ packageId: concierge })).toEqual(['pending']);
    expect(normalizePackageStatus(null)).toMatchObject({ status: 'none', wowChecklist: [] });
    expect(normalizePackageStatus({ packageId: 'unheard-of' }).status).toBe('none');
    expect(normalizePackageStatus({ status: 'ready' }).progressPct).toBe(100);
    expect(layersOf({ status: 'ready' })).toEqual(['ready']);
  });

  // Fractions are rounded and numbers are clamped to 0–100. A numeric string isn't a number, so it
  // gives the default of 0.
  test.each([
    [99.5, 100],
    [-4, 0],
    ['50', 0],
  ])('reads the progress %j as %i', (progressPct, shown) => {
    expect(normalizePackageStatus({ packageId: founder, progressPct }).progressPct).toBe(shown);
  });

  test.each<[string, PackageLayerStatus, string, string]>([
    ['tier_a', 'ready', 'tailscale_exit', 'Not available on this computer'],
    ['tier_b_kvm', 'ready', 'server_ip', 'Can be turned on'],
    ['tier_b_kvm', 'off', 'tailscale_exit', 'Can be turned on'],
    ['tier_b_kvm', 'ready', 'tailscale_exit', 'Done'],
    ['tier_b_kvm', 'error', 'server_ip', 'Didn’t work'],
  ])(
    'describes the home IP on %s with the status %s and the network mode %s: %s',
    (tier, layer, networkMode, text) => {
      // The layer is passed separately from the state, which lets each row combine a layer status
      // with a network mode that disagrees with it.
      const state = normalizePackageStatus({ tier, networkMode });
      const home = { id: 'tailscale_exit', status: layer } as const;
      expect(describeLayer(home, state, { type: 'cloud_computer' }).text).toBe(text);
    },
  );
});

it('keeps the snapshots of the last week, newest first', () => {
  const now = Date.parse('2026-03-10T12:00:00Z');
  const ago = (hours: number) => now - hours * 3_600_000;
  // Only the first and third entries survive. 168.5 hours is within the limit of 169, but 170 is
  // not; two minutes ahead exceeds the allowed one minute; and the last two ids are not safe. The
  // prefix of "pre-rollback-1" outweighs its kind "daily".
  const snapshots = [
    { snapshotId: 'week', createdAt: ago(168.5) },
    { snapshotId: 'older', createdAt: ago(170) },
    { snapshotId: 'pre-rollback-1', createdAt: '2026-03-10T11:00:00Z', kind: 'daily' },
    { snapshotId: 'future', createdAt: now + 120_000 },
    { snapshotId: 'a/b', createdAt: now },
    { snapshotId: '..', createdAt: now },
  ];
  expect(normalizeSnapshots({ snapshots }, now)).toEqual([
    { snapshotId: 'pre-rollback-1', createdAt: ago(1), kind: 'pre_rollback' },
    { snapshotId: 'week', createdAt: ago(168.5), kind: 'daily' },
  ]);
});
