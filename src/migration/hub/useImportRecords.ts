/*
 * Loads the earlier imports for a scope through `useQuery`.
 */
import type { ImportRecord } from '../../engine/migration/ledger';
import { useQuery } from '../../shell/kit/useQuery';
import { listImports } from '../service/migrationRequests';

/**
 * Shared, so that the list keeps its identity while there is no answer.
 */
const noRecords: ImportRecord[] = [];

/** Returns the earlier imports of the account. */
export function useImportRecords(scope: string) {
  const { answer, reload } = useQuery(scope, () => listImports(scope));
  return { records: answer ?? noRecords, reload };
}
