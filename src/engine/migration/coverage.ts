import { type TextValues, translate } from '../../i18n/translate';
import { categoryCoverage } from './buildDocument';
import type {
  CategoryCoverage,
  CoverageStatus,
  MigrationCategory,
  MissingReason,
} from './migrationDocument';

/** Describes how much of a category was imported. `note` is a translation key. */
export const describeCoverage = (
  status: CoverageStatus,
  count: number,
  note: string | false = false,
  { of, values }: { of?: number; values?: TextValues } = {},
): CategoryCoverage =>
  categoryCoverage(status, count, note ? translate(note, values) : '', of || undefined);

/** Marks a category as partial if some of its items did not fit. */
export const withSkippedItems = (category: CategoryCoverage, skipped: number): CategoryCoverage =>
  skipped === 0
    ? category
    : describeCoverage('partial', category.imported_count, 'mig.note_no_room', {
        of: category.imported_count + skipped,
        values: { value0: skipped },
      });

/**
 * Explains why something is missing. `hint` is the translation key of what the user can do about
 * it.
 */
export const describeMissing = (
  category: MigrationCategory,
  code: MissingReason['code'],
  note: string,
  { hint, values }: { hint?: string; values?: TextValues } = {},
): MissingReason => ({
  category,
  code,
  message: translate(note, values),
  ...(hint && { recommended_action: translate(hint) }),
});

/**
 * True for a file that was attached to a chat. The other files of an export contain texts or
 * belong to the system.
 */
export const isAttachedFile = (name: string): boolean =>
  !/(?:^|\/)(?:\.[^/]*|[^/]*\.(?:jsonl?|html?|txt|md|csv))?$/i.test(name);

/**
 * Returns the note that only the names of attached files are imported, or `absent` if the export
 * contains no attached files.
 */
export const attachmentsNote = (entries: readonly { name: string }[], absent: string): string =>
  entries.some(({ name }) => isAttachedFile(name)) ? 'mig.note_grok_zip_files' : absent;

/**
 * Explains which attached files are missing in the import. Only their names are imported, and
 * files that contain keys are left out completely.
 */
export function describeMissingFiles(
  { seen, refused }: { seen: number; refused: number },
  note: string,
): MissingReason[] {
  const code = 'binary_omitted_in_export';
  return [
    ...(seen > 0
      ? [describeMissing('attachments', code, note, { hint: 'mig.hint_claude_files' })]
      : []),
    ...(refused > 0
      ? [
          describeMissing('attachments', code, 'mig.note_refused_files', {
            values: { value0: refused },
          }),
        ]
      : []),
  ];
}

export const describeNotExported = (category: MigrationCategory, hint?: string, note?: string) =>
  describeMissing(category, 'platform_does_not_export', note ?? `mig.note_no_${category}`, {
    hint,
  });
