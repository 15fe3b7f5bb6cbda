/*
 * Decides what the feed shows in place of messages. FeedStart tests its cases in order: loading
 * comes first, then a missing model while the engine is reachable, then the offline notice, and
 * last a start view that depends on whether the bot is the main one. The emptiness test is a
 * separate hook, so that other parts of the feed, such as the jump button, share the same
 * definition of an empty thread.
 */
import { Suspense } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { Spinner } from '../../shell/kit/Spinner';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useChat } from '../ChatParts';
import { ModelOnboarding } from '../readiness/ModelOnboarding';
import { useHasQueuedMessages } from './useHasQueuedMessages';
import { useIsMainBot } from './useIsMainBot';

const Greeting = lazyNamed(() => import('./Greeting'), 'Greeting');
const QuickActions = lazyNamed(() => import('./QuickActions'), 'QuickActions');
const OfflineNotice = lazyNamed(() => import('./OfflineNotice'), 'OfflineNotice');

/** Returns true if the thread has no messages, and none is queued or being written. */
export function useIsEmptyThread(): boolean {
  const { engine } = useChat();
  // Read on its own line so that the hook runs on every render. Inside the `&&` below it would be
  // skipped whenever the thread has messages, which breaks React's fixed order of hooks.
  const hasWaiting = useHasQueuedMessages();
  const isEmpty = useStore(
    engine,
    (state) =>
      state.selectedMessages.length === 0 && state.selectedStream.length === 0 && !state.busy,
  );
  return isEmpty && !hasWaiting;
}

/** Replaces the messages while they load or if there are none. */
export function FeedStart({ isLoading }: { isLoading: boolean }) {
  const { t } = useI18n();
  const { engine, readiness } = useChat();
  const { callbacks } = useWorkspace();
  const isOffline = useStore(engine, (state) => state.authPhase === 'offline');
  const hasNoModel = useStore(readiness, (state) => state.hasNoModel);
  const isMainBot = useIsMainBot();

  if (isLoading) {
    return (
      <p className="feed-loading">
        <Spinner label={t('Загружаем диалог')} />
        {t('Загружаем ваш диалог…')}
      </p>
    );
  }
  // Being offline takes precedence over having no model, so a reader without a connection gets the
  // notice instead of a setup step.
  if (hasNoModel && !isOffline) return <ModelOnboarding onConnectAI={callbacks.onConnectAI} />;
  return (
    <Suspense fallback={null}>
      {isOffline ? <OfflineNotice /> : isMainBot ? <QuickActions intro /> : <Greeting />}
    </Suspense>
  );
}
