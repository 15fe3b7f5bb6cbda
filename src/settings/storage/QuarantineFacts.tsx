/*
 * Shows the quarantine period and that automatic deletion is off.
 */
import { useI18n } from '../../i18n/I18nProvider';

export function QuarantineFacts() {
  const { t } = useI18n();
  return (
    <strong>
      {t('Карантин: 21 день')} · {t('Автоудаление: ВЫКЛ')}
    </strong>
  );
}
