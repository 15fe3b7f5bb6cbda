import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';
import './QuotaIndicator.css';

/** How much the current model may still be used: on top of the plus menu and of the model sheet. */
export function QuotaIndicator() {
  const { t } = useI18n();
  const { readiness } = useChat();
  const isOnOwnAccount = useStore(readiness, (state) => state.isOnOwnAccount);
  if (!isOnOwnAccount) return null;
  return (
    <span className="byo-pill678" data-byo-pill678 role="status">
      {t('Ваша подписка · без лимита Tolva')}
    </span>
  );
}
