/*
 * Turns answers of unknown shape into typed package, status and snapshot records, filling gaps
 * from the built-in packages. The readers take `unknown` and fall back field by field, so one
 * malformed field costs only itself, while an entry whose id is not accepted is dropped whole.
 * Small readers for texts, numbers and checklist steps feed `normalizePackage` and
 * `normalizePackageStatus`, which look up the built-in package first because its values are the
 * fallbacks. No state is kept between calls.
 */
import {
  BUILTIN_PACKAGE_IDS,
  BUILTIN_PACKAGES,
  type ComputerPackage,
  checklistActions,
  findPackage,
  type LocalizedText,
  PACKAGE_LAYER_IDS,
  type PackageChecklistItem,
  type PackageId,
  type PackageLayerId,
} from '../../engine/computers/builtinPackages';
import {
  asList,
  asRecord,
  asTrue,
  collect,
  isNumber,
  isRecord,
  oneOf,
  parseTimestamp,
} from '../../engine/records/coerce';
import { type ComputerRecord, clampText, isSafeId } from '../core/records';

const MOST_TEXT = 400;
const MOST_ROUTINES = 6;
const MOST_STEPS = 5;

/** One text speaks both languages; a Russian one beside a missing English one does not. */
export function readLocalizedText(value: unknown, fallback: LocalizedText): LocalizedText {
  const whole = clampText(value, MOST_TEXT);
  // A plain text that comes out empty falls through to the language fields, and from there to the
  // fallback.
  if (whole) return { ru: whole, en: whole };
  const { ru, en } = asRecord(value);
  // Read ahead of the result because it also stands in for a missing Russian text: `{ en: 'Mail'
  // }` gives "Mail" in both languages.
  const english = clampText(en, MOST_TEXT);
  return {
    ru: clampText(ru, MOST_TEXT) ?? english ?? fallback.ru,
    en: english ?? fallback.en,
  };
}

/**
 * Rounds first and clamps second, so the result stays within the bounds: for 1 to 10, 0.4 becomes
 * 0 and then 1, and 12.7 becomes 13 and then 10. The fallback is returned as it is, so callers
 * must pass one within the range.
 */
const readWhole = (value: unknown, least: number, most: number, fallback: number): number =>
  isNumber(value) ? Math.min(Math.max(Math.round(value), least), most) : fallback;

export function normalizeChecklistItem(
  value: unknown,
  fallback?: PackageChecklistItem,
): PackageChecklistItem | null {
  // The texts may sit under `text` or directly on the item as `ru` and `en`. With no built-in step
  // to lean on, the id itself becomes the visible text.
  const raw = asRecord(value);
  const { id } = raw;
  if (!isSafeId(id)) return null;
  return {
    id,
    text: readLocalizedText(raw.text ?? raw, fallback?.text ?? { ru: id, en: id }),
    action: oneOf(raw.action, checklistActions) ?? fallback?.action ?? 'none',
    estimatedMin: readWhole(raw.estimatedMin, 1, 10, fallback?.estimatedMin ?? 1),
    done: asTrue(raw.done),
  };
}

/**
 * Pairs each sent step with the built-in step at the same position, not the same id. The pairing
 * comes before the filter, so a dropped step does not shift the fallbacks of those after it, and
 * the limit comes last, so invalid steps do not use up the five places.
 */
function readChecklist(value: unknown, known: ComputerPackage | undefined): PackageChecklistItem[] {
  return asList(value)
    .map((item, index) => normalizeChecklistItem(item, known?.wowChecklist[index]))
    .filter((item) => item !== null)
    .slice(0, MOST_STEPS);
}

function readRoutine(value: unknown): LocalizedText | null {
  // Empty fallbacks make a routine without any text recognisable below; a text in one language is
  // enough to keep it.
  const routine = readLocalizedText(asRecord(value).name ?? value, { ru: '', en: '' });
  return routine.ru || routine.en ? routine : null;
}

export function normalizePackage(value: unknown): ComputerPackage | null {
  const raw = asRecord(value);
  const known = BUILTIN_PACKAGES.find(({ packageId }) => packageId === raw.packageId);
  // Without a built-in counterpart there would be nothing to fill the gaps from, so an unknown id
  // gives no package. An empty routine list or checklist is replaced by the built-in one.
  if (!known) return null;
  const routines = collect(raw.routines, readRoutine, MOST_ROUTINES);
  const wowChecklist = readChecklist(raw.wowChecklist, known);
  return {
    packageId: known.packageId,
    version: clampText(raw.version, 24) ?? known.version,
    title: readLocalizedText(raw.title, known.title),
    tagline: readLocalizedText(raw.tagline, known.tagline),
    forWhom: readLocalizedText(raw.forWhom, known.forWhom),
    wow: readLocalizedText(raw.wow, known.wow),
    routines: routines.length > 0 ? routines : known.routines,
    wowChecklist: wowChecklist.length > 0 ? wowChecklist : known.wowChecklist,
  };
}

/**
 * Accepts both a bare array and an object that holds the array under `field`.
 */
const listOf = (answer: unknown, field: string): unknown =>
  Array.isArray(answer) ? answer : asRecord(answer)[field];

/** Always in the same order, and never empty. */
export function normalizePackageList(answer: unknown): readonly ComputerPackage[] {
  const sent = collect(listOf(answer, 'packages'), normalizePackage);
  // Walking the built-in ids, not the answer, fixes the order and leaves one package per id: of
  // two with the same id, the first sent wins.
  const known = collect(BUILTIN_PACKAGE_IDS, (id) =>
    sent.find(({ packageId }) => packageId === id),
  );
  return known.length > 0 ? known : BUILTIN_PACKAGES;
}

/**
 * Serves both as the list checked at run time and as the source of the type, so the two cannot
 * drift apart.
 */
const layerStatuses = ['ready', 'applying', 'pending', 'off', 'error'] as const;
export type PackageLayerStatus = (typeof layerStatuses)[number];

export interface PackageLayer {
  id: PackageLayerId;
  status: PackageLayerStatus;
}

const tiers = ['tier_a', 'tier_b_kvm', 'byo_vps'] as const;
export type ComputerTier = (typeof tiers)[number];

/** Whether websites see the address of the user's home or that of the server. */
export type NetworkMode = 'tailscale_exit' | 'server_ip';

/** The routine that the spend guard has stopped. */
export interface PausedRoutine {
  routineId: string;
  name: LocalizedText;
}

export interface PackageStatus {
  packageId: PackageId | null;
  status: 'applying' | 'ready' | 'failed' | 'none';
  progressPct: number;
  tier: ComputerTier | null;
  layers: PackageLayer[];
  wowChecklist: readonly PackageChecklistItem[];
  pausedRoutine: PausedRoutine | null;
  networkMode: NetworkMode;
}

function readPausedRoutine(value: unknown): PausedRoutine | null {
  const { routineId, name } = asRecord(value);
  // Without a valid id the status reports no paused routine at all, whereas a missing name only
  // gets a general one.
  if (!isSafeId(routineId)) return null;
  return { routineId, name: readLocalizedText(name, { ru: 'Одна рутина', en: 'One routine' }) };
}

/**
 * Anything but the exact value counts as the server's address.
 */
export const readNetworkMode = (value: unknown): NetworkMode =>
  value === 'tailscale_exit' ? 'tailscale_exit' : 'server_ip';

/**
 * Unlike in `normalizePackage`, a checklist sent as an empty array stays empty here; the built-in
 * steps appear only when no array was sent.
 */
export function normalizePackageStatus(answer: unknown): PackageStatus {
  const raw = asRecord(answer);
  const packageId = oneOf(raw.packageId, BUILTIN_PACKAGE_IDS) ?? null;
  const known = findPackage(packageId);
  // A known package with a missing or unrecognised status counts as still being installed, and
  // `usePackageStatus` keeps polling on that value. Without a package the same gap means "none".
  const status =
    oneOf(raw.status, ['applying', 'ready', 'failed'] as const) ??
    (packageId ? 'applying' : 'none');
  const isReady = status === 'ready';
  // Entries that are not records go first, because the search below reads `id` from each one.
  const sentLayers = asList(raw.layers).filter(isRecord);
  return {
    packageId,
    status,
    progressPct: readWhole(raw.progressPct, 0, 100, isReady ? 100 : 0),
    tier: oneOf(raw.tier, tiers) ?? null,
    layers: PACKAGE_LAYER_IDS.map((id) => {
      // Each built-in layer gets a row in a fixed order, and sent layers with other ids are
      // ignored. In a ready package an unreported layer counts as ready, otherwise as pending.
      const sent = sentLayers.find((layer) => layer.id === id);
      return { id, status: oneOf(sent?.status, layerStatuses) ?? (isReady ? 'ready' : 'pending') };
    }),
    wowChecklist: Array.isArray(raw.wowChecklist)
      ? readChecklist(raw.wowChecklist, known)
      : (known?.wowChecklist ?? []),
    pausedRoutine: readPausedRoutine(raw.pausedRoutine),
    networkMode: readNetworkMode(raw.networkMode),
  };
}

/** Whether websites can be shown the user's home address from this computer. */
export function homeIpAvailable(
  { type }: Pick<ComputerRecord, 'type'>,
  tier: ComputerTier | null,
): boolean {
  // An unknown tier (null) does not rule out a cloud computer; only `tier_a` does.
  return type === 'byo_vps' || (type === 'cloud_computer' && tier !== 'tier_a');
}

/** A copy of a computer. That of the state before a restore is kept as well. */
export interface PackageSnapshot {
  snapshotId: string;
  createdAt: number;
  kind: 'daily' | 'pre_rollback';
}

const HOUR = 3_600_000;

/** The copies of the last seven days, newest first. */
export function normalizeSnapshots(answer: unknown, now = Date.now()): PackageSnapshot[] {
  const snapshots = collect(listOf(answer, 'snapshots'), (value): PackageSnapshot | null => {
    const { snapshotId, createdAt, kind } = asRecord(value);
    const at = parseTimestamp(createdAt);
    // An hour of grace, and a minute for clocks that differ.
    if (!isSafeId(snapshotId) || at === null || at < now - 169 * HOUR || at > now + 60_000) {
      return null;
    }
    // Either the kind or the prefix of the id marks a copy made before a restore; anything else is
    // listed as daily.
    const isBefore = kind === 'pre_rollback' || snapshotId.startsWith('pre-rollback');
    return { snapshotId, createdAt: at, kind: isBefore ? 'pre_rollback' : 'daily' };
  });
  return snapshots.sort((one, other) => other.createdAt - one.createdAt);
}
