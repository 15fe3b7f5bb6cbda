/*
 * Shows a given message and a close button, leaving the wording and what closing means to the
 * caller.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import './help.css';

/** Stands where a form would lead to nobody. */
export function NoReceiver({ text, onClose }: { text: string; onClose: () => void }) {
  const { t } = useI18n();
  return (
    <div className="help-page">
      <p role="status">{text}</p>
      <footer className="dialog-actions">
        <Button onClick={onClose}>{t('Закрыть')}</Button>
      </footer>
    </div>
  );
}
