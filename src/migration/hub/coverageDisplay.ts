import {
  type CategoryCoverage,
  MIGRATION_CATEGORIES,
  type MigrationCategory,
  type MigrationDocument,
} from '../../engine/migration/migrationDocument';
import type { TeamGraph } from '../../engine/migration/teamGraph';
import type { ReviewAgent, ReviewDocument } from '../service/types';

type ItemCounts = Partial<Record<Exclude<MigrationCategory, 'attachments'>, number>>;

/** Counts the items of each category in a document. */
function countMigrationItems(document?: ReviewDocument): ItemCounts {
  if (!document) return {};
  const sum = (count: (agent: ReviewAgent) => number) =>
    document.agents.reduce((all, agent) => all + count(agent), 0);
  const graph = document.team_graph as TeamGraph | undefined;
  return {
    profile: document.agents.length,
    memory: sum(({ passport }) => passport.cards.length),
    history: sum(({ archive_threads }) => archive_threads.length),
    skills: sum(({ skills }) => skills.length),
    routines: sum(({ routines }) => routines.length),
    connections: sum(({ connections }) => connections.length),
    ...(graph && {
      teams: graph.folders.length + graph.rooms.length + graph.delegations.length,
    }),
  };
}

type Coverage = MigrationDocument['coverage'];
export type CoverageDisplay = 'complete' | 'partial' | 'zero' | 'not_copied';

const wasEmptyInSource = ({ zero_in_source, total, source_reported_count }: CategoryCoverage) =>
  zero_in_source === true || total === 0 || source_reported_count === 0;

/**
 * Returns the status to show for a category. If the source had no items in it, nothing is
 * missing, so the status is "zero".
 */
export function coverageDisplayStatus(
  category: MigrationCategory,
  entry: CategoryCoverage | undefined,
  { missing_reasons }: Pick<Coverage, 'missing_reasons'>,
  itemCount: number | undefined,
): CoverageDisplay {
  const imported = entry?.imported_count ?? 0;
  if (entry && imported === 0 && wasEmptyInSource(entry)) return 'zero';
  if (entry?.status === 'complete' || entry?.status === 'partial') return entry.status;
  const isExplained = missing_reasons.some((reason) => reason.category === category);
  const hasNone = imported === 0 && itemCount === 0 && category !== 'attachments';
  return hasNone && !isExplained ? 'zero' : 'not_copied';
}

/** Returns the status to show for each category of an export. */
export function displayCoverage(doc: ReviewDocument) {
  const counts: ItemCounts & { attachments?: number } = countMigrationItems(doc);
  return MIGRATION_CATEGORIES.map((category) => {
    const entry: CategoryCoverage | undefined = doc.coverage.categories[category];
    const display = coverageDisplayStatus(category, entry, doc.coverage, counts[category]);
    return { category, entry, display };
  });
}

/**
 * Returns true if the export contains more items than can be imported. Items that the platform
 * never exports do not count.
 */
export const isIncomplete = ({
  imported_count,
  source_reported_count: reportedCount,
  total,
}: CategoryCoverage): boolean => (reportedCount ?? total ?? 0) > imported_count;

/**
 * Many platforms never export files or teams, and nobody misses them. A bot without its memory or
 * its history is not complete.
 */
export const isCompleteExport = (doc: ReviewDocument): boolean =>
  !Object.values(doc.coverage.categories).some(isIncomplete) &&
  !displayCoverage(doc).some(
    ({ category, display }) =>
      display === 'not_copied' && (category === 'memory' || category === 'history'),
  );
