/*
 * Converts untyped engine answers about packages, their state and snapshots into complete records
 * that other code can use without further checks. Each normalizer reads the raw value as a record,
 * keeps the fields that are valid and fills the others from the built-in package or a fixed
 * default. Entries that can't be identified become null and are dropped. The small readers for
 * texts, integers and steps are shared, so a change to one of them affects lists and states alike.
 * Nothing here sends requests or keeps state.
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
import { type ComputerRecord, clampText, isSafeId } from '../shared/computerRecord';

/**
 * Longer texts are not used: a title of 401 characters gives way to the fallback.
 */
const MAX_TEXT_LENGTH = 400;
const MAX_ROUTINES = 6;
const MAX_STEPS = 5;

/**
 * A plain string is used for both languages. A missing English text never falls back to the
 * Russian one.
 */
export function readLocalizedText(value: unknown, fallback: LocalizedText): LocalizedText {
  // Reading the value as one string comes first; only if that yields nothing is it read as an
  // object with a text for each language.
  const sharedText = clampText(value, MAX_TEXT_LENGTH);
  if (sharedText) return { ru: sharedText, en: sharedText };
  const { ru, en } = asRecord(value);
  const englishText = clampText(en, MAX_TEXT_LENGTH);
  return {
    ru: clampText(ru, MAX_TEXT_LENGTH) ?? englishText ?? fallback.ru,
    en: englishText ?? fallback.en,
  };
}

/**
 * Rounds before clamping, so 0.2 with a minimum of 1 gives 0 and then 1. Anything that isn't a
 * number gives the fallback, which is not clamped.
 */
const readInteger = (value: unknown, min: number, max: number, fallback: number): number =>
  isNumber(value) ? Math.min(Math.max(Math.round(value), min), max) : fallback;

/**
 * A step without a safe id is rejected. Other bad fields are replaced one by one, so a single
 * wrong value doesn't cost the whole step.
 */
export function normalizeChecklistItem(
  value: unknown,
  fallback?: PackageChecklistItem,
): PackageChecklistItem | null {
  const raw = asRecord(value);
  const { id } = raw;
  if (!isSafeId(id)) return null;
  // The texts may be in a text field or directly on the step as ru and en. Without a fallback
  // step, the id serves as the text.
  return {
    id,
    text: readLocalizedText(raw.text ?? raw, fallback?.text ?? { ru: id, en: id }),
    action: oneOf(raw.action, checklistActions) ?? fallback?.action ?? 'none',
    estimatedMin: readInteger(raw.estimatedMin, 1, 10, fallback?.estimatedMin ?? 1),
    done: asTrue(raw.done),
  };
}

function readChecklist(
  value: unknown,
  builtin: ComputerPackage | undefined,
): PackageChecklistItem[] {
  // The fallback is chosen by the position in the sent list, so this must happen before invalid
  // steps are filtered out, or later steps would get the texts of their neighbors. The limit comes
  // last, so that dropped steps don't use it up.
  return asList(value)
    .map((item, index) => normalizeChecklistItem(item, builtin?.wowChecklist[index]))
    .filter((item) => item !== null)
    .slice(0, MAX_STEPS);
}

function readRoutine(value: unknown): LocalizedText | null {
  // Accepts a plain string, an object with a name, or the texts themselves. The empty fallback
  // makes it possible to tell below that neither language was readable.
  const routine = readLocalizedText(asRecord(value).name ?? value, { ru: '', en: '' });
  return routine.ru || routine.en ? routine : null;
}

export function normalizePackage(value: unknown): ComputerPackage | null {
  const raw = asRecord(value);
  // Only packages that are built in are accepted, because the built-in one supplies every missing
  // field.
  const builtin = BUILTIN_PACKAGES.find(({ packageId }) => packageId === raw.packageId);
  if (!builtin) return null;
  // If no routine or step is readable, the built-in ones are used as a whole; sent and built-in
  // entries are not mixed.
  const routines = collect(raw.routines, readRoutine, MAX_ROUTINES);
  const wowChecklist = readChecklist(raw.wowChecklist, builtin);
  return {
    packageId: builtin.packageId,
    version: clampText(raw.version, 24) ?? builtin.version,
    title: readLocalizedText(raw.title, builtin.title),
    tagline: readLocalizedText(raw.tagline, builtin.tagline),
    forWhom: readLocalizedText(raw.forWhom, builtin.forWhom),
    wow: readLocalizedText(raw.wow, builtin.wow),
    routines: routines.length > 0 ? routines : builtin.routines,
    wowChecklist: wowChecklist.length > 0 ? wowChecklist : builtin.wowChecklist,
  };
}

/**
 * The list may be the answer itself or be held in a field of it.
 */
const getList = (response: unknown, field: string): unknown =>
  Array.isArray(response) ? response : asRecord(response)[field];

/** Returns the packages in a fixed order. The list is never empty. */
export function normalizePackageList(response: unknown): readonly ComputerPackage[] {
  const sent = collect(getList(response, 'packages'), normalizePackage);
  // Going through the built-in ids gives the fixed order and removes duplicates, since find
  // returns the first match for an id.
  const ordered = collect(BUILTIN_PACKAGE_IDS, (id) =>
    sent.find(({ packageId }) => packageId === id),
  );
  return ordered.length > 0 ? ordered : BUILTIN_PACKAGES;
}

const layerStatuses = ['ready', 'applying', 'pending', 'off', 'error'] as const;
export type PackageLayerStatus = (typeof layerStatuses)[number];

export interface PackageLayer {
  id: PackageLayerId;
  status: PackageLayerStatus;
}

const tiers = ['tier_a', 'tier_b_kvm', 'byo_vps'] as const;
export type ComputerTier = (typeof tiers)[number];

/** Whether websites see the IP address of the user's home or of the server. */
export type NetworkMode = 'tailscale_exit' | 'server_ip';

/** A routine that was paused because it spent too much. */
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
  if (!isSafeId(routineId)) return null;
  return { routineId, name: readLocalizedText(name, { ru: 'Одна рутина', en: 'One routine' }) };
}

export const readNetworkMode = (value: unknown): NetworkMode =>
  value === 'tailscale_exit' ? 'tailscale_exit' : 'server_ip';

export function normalizePackageStatus(response: unknown): PackageStatus {
  const raw = asRecord(response);
  const packageId = oneOf(raw.packageId, BUILTIN_PACKAGE_IDS) ?? null;
  const builtin = findPackage(packageId);
  // With a known package but no readable status, setup is assumed to be still running. Without a
  // package there is nothing to wait for.
  const status =
    oneOf(raw.status, ['applying', 'ready', 'failed'] as const) ??
    (packageId ? 'applying' : 'none');
  const isReady = status === 'ready';
  const sentLayers = asList(raw.layers).filter(isRecord);
  // An empty array of steps stays empty here, and only a missing one is replaced by the built-in
  // steps. In normalizePackage, both cases give the built-in steps.
  return {
    packageId,
    status,
    progressPct: readInteger(raw.progressPct, 0, 100, isReady ? 100 : 0),
    tier: oneOf(raw.tier, tiers) ?? null,
    layers: PACKAGE_LAYER_IDS.map((id) => {
      // Every known layer appears once and in a fixed order, whatever was sent. Layers with other
      // ids are ignored.
      const sent = sentLayers.find((layer) => layer.id === id);
      return { id, status: oneOf(sent?.status, layerStatuses) ?? (isReady ? 'ready' : 'pending') };
    }),
    wowChecklist: Array.isArray(raw.wowChecklist)
      ? readChecklist(raw.wowChecklist, builtin)
      : (builtin?.wowChecklist ?? []),
    pausedRoutine: readPausedRoutine(raw.pausedRoutine),
    networkMode: readNetworkMode(raw.networkMode),
  };
}

/** Whether bots on this computer can use the user's home IP address. */
export function homeIpAvailable(
  { type }: Pick<ComputerRecord, 'type'>,
  tier: ComputerTier | null,
): boolean {
  // A cloud computer whose tier is still null counts as available; only tier_a rules it out.
  return type === 'byo_vps' || (type === 'cloud_computer' && tier !== 'tier_a');
}

/** A nightly snapshot of a computer, or its state before a restore. */
export interface PackageSnapshot {
  snapshotId: string;
  createdAt: number;
  kind: 'daily' | 'pre_rollback';
}

const HOUR = 3_600_000;

/** Returns the snapshots of the last seven days, the newest first. */
export function normalizeSnapshots(response: unknown, now = Date.now()): PackageSnapshot[] {
  const snapshots = collect(getList(response, 'snapshots'), (value): PackageSnapshot | null => {
    const { snapshotId, createdAt, kind } = asRecord(value);
    const at = parseTimestamp(createdAt);
    // Snapshots may be one hour older than seven days, and up to one minute in the future,
    // because the engine's clock may differ.
    if (!isSafeId(snapshotId) || at === null || at < now - 169 * HOUR || at > now + 60_000) {
      return null;
    }
    // The id prefix is enough to mark a state saved before a restore, even if the kind says
    // "daily".
    const isPreRollback = kind === 'pre_rollback' || snapshotId.startsWith('pre-rollback');
    return { snapshotId, createdAt: at, kind: isPreRollback ? 'pre_rollback' : 'daily' };
  });
  // pickDefaultSnapshot relies on this order: it takes the first match, which is the newest one
  // only in a sorted list.
  return snapshots.sort((one, other) => other.createdAt - one.createdAt);
}
