/*
 * Reduces a review document to one number per category, mostly by adding up list lengths over its
 * agents.
 */
import type { MigrationCategory } from '../../engine/migration/migrationDocument';
import type { TeamGraph } from '../../engine/migration/teamGraph';
import type { ReviewAgent, ReviewDocument } from './types';

export type ItemCounts = Partial<Record<Exclude<MigrationCategory, 'attachments'>, number>>;

/** Counts the items of each category in a document. */
export function countMigrationItems(document?: ReviewDocument): ItemCounts {
  // Without a document there are no keys at all, which differs from counts of 0.
  if (!document) return {};
  const sum = (count: (agent: ReviewAgent) => number) =>
    document.agents.reduce((all, agent) => all + count(agent), 0);
  // Without a graph the teams key is absent. Two folders, one room and three delegations give 6.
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
