/*
 * Draws the sidebar button that opens the updates, with a dot and a matching spoken label when the
 * reports store has an available update.
 */
import { Newspaper } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';
import { useStore } from '../../kit/useStore';
import { useWorkspace } from '../../screens/useWorkspace';

export function UpdatesEntry({ onClick }: { onClick: () => void }) {
  const { t } = useI18n();
  const { reports } = useWorkspace();
  // Until a status exists this is null, and the button keeps its neutral label and has no dot.
  const update = useStore(reports, (state) => state.updates?.status ?? null);
  const isAvailable = update?.updateAvailable ?? false;
  // The test is for not being "routine", so an unknown or missing severity gets the critical dot
  // and the security wording.
  const isCritical = isAvailable && update?.severity !== 'routine';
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
