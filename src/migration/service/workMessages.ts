import { ImportError } from '../../engine/migration/openZip';
import type { TextEntry } from '../../i18n/tables';
import type { Language } from '../../i18n/translate';
import { translate } from '../../i18n/translate';
import type { ImportWork } from './ImportWork';

export type WorkCall = Exclude<keyof ImportWork, symbol>;

export type ToWorker =
  | { language: Language; texts: TextEntry[]; canDrag: boolean }
  | { id: number; call: WorkCall; values: unknown[] };

export type FromWorker =
  { read: number } | { id: number; value: unknown } | { id: number; failure: string };

/** What the user reads of a failure. Ours are sentences; those of the browser are not. */
export function failureText(error: unknown): string {
  const isOurs = error instanceof ImportError || (error as Error | null)?.constructor === Error;
  return isOurs ? (error as Error).message : translate('mig.err_server');
}
