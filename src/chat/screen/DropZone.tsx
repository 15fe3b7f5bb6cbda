/*
 * Tells the user to release the dragged files; it only displays this and handles no drop itself.
 */
import { Upload } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';

export function DropZone() {
  const { t } = useI18n();
  return (
    <div className="chat-drop-zone" role="status">
      <Upload aria-hidden="true" />
      <strong>{t('Отпустите файлы в чат')}</strong>
      <span>{t('Они появятся в сообщении перед отправкой')}</span>
    </div>
  );
}
