import { useI18n } from '../../i18n/I18nProvider';
import { surfaceLabel } from '../../shell/engineState/screen/surfaceRules';
import type { Surface } from '../../shell/engineState/types';

/** Explains that the open thread has its own place, so a change for the bot does not affect it. */
export function PinnedSurfaceNote({ surface }: { surface: Surface }) {
  const { t } = useI18n();
  return (
    <p className="t21-hint">
      {t('В этом диалоге закреплено своё место работы:')} {surfaceLabel(surface)}
      {t('. Настройка бота изменится для остальных диалогов.')}
    </p>
  );
}
