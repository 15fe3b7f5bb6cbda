import { translate } from '../i18n/translate';
import { EngineError } from './errors';
import { engineErrorText } from './errorTexts';

/** Returns a sentence for the user if a routine with this kind of schedule could not be saved. */
export function routineErrorText(error: unknown, scheduleKind: unknown): string {
  const isScheduleRefused = error instanceof EngineError && error.code === 'bad_schedule';
  return isScheduleRefused && scheduleKind === 'once'
    ? translate('Это время уже прошло. Выберите дату и время в будущем.')
    : engineErrorText(error);
}
