import { offersSubscriptions } from '../../engine/records/isInstanceReady';
import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';
import { allBotsUsePractice } from '../readiness/allBotsUsePractice';
import { ConnectBanner } from './ConnectBanner';

/**
 * Shown while the practice bot answers because no AI is connected. The banner renders together
 * with the first messages. If it appeared later, it would move or cover them. The accounts may
 * not have loaded by then, but the bots' own data already shows the practice mode.
 */
export function PracticeBanner() {
  const { t } = useI18n();
  const { engine, readiness } = useChat();
  const isKnown = useStore(readiness, (state) => state.usesOnlyPractice);
  const isChecking = useStore(readiness, (state) => state.check === 'checking');
  const isLikely = useStore(engine, allBotsUsePractice);
  const canSignIn = useStore(engine, (state) => offersSubscriptions(state.instances));
  if (!isKnown && !(isChecking && isLikely)) return null;
  return (
    <ConnectBanner>
      <strong>{t('Пока отвечает учебный бот')}</strong>
      <span className="practice-banner__how">
        {canSignIn
          ? t('Настоящие ответы даст ваша подписка на ИИ или API-ключ.')
          : t('Настоящие ответы даст API-ключ или свой сервер моделей.')}
      </span>
    </ConnectBanner>
  );
}
