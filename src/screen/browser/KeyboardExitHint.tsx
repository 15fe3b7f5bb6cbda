import { useI18n } from '../../i18n/I18nProvider';
import './KeyboardExitHint.css';

/** A hint below the browser picture, shown while the picture has the keyboard focus. */
export function KeyboardExitHint() {
  const { t } = useI18n();
  return (
    <p className="leave-hint">{t('Клавиши работают на странице. F6 — вернуться к кнопкам')}</p>
  );
}
