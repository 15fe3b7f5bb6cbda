/** What a bot can receive from an import. */
export const IMPORT_KINDS = [
  'memories',
  'instructions',
  'documents',
  'skills',
  'routines',
  'chats',
  'files',
] as const;
export type ImportKind = (typeof IMPORT_KINDS)[number];

/** Why something was left out. */
export const LEFT_REASONS = [
  /** The user has switched it off before the import. */
  'switched_off',
  /** The user has changed or deleted it since an earlier import. */
  'kept',
  /** The export has only the name of the file. */
  'name_only',
  /** The file contains keys. */
  'secret',
  /** There is nothing in it. */
  'empty',
] as const;
export type LeftReason = (typeof LEFT_REASONS)[number];

export interface ImportCounts {
  stored: number;
  /** Received before. */
  known: number;
  left: Partial<Record<LeftReason, number>>;
  /** The names of those that were too long, so that only their beginning is here. */
  shortened?: string[];
}

/** What has become of the parts of an export. Counted while they are stored. */
export type ImportContents = Record<ImportKind, ImportCounts>;

export const createImportContents = (): ImportContents =>
  Object.fromEntries(
    IMPORT_KINDS.map((kind) => [kind, { stored: 0, known: 0, left: {} }]),
  ) as ImportContents;

export function countPart(
  counts: ImportCounts,
  outcome: 'stored' | 'known' | LeftReason,
  count = 1,
): void {
  if (count === 0) return;
  if (outcome === 'stored' || outcome === 'known') counts[outcome] += count;
  else counts.left[outcome] = (counts.left[outcome] ?? 0) + count;
}

/** Notes that only the beginning of a part is here, if its text is longer than `most` characters. */
export function noteShortened(
  contents: ImportContents,
  { kind, name }: { kind: ImportKind; name: string },
  text: string,
  most: number,
): void {
  if (text.length <= most) return;
  contents[kind].shortened ??= [];
  contents[kind].shortened.push(name);
}

export function addUpContents(all: readonly ImportContents[]): ImportContents {
  const sum = createImportContents();
  for (const contents of all) {
    for (const kind of IMPORT_KINDS) {
      const { stored, known, left, shortened } = contents[kind];
      countPart(sum[kind], 'stored', stored);
      countPart(sum[kind], 'known', known);
      for (const reason of LEFT_REASONS) countPart(sum[kind], reason, left[reason] ?? 0);
      if (shortened) sum[kind].shortened = [...(sum[kind].shortened ?? []), ...shortened];
    }
  }
  return sum;
}
