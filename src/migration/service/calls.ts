import type { ImportRecord } from '../../engine/migration/ledger';
import type { TeamGraph } from '../../engine/migration/teamGraph';
import { fetchImports } from './fetchImports';
import { knownRecords } from './ledgerStore';
import { migrationFetch, orMissing } from './migrationFetch';
import type { CloudTarget, CreatedBot } from './types';

/** All earlier imports; those that this device knows of when the engine does not say. */
export async function listImports(scope: string): Promise<ImportRecord[]> {
  try {
    return await fetchImports();
  } catch {
    return knownRecords(scope);
  }
}

export interface TeamChoice {
  migration_id: string;
  team_graph: TeamGraph;
  bots: CreatedBot[];
  /** What becomes of each teammate that did not come along. */
  choices: Record<string, 'later' | 'skip'>;
}

/** Null when the engine sets up no teams. */
export const postTeamGraph = (choice: TeamChoice): Promise<Record<string, unknown> | null> =>
  orMissing(migrationFetch('/team-graph', { body: JSON.stringify(choice), isWriting: true }));

/** Null when the engine sends no agents to a cloud. */
export async function getCloudTarget(): Promise<CloudTarget | null> {
  const answer = await orMissing(migrationFetch('/cloud-target'));
  const textOf = (value: unknown) => (typeof value === 'string' ? value : '');
  const account_id = textOf(answer?.account_id).trim().slice(0, 120);
  const workspace_label = textOf(answer?.workspace_label).slice(0, 120);
  return account_id ? { account_id, workspace_label } : null;
}
