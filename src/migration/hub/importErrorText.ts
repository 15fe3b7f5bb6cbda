import { EngineError } from '../../engine/errors';
import { engineErrorText } from '../../engine/errorTexts';
import { ImportError } from '../../engine/migration/openZip';
import { translate } from '../../i18n/translate';

/** Returns the reason why reading or importing an export failed. */
export function importErrorText(error: unknown): string {
  if (error instanceof ImportError && error.message) return error.message;
  return error instanceof EngineError ? engineErrorText(error) : translate('mig.err_server');
}
