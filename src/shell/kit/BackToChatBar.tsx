import { ArrowLeft } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import './BackToChatBar.css';

/** The bar above a pane that replaces the chat on a phone. */
export function BackToChatBar({ onBack }: { onBack: () => void }) {
  const { t } = useI18n();
  // The translated text starts with an arrow, which the icon replaces.
  const label = t('← Назад в чат').replace(/^[←\s]+/, '');
  return (
    <div className="seq61-pane-back" data-seq61-pane-back="">
      <button type="button" data-seq61-back-chat="" aria-label={label} onClick={() => onBack()}>
        <ArrowLeft aria-hidden />
        {label}
      </button>
    </div>
  );
}
