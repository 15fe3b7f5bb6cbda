import type { ImportRecord } from '../../engine/migration/ledger';
import type { TeamGraph } from '../../engine/migration/teamGraph';
import { fetchImports } from './fetchImports';
import { listLocalRecords } from './ledgerStore';
import { migrationFetch, nullIfUnavailable } from './migrationFetch';
import type { CloudTarget, CreatedBot } from './types';

/**
 * Returns all earlier imports. If the engine cannot list them, returns those that this device has
 * stored.
 */
export async function listImports(scope: string): Promise<ImportRecord[]> {
  try {
    return await fetchImports();
  } catch {
    return listLocalRecords(scope);
  }
}

export interface TeamChoice {
  migration_id: string;
  team_graph: TeamGraph;
  bots: CreatedBot[];
  /** The user's choice for each teammate that was not imported. */
  choices: Record<string, 'later' | 'skip'>;
}

/** Returns null if the engine cannot create teams. */
export const postTeamGraph = (choice: TeamChoice): Promise<Record<string, unknown> | null> =>
  nullIfUnavailable(
    migrationFetch('/team-graph', { body: JSON.stringify(choice), isWriting: true }),
  );

/** Returns null if the engine cannot copy agents to the cloud. */
export async function getCloudTarget(): Promise<CloudTarget | null> {
  const response = await nullIfUnavailable(migrationFetch('/cloud-target'));
  const toText = (value: unknown) => (typeof value === 'string' ? value : '');
  const account_id = toText(response?.account_id).trim().slice(0, 120);
  const workspace_label = toText(response?.workspace_label).slice(0, 120);
  return account_id ? { account_id, workspace_label } : null;
}
