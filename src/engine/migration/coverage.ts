import { type TextValues, translate } from '../../i18n/translate';
import { categoryCoverage } from './buildDocument';
import type {
  CategoryCoverage,
  CoverageStatus,
  MigrationCategory,
  MissingReason,
} from './document';

/** How much of a category came over; the note is named by its key. */
export const covered = (
  status: CoverageStatus,
  count: number,
  note: string | false = false,
  { of, values }: { of?: number; values?: TextValues } = {},
): CategoryCoverage =>
  categoryCoverage(status, count, note ? translate(note, values) : '', of || undefined);

/** Some found no room, so the category is not whole. */
export const withoutRest = (category: CategoryCoverage, left: number): CategoryCoverage =>
  left === 0
    ? category
    : covered('partial', category.imported_count, 'mig.note_no_room', {
        of: category.imported_count + left,
        values: { value0: left },
      });

/** Why something is missing, and what the user can do about it. */
export const missing = (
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

/** Whether a file of an export is one that was attached to a chat. The others hold texts, or belong to the
 * system. */
export const isAttachedFile = (name: string): boolean =>
  !/(?:^|\/)(?:\.[^/]*|[^/]*\.(?:jsonl?|html?|txt|md|csv))?$/i.test(name);

/** Says of attached files that only their names come over, and that they are not there only where that is
 * so: `absent` tells it of this assistant. */
export const filesNote = (entries: readonly { name: string }[], absent: string): string =>
  entries.some(({ name }) => isAttachedFile(name)) ? 'mig.note_grok_zip_files' : absent;

/** Files come by name only; those that hold keys not even so. */
export function missingFiles(
  { seen, refused }: { seen: number; refused: number },
  note: string,
): MissingReason[] {
  const code = 'binary_omitted_in_export';
  return [
    ...(seen > 0 ? [missing('attachments', code, note, { hint: 'mig.hint_claude_files' })] : []),
    ...(refused > 0
      ? [missing('attachments', code, 'mig.note_refused_files', { values: { value0: refused } })]
      : []),
  ];
}

export const notExported = (category: MigrationCategory, hint?: string, note?: string) =>
  missing(category, 'platform_does_not_export', note ?? `mig.note_no_${category}`, { hint });
