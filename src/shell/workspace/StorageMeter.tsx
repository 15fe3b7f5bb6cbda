/*
 * Draws the storage figures held by the workspace store as text and a bar. It loads nothing
 * itself, and renders nothing while the store has no figures.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../kit/useStore';
import { useWorkspace } from '../screens/useWorkspace';
import { formatFileSize } from './formatFileSize';

/** Shows how much of the storage is used that all bots share. */
export function StorageMeter() {
  const { t } = useI18n();
  const { workspaceStore } = useWorkspace();
  const storage = useStore(workspaceStore, (state) => state.storage);
  if (!storage) return null;
  const { usedBytes, maxBytes } = storage;
  // A limit of zero gives an empty bar instead of a division by zero. Usage above the limit stops
  // at 100, so 150 of 100 bytes does not overflow the bar.
  const share = maxBytes > 0 ? Math.min(100, (usedBytes / maxBytes) * 100) : 0;
  return (
    <div className="storage-meter">
      <span>{t('Хранилище вложений')}</span>
      <strong>{`${formatFileSize(usedBytes)} / ${formatFileSize(maxBytes)}`}</strong>
      <span className="storage-meter__bar">
        <span style={{ width: `${share}%` }} />
      </span>
      <small>{t('Файлы всех ботов и снимки их экранов. Страницы и приложения не в счёт.')}</small>
    </div>
  );
}
