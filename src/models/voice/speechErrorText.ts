import { EngineError } from '../../engine/errors';
import { engineErrorText } from '../../engine/errorTexts';
import { translate } from '../../i18n/translate';

export const CAP_REACHED =
  'Лимит расходов исчерпан. Поднимите его в разделе «Расходы и лимиты» или повторите позже.';

/** Returns a sentence for the user when a paid speech service was not used or has failed. */
export const speechErrorText = (error: unknown): string =>
  error instanceof EngineError && error.code === 'spend_cap_reached'
    ? translate(CAP_REACHED)
    : engineErrorText(error);
