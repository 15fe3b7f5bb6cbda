import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useChat } from '../ChatParts';
import './QuotaIndicator.css';

/**
 * The remaining usage of the current model. Shown at the top of the plus menu and of the model
 * sheet.
 */
export function QuotaIndicator() {
  const { t } = useI18n();
  const { readiness } = useChat();
  const access = useStore(readiness, (state) => (state.isOnStarter ? null : state.ownAccess));
  const isSponsored = useStore(readiness, (state) => state.isSponsored);
  const starter = useStore(readiness, (state) => state.starter);
  if (isSponsored) return null;
  if (!access) {
    return starter && <Screen name="StarterPill" as="background" props={{ status: starter }} />;
  }
  return (
    <span className="byo-pill678" data-byo-pill678 role="status">
      {t(
        access === 'subscription'
          ? 'Ваша подписка · без лимита Tolva'
          : 'Ваш ИИ · без лимита Tolva',
      )}
    </span>
  );
}
