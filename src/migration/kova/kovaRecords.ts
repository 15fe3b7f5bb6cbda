/*
 * Turns untyped engine responses into records with known types and limited sizes. Small readers
 * clean single values, and the normalizers combine them into bots, departments, rooms and the
 * state of a cutover. Bad values become an empty text, 0 or undefined, and entries without an id
 * are left out, so one damaged entry does not make the whole response fail.
 */
import type { ArchiveCounts } from '../../engine/migration/ledger';
import { collapseText, cutText } from '../../engine/migration/text';
import { asRecord, collect, isRecord, oneOf } from '../../engine/records/coerce';

/**
 * The types are derived from these lists, which also decide at runtime what is accepted. A stage
 * missing here makes normalizeShadowCutover discard the record.
 */
export const SHADOW_STAGES = ['imported_paused', 'synced_delta', 'active_in_tolva'] as const;
export type ShadowStage = (typeof SHADOW_STAGES)[number];
const modes = ['exclusive', 'parallel_both'] as const;
export type ShadowMode = (typeof modes)[number];

/** The state of moving a bot's schedules from Kova to Tolva. */
export interface ShadowCutover {
  stage: ShadowStage;
  source_platform: 'openkova_local';
  source_dir_hash: string;
  source_bot_id: string;
  paused_routines_count: number;
  last_delta_sync_at?: number;
  activated_at?: number;
  /**
   * Either true or absent. A false from the engine is read as undefined.
   */
  confirmed_source_paused?: true;
  mode?: ShadowMode;
}

export interface KovaBot {
  id: string;
  name: string;
  title?: string;
  /** The department of the bot. */
  section: string;
  threads_count: number;
  routines_count: number;
  skills_count: number;
  /** The saved instructions differ from those that the bot currently uses. */
  soul_drift: boolean;
  already_imported_bot_id?: string;
  shadow_cutover?: ShadowCutover;
}

export interface KovaDiscovery {
  source_dir_hash: string;
  /**
   * The count is calculated from the bots and not read from the response.
   */
  departments: { name: string; bot_count: number }[];
  bots: KovaBot[];
  rooms: { id: string; name: string; section?: string; member_ids: string[] }[];
  /** "demo" marks sample bots that the page itself has created. */
  via: 'server' | 'demo';
}

/**
 * Finite numbers are accepted too, so an id of 42 becomes "42". Anything else gives an empty text,
 * which lets callers choose a fallback with ||.
 */
export function readText(value: unknown, maxLength: number): string {
  const text = typeof value === 'number' && Number.isFinite(value) ? String(value) : value;
  return typeof text === 'string' ? cutText(collapseText(text), maxLength) : '';
}
export const readId = (value: unknown): string => readText(value, 160);

/**
 * Numeric strings count as well, so "12" gives 12. Larger numbers are limited to 1e9, but Infinity
 * fails the finite check and gives 0.
 */
export function readCount(value: unknown): number {
  const count = Number(value);
  return Number.isFinite(count) && count > 0 ? Math.floor(Math.min(count, 1e9)) : 0;
}

/**
 * Stricter than readCount: "5", 1.5 and 0 all give undefined, so a missing time is never shown as
 * a real one.
 */
const readTimestamp = (value: unknown): number | undefined =>
  Number.isInteger(value) && Number(value) > 0 ? Number(value) : undefined;

export function readCounts(value: unknown): ArchiveCounts {
  const { added, updated, unchanged, total_in_archive } = asRecord(value);
  return {
    added: readCount(added),
    updated: readCount(updated),
    unchanged: readCount(unchanged),
    total_in_archive: readCount(total_in_archive),
  };
}

export function normalizeShadowCutover(value: unknown): ShadowCutover | undefined {
  const record = asRecord(value);
  const stage = oneOf(record.stage, SHADOW_STAGES);
  if (!stage) return undefined;
  return {
    stage,
    source_platform: 'openkova_local',
    source_dir_hash: readText(record.source_dir_hash, 80),
    source_bot_id: readId(record.source_bot_id),
    paused_routines_count: readCount(record.paused_routines_count),
    last_delta_sync_at: readTimestamp(record.last_delta_sync_at),
    activated_at: readTimestamp(record.activated_at),
    confirmed_source_paused: record.confirmed_source_paused === true || undefined,
    mode: oneOf(record.mode, modes),
  };
}

function readBot(value: unknown): KovaBot | null {
  const bot = asRecord(value);
  const id = readId(bot.id);
  // An empty id becomes undefined. The cutover state is then ignored, even if the engine has sent
  // one.
  const importedId = readId(bot.already_imported_bot_id) || undefined;
  if (!id) return null;
  return {
    id,
    name: readText(bot.name, 80) || id,
    title: readText(bot.title, 120) || undefined,
    section: readText(bot.section, 80),
    threads_count: readCount(bot.threads_count),
    routines_count: readCount(bot.routines_count),
    skills_count: readCount(bot.skills_count),
    soul_drift: bot.soul_drift === true,
    already_imported_bot_id: importedId,
    shadow_cutover: importedId ? normalizeShadowCutover(bot.shadow_cutover) : undefined,
  };
}

/** Parses the engine's response. If several bots have the same id, the first one is used. */
export function normalizeKovaDiscovery(
  response: unknown,
  via: KovaDiscovery['via'] = 'server',
): KovaDiscovery {
  const record = asRecord(response);
  const bots = new Map<string, KovaBot>();
  for (const bot of collect(record.bots, readBot)) if (!bots.has(bot.id)) bots.set(bot.id, bot);
  // The departments that the engine lists come first and start at 0, so those without bots are
  // kept.
  const departments = new Map(
    collect(record.departments, (one) => readText(asRecord(one).name, 80) || null).map((name) => [
      name,
      0,
    ]),
  );
  // Runs over the map, so that a repeated bot is not counted twice. Departments known only from a
  // bot are added at the end: with "Empty" and "Sales" listed and one bot each in Sales and Care,
  // the result is Empty 0, Sales 1, Care 1.
  for (const { section } of bots.values()) {
    if (section) departments.set(section, (departments.get(section) ?? 0) + 1);
  }
  return {
    source_dir_hash: readText(record.source_dir_hash, 80),
    departments: [...departments].map(([name, bot_count]) => ({ name, bot_count })),
    bots: [...bots.values()],
    rooms: collect(record.rooms, (value) => {
      // The members are not compared with the found bots, so a room can contain ids that have no
      // bot here.
      const room = asRecord(value);
      const id = readId(room.id);
      return id
        ? {
            id,
            name: readText(room.name, 80),
            section: readText(room.section, 80) || undefined,
            member_ids: collect(room.member_ids, (member) => readId(member) || null),
          }
        : null;
    }),
    via,
  };
}

/**
 * What the engine knows about the bots' schedules in Kova: whether it can check them, and whether
 * they are paused.
 */
export interface KovaCutoverStatus {
  available: boolean;
  sourceDirAvailable: boolean;
  pausedDetected: boolean;
  /**
   * The keys are the bots' ids in Kova. Without activeSchedules, the engine has not reported a
   * number, which differs from 0.
   */
  bots: Record<string, { pausedDetected: boolean; activeSchedules?: number }>;
}

/**
 * Callers receive this very object and not a copy, so it must not be changed.
 */
export const KOVA_CUTOVER_STATUS_NONE: KovaCutoverStatus = {
  available: false,
  sourceDirAvailable: false,
  pausedDetected: false,
  bots: {},
};

export function normalizeCutoverStatus(response: unknown): KovaCutoverStatus {
  if (!isRecord(response)) return KOVA_CUTOVER_STATUS_NONE;
  const bots = collect(response.bots, (value) => {
    const bot = asRecord(value);
    // Only null and undefined fall through to the next field. An empty source_bot_id therefore
    // skips the entry, even if it has an id.
    const key = String(bot.source_bot_id ?? bot.id ?? '')
      .trim()
      .slice(0, 160);
    if (!key) return null;
    const active = bot.active_routines_count;
    const status = {
      pausedDetected: bot.paused_detected === true || bot.source_paused_detected === true,
      ...(active !== undefined && { activeSchedules: readCount(active) }),
    };
    // If a key occurs twice, Object.fromEntries keeps the last entry, whereas the discovery keeps
    // the first bot.
    return [key, status] as const;
  });
  // Only an explicit false counts as unavailable, so a response without this field still allows
  // pauses to be detected.
  const sourceDirAvailable = response.source_dir_available !== false;
  return {
    available: true,
    sourceDirAvailable,
    pausedDetected: sourceDirAvailable && response.source_paused_detected === true,
    bots: Object.fromEntries(bots),
  };
}
