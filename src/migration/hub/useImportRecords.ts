import type { ImportRecord } from '../../engine/migration/ledger';
import { useAnswer } from '../../shell/kit/useAnswer';
import { listImports } from '../service/calls';

const none: ImportRecord[] = [];

/** What this account has brought over before. */
export function useImportRecords(scope: string) {
  const { answer, reload } = useAnswer(scope, () => listImports(scope));
  return { records: answer ?? none, reload };
}
