import { useI18n } from '../../i18n/I18nProvider';
import { surfaceLabel } from '../../shell/engineState/screen/surfaceRules';
import type { Surface } from '../../shell/engineState/types';

/** Says that a choice for the bot does not reach the open thread, which has a place of its own. */
export function PinnedPlaceNote({ surface }: { surface: Surface }) {
  const { t } = useI18n();
  return (
    <p className="t21-hint">
      {t('В этом диалоге закреплено своё место работы:')} {surfaceLabel(surface)}
      {t('. Настройка бота изменится для остальных диалогов.')}
    </p>
  );
}
