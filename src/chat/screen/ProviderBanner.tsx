/*
 * Asks the user to connect an AI when no own model is ready. The readiness store gives the answer;
 * while its check is still running, the bots in the engine store give a provisional one. The
 * banner also needs full access and a chat that is not read-only. "Later" is kept in a store of
 * this module, so it hides the banner in each chat that renders it.
 */
import { CircleAlert } from 'lucide-react';
import { whenPersonLeaves } from '../../engine/pageEvents';
import { hasFullAccess } from '../../engine/session';
import { createStore } from '../../engine/store';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useChat } from '../ChatParts';
import { onlyPractises } from '../readiness/onlyPractises';
import { Banner } from './Banner';

/** What was answered with "Later" holds for all chats, until the page opens anew. */
const putOff = createStore({ provider: false });
// The store belongs to the module, so closing or switching a chat does not clear it. Only this
// callback sets it back.
whenPersonLeaves(() => putOff.set({ provider: false }));

/** Whether no own model is ready; the bots tell it before the accounts are known. */
function useNeedsProvider(): boolean {
  const { engine, readiness } = useChat();
  const isNeeded = useStore(readiness, (state) => state.needsProvider);
  const isChecking = useStore(readiness, (state) => state.check === 'checking');
  const isLikely = useStore(engine, onlyPractises);
  // The guess from the bots counts only during the check. With `check` at 'checking' and
  // `needsProvider` still false, `onlyPractises` decides; after that its result is ignored.
  return isNeeded || (isChecking && isLikely);
}

/** Comes with the first messages, which would else move or be covered when it is drawn. */
export function ProviderBanner() {
  const { t } = useI18n();
  const { engine, readiness, view } = useChat();
  const { ways } = useWorkspace();
  const isNeeded = useNeedsProvider();
  const isPutOff = useStore(putOff, (state) => state.provider);
  const isReadOnly = useStore(view, (state) => state.isReadOnly);
  const mayConnect = useStore(engine, hasFullAccess);
  const isEmpty = useStore(engine, (state) => state.selectedMessages.length === 0);
  const hasNoModel = useStore(readiness, (state) => state.hasNoModel);
  // Comes after all hooks, which must run in the same order on each render. Without any model an
  // empty chat shows no banner, but the first message brings it up.
  if (!isNeeded || !mayConnect || isPutOff || isReadOnly || (hasNoModel && isEmpty)) return null;
  return (
    <Banner
      className="provider-onboarding"
      icon={<CircleAlert aria-hidden="true" />}
      actions={
        <>
          <Button size="sm" onClick={ways.onConnectAI}>
            {t('Подключить ИИ')}
          </Button>
          <Button
            variant="ghost"
            size="sm"
            title={t('Скрыть, пока вы снова не откроете Tolva')}
            onClick={() => putOff.set({ provider: true })}
          >
            {t('seq73.pk_later')}
          </Button>
        </>
      }
    >
      <strong>{t('Подключите ИИ, чтобы получить ответ')}</strong>
      <span>{t('Можно использовать имеющуюся подписку или добавить API-ключ.')}</span>
    </Banner>
  );
}
