import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';
import { onlyPractises } from '../readiness/onlyPractises';
import { ConnectBanner } from './ConnectBanner';

/**
 * Says who answers until an AI is connected. It comes with the first messages, which would else move or
 * be covered when it is drawn: the bots tell it before the accounts are known.
 */
export function PracticeBanner() {
  const { t } = useI18n();
  const { engine, readiness } = useChat();
  const isKnown = useStore(readiness, (state) => state.onlyPractises);
  const isChecking = useStore(readiness, (state) => state.check === 'checking');
  const isLikely = useStore(engine, onlyPractises);
  if (!isKnown && !(isChecking && isLikely)) return null;
  return (
    <ConnectBanner>
      <strong>{t('Пока отвечает учебный бот')}</strong>
      <span className="practice-banner__how">
        {t('Настоящие ответы даст ваша подписка на ИИ или API-ключ.')}
      </span>
    </ConnectBanner>
  );
}
