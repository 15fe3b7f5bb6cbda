import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';
import { usesOnlyPractice } from '../readiness/usesOnlyPractice';
import { ConnectBanner } from './ConnectBanner';

/**
 * Shown while the practice bot answers because no AI is connected. It renders together with the
 * first messages, because it would move or cover them later. The bots already show the practice
 * mode before the accounts have loaded.
 */
export function PracticeBanner() {
  const { t } = useI18n();
  const { engine, readiness } = useChat();
  const isKnown = useStore(readiness, (state) => state.usesOnlyPractice);
  const isChecking = useStore(readiness, (state) => state.check === 'checking');
  const isLikely = useStore(engine, usesOnlyPractice);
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
