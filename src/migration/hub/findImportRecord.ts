import type { ImportRecord } from '../../engine/migration/ledger';
import type { ReviewDocument } from '../service/types';

/** Returns the earlier import of the same agents. */
export const findImportRecord = (
  records: readonly ImportRecord[],
  { agents, source }: Pick<ReviewDocument, 'agents' | 'source'>,
): ImportRecord | undefined =>
  records.find(
    ({ platform, source_agent_id: id }) =>
      platform === source.platform && agents.some((agent) => agent.source_agent_id === id),
  );
