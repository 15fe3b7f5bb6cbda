import { useI18n } from '../../i18n/I18nProvider';
import { Screen } from '../screens/Screen';
import { hasScreen } from '../screens/table';

export function MemoryPage() {
  const { t } = useI18n();
  return (
    <div className="mem590-pad-r14" data-mem590-pad-r14="">
      <Screen name="MemoryPanel" />
      {hasScreen('MemoryOverview') && (
        <details className="mem590-legacy">
          <summary>{t('Обзор памяти (прежний вид)')}</summary>
          <Screen name="MemoryOverview" />
        </details>
      )}
    </div>
  );
}
