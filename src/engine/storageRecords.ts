/*
 * Defines the records of the storage service and builds them from untyped responses. Small helpers
 * read each field: optional ones fall back to null or a substitute name, and required ones throw.
 * Lists of categories and bots, the ids of bots, previews and jobs, and the sizes and counts of a
 * clean-up are required. Nothing is caught here, so a caller has to expect an exception from the
 * normalizers.
 */
import {
  asList,
  asRecord,
  asTrue,
  collect,
  isNonBlankText,
  isNumber,
  oneOf,
} from './records/coerce';

/** A date as the service sends it: a text, or milliseconds. */
export type StorageTime = string | number | null;

export interface StorageUsage {
  categories: { kind: string; bytes: number }[];
  measuredAt: StorageTime;
}

export interface BotContextMetrics {
  id: string;
  tokens: number | null;
  windowPct: number | null;
  mediaPct: number | null;
  cacheHitPct: number | null;
  lastCompactAt: StorageTime;
}

export interface CleanupItem {
  id: string;
  label: string;
  bytes: number | null;
  pinned: boolean;
  protected: boolean;
  reason: string | null;
}

export interface CleanupPreview {
  previewId: string;
  expiresAt: StorageTime;
  count: number;
  bytes: number;
  largest: CleanupItem[];
  /** Data that the cleanup always keeps. */
  retained: string[];
  excluded: CleanupItem[];
}

/**
 * Both the type of `state` and the check in `normalizeStorageJob` come from this list, so a new
 * state has to be added only here.
 */
const jobStates = ['running', 'completed', 'failed', 'partial', 'queued'] as const;

export interface StorageJob {
  jobId: string;
  state: (typeof jobStates)[number] | 'unknown';
  /** In percent. */
  progress: number | null;
  errors: { code: string; id?: string }[];
}

/**
 * The order of the arguments is the order of preference. Blank texts are passed over like missing
 * ones.
 */
const firstText = (...values: unknown[]): string | undefined => values.find(isNonBlankText);
/**
 * Zero is a valid amount, but a negative number counts as unknown.
 */
const countOrNull = (value: unknown): number | null =>
  isNumber(value) && value >= 0 ? value : null;
const readTime = (value: unknown): StorageTime =>
  typeof value === 'string' || isNumber(value) ? value : null;

/**
 * Throws if a value is missing. Users decide by these numbers what to delete, so an incomplete
 * response is rejected.
 */
function required<T>(value: T | null | undefined): T {
  // Compares with null and undefined only, so that 0 passes as a real size or count.
  if (value === null || value === undefined) throw new Error('Missing field');
  return value;
}

/**
 * An empty list passes, but anything that is not an array throws.
 */
const requiredList = (value: unknown): unknown[] => required(Array.isArray(value) ? value : null);

/**
 * One category without a valid size makes the whole response fail. A missing `kind` only gets a
 * name by position, such as `category-1` for the first.
 */
export function normalizeStorageUsage(response: unknown): StorageUsage {
  const body = asRecord(response);
  return {
    categories: requiredList(body.categories).map((value, index) => {
      const { kind, bytes } = asRecord(value);
      return {
        kind: firstText(kind) ?? `category-${index + 1}`,
        bytes: required(countOrNull(bytes)),
      };
    }),
    measuredAt: readTime(body.measuredAt),
  };
}

/**
 * A bot without an id rejects the whole list, while a missing measure becomes null.
 */
export const normalizeBotMetrics = (response: unknown): BotContextMetrics[] =>
  requiredList(asRecord(response).bots).map((value) => {
    const bot = asRecord(value);
    return {
      id: required(firstText(bot.id)),
      tokens: countOrNull(bot.tokens),
      windowPct: countOrNull(bot.windowPct),
      mediaPct: countOrNull(bot.mediaPct),
      cacheHitPct: countOrNull(bot.cacheHitPct),
      lastCompactAt: readTime(bot.lastCompactAt),
    };
  });

export function normalizeCleanupItem(value: unknown, index: number): CleanupItem {
  const item = asRecord(value);
  // If the engine sends only a name, too little is known about the item to offer its deletion.
  const isBareName = isNonBlankText(value);
  // The substitute id counts from one and is unique only within its own list, as `largest` and
  // `excluded` are numbered separately.
  const id = firstText(item.id, item.resourceId) ?? `item-${index + 1}`;
  return {
    id,
    label: firstText(value, item.label, item.name, item.kind) ?? id,
    bytes: countOrNull(item.bytes),
    pinned: asTrue(item.pinned),
    protected: isBareName || asTrue(item.protected) || asTrue(item.excluded),
    reason: firstText(item.reason, item.code) ?? null,
  };
}

/**
 * Accepts two forms: a record of flags, where `{ media: true, cache: false }` gives `['media']`,
 * and a list whose entries are names or records with a `label` or `kind`.
 */
function readRetained(value: unknown): string[] {
  if (!Array.isArray(value)) {
    return Object.entries(asRecord(value)).flatMap(([name, isKept]) =>
      isKept === true ? [name] : [],
    );
  }
  return collect(value, (entry) => firstText(entry, asRecord(entry).label, asRecord(entry).kind));
}

/**
 * `largest` keeps the first five items in the order received. They are not sorted here, so the
 * order of the response decides which ones remain.
 */
export function normalizeCleanupPreview(response: unknown): CleanupPreview {
  const body = asRecord(response);
  return {
    previewId: required(firstText(body.previewId)),
    expiresAt: readTime(body.expiresAt),
    count: required(countOrNull(body.count)),
    bytes: required(countOrNull(body.bytes)),
    largest: asList(body.largest).slice(0, 5).map(normalizeCleanupItem),
    retained: readRetained(body.retained),
    excluded: asList(body.excluded).map(normalizeCleanupItem),
  };
}

/**
 * A fraction is scaled before the limits apply: 0.42 becomes 42, and 250 is cut to 100. Anything
 * but a number gives null, so unknown progress differs from 0.
 */
function readProgress(value: unknown): number | null {
  if (!isNumber(value)) return null;
  // Some jobs report their progress from 0 to 1, others from 0 to 100.
  return Math.min(100, Math.max(0, value <= 1 ? value * 100 : value));
}

/**
 * The id may come as `jobId` or `id`. A state outside `jobStates` becomes `unknown` and does not
 * reject the response.
 */
export function normalizeStorageJob(response: unknown): StorageJob {
  const body = asRecord(response);
  return {
    jobId: required(firstText(body.jobId, body.id)),
    state: oneOf(body.state, jobStates) ?? 'unknown',
    progress: readProgress(body.progress),
    errors: collect(body.errors, (value) => {
      const error = asRecord(value);
      const code = firstText(value, error.code);
      // Returning null makes `collect` skip an entry that has no code.
      return code === undefined ? null : { code, id: firstText(error.id, error.resourceId) };
    }),
  };
}
