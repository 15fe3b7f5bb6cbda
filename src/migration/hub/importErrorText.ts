import { EngineError } from '../../engine/errors';
import { engineErrorText } from '../../engine/errorTexts';
import { translate } from '../../i18n/translate';
import { ImportError } from '../formats/openZip';

/** Why an export could not be read or brought over. */
export function importErrorText(error: unknown): string {
  if (error instanceof ImportError && error.message) return error.message;
  return error instanceof EngineError ? engineErrorText(error) : translate('mig.err_server');
}
