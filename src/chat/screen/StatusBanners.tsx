/*
 * Gathers the banners that tell about the account, the connection, unsent messages and the models.
 * Each banner subscribes to the stores it needs and renders nothing when it has nothing to say, so
 * the two exported components only set the order. Problems that often pass by themselves are shown
 * after a delay. `useConnectionLoss` keeps the outbox and connection banners apart: the first
 * reports a known loss, the second a connection that is opening without one.
 */
import { CircleAlert, CloudOff, RefreshCw } from 'lucide-react';
import { Suspense, useState } from 'react';
import { offersSubscriptions } from '../../engine/records/isInstanceReady';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { CountBadge } from '../../shell/kit/CountBadge';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { Spinner } from '../../shell/kit/Spinner';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useChat } from '../ChatParts';
import { useIsEmptyThread } from '../feed/FeedStart';
import { Banner } from './Banner';
import { ConnectBanner } from './ConnectBanner';
import { useDelayedTrue } from './useDelayedTrue';
import { WaitingForTeammates } from './WaitingForTeammates';

/**
 * Loaded when first rendered, which happens only after the user opens the list. The `Suspense`
 * around it shows nothing meanwhile.
 */
const UnsentMessages = lazyNamed(() => import('../message/UnsentMessages'), 'UnsentMessages');
const MissingModelBanner = lazyNamed(() => import('./MissingModelBanner'), 'MissingModelBanner');

/**
 * Publishes the height of a banner as a CSS variable, which makes the feed taller while the
 * banner is shown. Even a short conversation can then scroll by this height, so that the visible
 * text stays in place.
 */
function reserveScrollSpace(banner: HTMLElement | null) {
  // Used as a ref callback. React calls it when the banner is attached and runs the returned
  // function when it is removed. It is defined outside the components, so its identity is stable
  // and a new render does not measure again.
  if (!banner) return;
  const { style } = document.documentElement;
  // The gap between the banner and its neighbour takes up room too. A `rowGap` of "8px" and a
  // banner of 40 pixels give "48px"; the value "normal" parses to NaN and counts as 0.
  const gap = Number.parseFloat(getComputedStyle(banner.parentElement as Element).rowGap) || 0;
  style.setProperty('--passing-room', `${banner.offsetHeight + gap}px`);
  return () => void style.removeProperty('--passing-room');
}

/**
 * Returns why the engine cannot be reached, or null if it can. Each new attempt to connect clears
 * the state for a moment, so the last value is kept until the connection is open. Otherwise the
 * banner would flicker.
 */
function useConnectionLoss(): 'offline' | 'reconnecting' | null {
  const { engine, outbox } = useChat();
  const isOffline = useStore(outbox, (state) => state.offline);
  const isReconnecting = useStore(outbox, (state) => state.localReconnecting);
  const isTrying = useStore(engine, (state) => state.livePhase === 'opening');
  // Each component that calls the hook has its own copy of this value.
  const [last, setLast] = useState<'offline' | 'reconnecting' | null>(null);
  // A local reconnect wins over being offline. Suppose `last` is 'offline' and a new attempt
  // clears `offline` while the phase is 'opening': the result stays 'offline'. When the phase
  // becomes 'open', it is null. On the first connection `last` is still null, so no loss is
  // reported.
  const now = isReconnecting ? 'reconnecting' : isOffline ? 'offline' : isTrying ? last : null;
  // Setting state while rendering makes React render again at once. The condition ends this,
  // because the second pass computes the same value as `last`.
  if (now !== last) setLast(now);
  return now;
}

/** Opens the failed messages that the current chat does not show. */
function UnsentElsewhere() {
  const { t } = useI18n();
  const { engine, outbox } = useChat();
  const threadId = useStore(engine, (state) => state.selection?.threadId);
  const items = useStore(outbox, (state) => state.items);
  const [isOpen, setIsOpen] = useState(false);
  // While the list is open, a message stays in it during another attempt.
  const unsent = items.filter(
    (item) => item.threadId !== threadId && (isOpen || item.status === 'failed'),
  );
  // Closes the list once its last message is gone. Otherwise `isOpen` would stay true, and the
  // next message queued in another thread would open the list without a click.
  if (isOpen && unsent.length === 0) setIsOpen(false);
  if (unsent.length === 0) return null;
  return (
    <>
      <Button variant="ghost" size="sm" onClick={() => setIsOpen(true)}>
        {t('Открыть')}
      </Button>
      {isOpen && (
        <Suspense fallback={null}>
          <UnsentMessages items={unsent} onClose={() => setIsOpen(false)} />
        </Suspense>
      )}
    </>
  );
}

/**
 * Tells about a lost connection and about messages that wait to be sent. The loss takes precedence
 * for the text, the icon and the button; only without one does the banner describe the queue.
 */
function OutboxBanner() {
  const { t } = useI18n();
  const { engine, outbox } = useChat();
  const isPhaseOffline = useStore(engine, (state) => state.authPhase === 'offline');
  const connectionLoss = useConnectionLoss();
  const isOffline = connectionLoss !== null;
  const isReconnecting = connectionLoss === 'reconnecting';
  const count = useStore(outbox, (state) => state.queuedCount);
  const pending = useStore(outbox, (state) => state.pendingCount);
  // Does not show short interruptions.
  const isShown = useDelayedTrue(isOffline || count > 0, 600);
  // From here on the banner is visible, either for the loss or for the queue.
  if (!isShown) return null;

  const offlineText = isReconnecting
    ? t('Переподключаемся к локальному Tolva…')
    : t('Нет сети — сообщения уйдут сами, когда связь вернётся');
  const syncText =
    pending > 0 ? t('Отправляем сообщения из очереди…') : t('Часть сообщений ещё не отправлена');
  // The spinner means that something is going on right now. Online with 2 queued and 0 pending,
  // the icon is a still warning; with 1 pending it spins. While offline, pending messages do not
  // make it spin, but a local reconnect does.
  const isWorking = isReconnecting || (!isOffline && pending > 0);
  const StaticIcon = isOffline ? CloudOff : CircleAlert;
  const icon = isWorking ? <Spinner /> : <StaticIcon aria-hidden="true" />;
  return (
    <Banner
      ref={reserveScrollSpace}
      className={`outbox-banner ${isOffline ? 'is-offline' : 'is-syncing'}`}
      data-outbox-local574={isReconnecting ? 'reconnecting' : undefined}
      icon={icon}
      actions={
        <>
          {count > 0 && (
            <CountBadge
              className="outbox-banner__count count--calm"
              value={count}
              role="img"
              aria-label={t('В очереди: {value0}', { value0: count })}
            />
          )}
          {isPhaseOffline ? (
            <Button variant="ghost" size="sm" onClick={engine.checkSession}>
              {t('Подключиться снова')}
            </Button>
          ) : isOffline ? (
            <Button variant="ghost" size="sm" onClick={engine.refreshAll}>
              {t('Обновить данные')}
            </Button>
          ) : (
            <UnsentElsewhere />
          )}
        </>
      }
    >
      {isOffline ? offlineText : syncText}
    </Banner>
  );
}

/**
 * Covers an attempt to connect that takes long although no loss is known. During a loss it stays
 * away, because `OutboxBanner` already reports it.
 */
function ConnectionBanner() {
  const { t } = useI18n();
  const { engine } = useChat();
  const isOffline = useConnectionLoss() !== null;
  const phase = useStore(engine, (state) => state.livePhase);
  // Once true, this stays true while the component is mounted. A first attempt of 4 seconds
  // therefore shows nothing, but a later one of 4 seconds brings the banner up after 1.5.
  const [hasBeenOpen, setHasBeenOpen] = useState(false);
  if (phase === 'open' && !hasBeenOpen) setHasBeenOpen(true);
  // The first connection of a new page gets more time, because it may be slow.
  const delay = hasBeenOpen ? 1500 : 10_000;
  if (!useDelayedTrue(phase === 'opening' && !isOffline, delay)) return null;
  return (
    <Banner
      ref={reserveScrollSpace}
      className="connection-banner"
      icon={<Spinner />}
      actions={
        <Button variant="ghost" size="sm" onClick={engine.refreshAll}>
          {t('Обновить данные')}
        </Button>
      }
    >
      {t('Восстанавливаем живое соединение и проверяем новые сообщения.')}
    </Banner>
  );
}

/**
 * Shows the engine's error text as it is, without translating it. The role "alert" lets screen
 * readers announce it at once.
 */
function EngineErrorBanner() {
  const { t } = useI18n();
  const { engine } = useChat();
  const error = useStore(engine, (state) => state.coreError);
  if (!error) return null;
  return (
    <Banner
      className="inline-error"
      role="alert"
      icon={<CircleAlert aria-hidden="true" />}
      actions={
        <Button size="sm" onClick={engine.refreshAll}>
          {t('Повторить')}
        </Button>
      }
    >
      {error}
    </Banner>
  );
}

/**
 * Handles two separate problems, which may show together: the models could not be checked, or the
 * selected one is missing.
 */
function ModelBanners() {
  const { t } = useI18n();
  const { engine, readiness, view } = useChat();
  const isReadOnly = useStore(view, (state) => state.isReadOnly);
  const isUnchecked = useStore(readiness, (state) => state.check === 'unknown');
  // A failed load counts only while the session is connected. In other phases the failure is not
  // blamed on the models.
  const hasFailed = useStore(
    engine,
    (state) => state.authPhase === 'connected' && Boolean(state.sectionErrors.instances),
  );
  const missing = useStore(readiness, (state) => state.missing);
  // A read-only chat needs no model.
  if (isReadOnly) return null;
  return (
    <>
      {isUnchecked && hasFailed && (
        <Banner
          className="model-check-error-825"
          data-model-check="error"
          icon={<CircleAlert aria-hidden="true" />}
          actions={
            <Button variant="ghost" size="sm" onClick={engine.refreshInstances}>
              <RefreshCw aria-hidden="true" />
              {t('Проверить снова')}
            </Button>
          }
        >
          {t(
            'Не удалось проверить модели. Отправка доступна; повторите проверку, если ответ не придёт.',
          )}
        </Banner>
      )}
      {missing && (
        <Suspense fallback={null}>
          <MissingModelBanner missing={missing} />
        </Suspense>
      )}
    </>
  );
}

/** Shown if none of the user's own models is ready. An empty conversation shows this itself. */
function ProviderBanner() {
  const { t } = useI18n();
  const { engine, readiness } = useChat();
  const canSignIn = useStore(engine, (state) => offersSubscriptions(state.instances));
  const needsProvider = useStore(readiness, (state) => state.needsProvider);
  const hasNoModel = useStore(readiness, (state) => state.hasNoModel);
  const isEmpty = useIsEmptyThread();
  // Both parts are needed to leave the message to the empty conversation. If `hasNoModel` is
  // false, this banner appears even in an empty thread.
  if (!needsProvider || (hasNoModel && isEmpty)) return null;
  return (
    <ConnectBanner icon={<CircleAlert aria-hidden="true" />}>
      <strong>{t('Подключите ИИ, чтобы получить ответ')}</strong>
      <span>
        {canSignIn
          ? t('Можно использовать имеющуюся подписку или добавить API-ключ.')
          : t('Добавьте API-ключ или свой сервер моделей.')}
      </span>
    </ConnectBanner>
  );
}

/** Banners about the account, above all others. */
export function AccountBanners() {
  const { engine } = useChat();
  // The selector returns a boolean instead of the list, so changes to the devices matter here only
  // if the answer changes.
  const hasNewDevice = useStore(engine, (state) => state.devices.some((one) => one.isNew));
  // The offline banner stays mounted and gets its visibility as a prop, unlike the card above,
  // which is mounted only when needed.
  const show = useStore(engine, (state) => state.authPhase === 'offline');
  return (
    <>
      {hasNewDevice && (
        <Screen name="NewDeviceCardSlot" as="background" props={{ slot: 'chat', priority: 1 }} />
      )}
      <Screen name="OfflineUpgradeBanner" as="background" props={{ show }} />
    </>
  );
}

/** Banners that may appear while the user reads the conversation. */
export function StatusBanners() {
  // The order here is the order on the screen. This component reads no store itself, so a change
  // in one banner's data does not render the others.
  return (
    <>
      <WaitingForTeammates />
      <OutboxBanner />
      <ConnectionBanner />
      <EngineErrorBanner />
      <ModelBanners />
      <ProviderBanner />
    </>
  );
}
