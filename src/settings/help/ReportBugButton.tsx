/*
 * Clicking calls `openBugReport`, so this button holds no dialog state and can stand on any page.
 */
import { Bug } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { openBugReport } from './reports';

export function ReportBugButton() {
  const { t } = useI18n();
  return (
    <Button data-report-bug-open="settings" onClick={openBugReport}>
      <Bug size={16} aria-hidden="true" />
      {t('Сообщить об ошибке')}
    </Button>
  );
}
