import { ImportError } from '../../engine/migration/openZip';
import type { TextEntry } from '../../i18n/textTables';
import type { Language } from '../../i18n/translate';
import { translate } from '../../i18n/translate';
import type { ImportProcessor } from './ImportProcessor';

export type ImportMethod = Exclude<keyof ImportProcessor, symbol>;

export type WorkerRequest =
  | { language: Language; texts: TextEntry[]; canDrag: boolean }
  | { id: number; call: ImportMethod; values: unknown[] };

export type WorkerResponse =
  { read: number } | { id: number; value: unknown } | { id: number; failure: string };

/**
 * Returns the error message to show to the user. Only `ImportError` and plain `Error` objects are
 * thrown with a text for users; all other errors come from the browser and get a general message.
 */
export function getFailureText(error: unknown): string {
  const hasUserMessage =
    error instanceof ImportError || (error as Error | null)?.constructor === Error;
  return hasUserMessage ? (error as Error).message : translate('mig.err_server');
}
