import { useI18n } from '../../i18n/I18nProvider';
import './LeaveHint.css';

/** Stands behind a stage, and shows itself to those who have come there by the keyboard. */
export function LeaveHint() {
  const { t } = useI18n();
  return (
    <p className="leave-hint">{t('Клавиши работают на странице. F6 — вернуться к кнопкам')}</p>
  );
}
