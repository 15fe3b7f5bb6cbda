import { Newspaper } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';

interface UpdatesEntryProps {
  isAvailable: boolean;
  severity?: string;
  onClick: () => void;
}

export function UpdatesEntry({ isAvailable, severity, onClick }: UpdatesEntryProps) {
  const { t } = useI18n();
  const isCritical = isAvailable && severity !== 'routine';
  const news = isCritical
    ? t('Обновления: важное обновление безопасности')
    : t('Обновления: есть новая версия');
  return (
    <button
      type="button"
      className="sidebar-entry sidebar-updates-473"
      aria-label={isAvailable ? news : t('Открыть обновления')}
      onClick={() => onClick()}
    >
      <Newspaper aria-hidden="true" />
      <span>{t('Обновления')}</span>
      {isAvailable && (
        <span className={isCritical ? 'sidebar-entry__dot is-critical' : 'sidebar-entry__dot'} />
      )}
    </button>
  );
}
