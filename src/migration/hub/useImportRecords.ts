import type { ImportRecord } from '../../engine/migration/ledger';
import { useQuery } from '../../shell/kit/useQuery';
import { listImports } from '../service/calls';

const none: ImportRecord[] = [];

/** What this account has brought over before. */
export function useImportRecords(scope: string) {
  const { answer, reload } = useQuery(scope, () => listImports(scope));
  return { records: answer ?? none, reload };
}
