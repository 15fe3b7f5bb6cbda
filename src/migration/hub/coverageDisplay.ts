import {
  type CategoryCoverage,
  MIGRATION_CATEGORIES,
  type MigrationCategory,
  type MigrationDocument,
} from '../../engine/migration/migrationDocument';
import { countMigrationItems, type ItemCounts } from '../service/countItems';
import type { ReviewDocument } from '../service/types';

type Coverage = MigrationDocument['coverage'];
export type CoverageDisplay = 'complete' | 'partial' | 'zero' | 'not_copied';

const hadNone = ({ zero_in_source, total, source_reported_count }: CategoryCoverage) =>
  zero_in_source === true || total === 0 || source_reported_count === 0;

/** What to say of a category: "nothing came over" is no loss where there was nothing. */
export function coverageDisplayStatus(
  category: MigrationCategory,
  entry: CategoryCoverage | undefined,
  { missing_reasons }: Pick<Coverage, 'missing_reasons'>,
  itemCount: number | undefined,
): CoverageDisplay {
  const imported = entry?.imported_count ?? 0;
  if (entry && imported === 0 && hadNone(entry)) return 'zero';
  if (entry?.status === 'complete' || entry?.status === 'partial') return entry.status;
  const isExplained = missing_reasons.some((reason) => reason.category === category);
  const hasNone = imported === 0 && itemCount === 0 && category !== 'attachments';
  return hasNone && !isExplained ? 'zero' : 'not_copied';
}

/** What to say of each category of an export. */
export function displayCoverage(doc: ReviewDocument) {
  const counts: ItemCounts & { attachments?: number } = countMigrationItems(doc);
  return MIGRATION_CATEGORIES.map((category) => {
    const entry: CategoryCoverage | undefined = doc.coverage.categories[category];
    const display = coverageDisplayStatus(category, entry, doc.coverage, counts[category]);
    return { category, entry, display };
  });
}

/** Whether the export held more than comes over. What its maker never exports does not count. */
export const isCut = ({
  imported_count,
  source_reported_count: held,
  total,
}: CategoryCoverage): boolean => (held ?? total ?? 0) > imported_count;

export const comesWhole = ({ coverage }: Pick<ReviewDocument, 'coverage'>): boolean =>
  !Object.values(coverage.categories).some(isCut);
