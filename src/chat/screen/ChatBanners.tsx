import { CircleAlert, CloudOff, RefreshCw } from 'lucide-react';
import { Suspense } from 'react';
import { whenPersonLeaves } from '../../engine/pageEvents';
import { hasFullAccess } from '../../engine/session';
import { createStore } from '../../engine/store';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Count } from '../../shell/kit/Count';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { Spinner } from '../../shell/kit/Spinner';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useChat } from '../ChatParts';
import { keepPlace } from '../feed/keepPlace';
import { Banner } from './Banner';
import { Teammates } from './Teammates';
import { useLasting } from './useLasting';
import './ChatBanners.css';

const MissingModelBanner = lazyNamed(() => import('./MissingModelBanner'), 'MissingModelBanner');

function OutboxBanner() {
  const { t } = useI18n();
  const { engine, outbox } = useChat();
  const isPhaseOffline = useStore(engine, (state) => state.authPhase === 'offline');
  const isOffline = useStore(outbox, (state) => state.offline);
  const isReconnecting = useStore(outbox, (state) => state.localReconnecting);
  const count = useStore(outbox, (state) => state.queuedCount);
  const pending = useStore(outbox, (state) => state.pendingCount);
  // A connection that comes back at once needs no banner.
  const isShown = useLasting(isOffline || count > 0, 600);
  if (!isShown) return null;

  const offlineText = isReconnecting
    ? t('Переподключаемся к локальной Tolva…')
    : t('Нет сети — сообщения уйдут сами, когда связь вернётся');
  const syncText =
    pending > 0 ? t('Отправляем сообщения из очереди…') : t('Часть сообщений ещё не отправлена');
  return (
    <Banner
      className={`outbox-banner ${isOffline ? 'is-offline' : 'is-syncing'}`}
      data-outbox-local574={isReconnecting ? 'reconnecting' : undefined}
      icon={isOffline && !isReconnecting ? <CloudOff aria-hidden="true" /> : <Spinner />}
      actions={
        <>
          {count > 0 && (
            <Count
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
          ) : (
            isOffline && (
              <Button variant="ghost" size="sm" onClick={engine.refreshAll}>
                {t('Обновить данные')}
              </Button>
            )
          )}
        </>
      }
    >
      {isOffline ? offlineText : syncText}
    </Banner>
  );
}

function ConnectionBanner() {
  const { t } = useI18n();
  const { engine, outbox } = useChat();
  const isOffline = useStore(outbox, (state) => state.offline);
  const isOpening = useStore(engine, (state) => state.livePhase === 'opening');
  if (!useLasting(isOpening && !isOffline, 1500)) return null;
  return (
    <Banner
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

function CoreError() {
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

/** What was answered with "Later" holds for all chats, until the page opens anew. */
const putOff = createStore({ provider: false });
whenPersonLeaves(() => putOff.set({ provider: false }));

function ModelBanners() {
  const { t } = useI18n();
  const { engine, readiness, view } = useChat();
  const { ways } = useWorkspace();
  const isReadOnly = useStore(view, (state) => state.isReadOnly);
  const isPutOff = useStore(putOff, (state) => state.provider);
  const isUnchecked = useStore(readiness, (state) => state.check === 'unknown');
  const hasFailed = useStore(
    engine,
    (state) => state.authPhase === 'connected' && Boolean(state.sectionErrors.instances),
  );
  const hasNoModel = useStore(readiness, (state) => state.hasNoModel);
  const needsProvider = useStore(readiness, (state) => state.needsProvider);
  const mayConnect = useStore(engine, hasFullAccess);
  const isEmpty = useStore(engine, (state) => state.selectedMessages.length === 0);
  const missing = useStore(readiness, (state) => state.missing);
  // No model helps where nobody can write any more.
  if (isReadOnly) return null;
  return (
    <>
      {missing && (
        <Suspense fallback={null}>
          <MissingModelBanner missing={missing} />
        </Suspense>
      )}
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
      {needsProvider && mayConnect && !isPutOff && !(hasNoModel && isEmpty) && (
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
      )}
    </>
  );
}

function LaterBanners() {
  const { engine } = useChat();
  const hasNewDevice = useStore(engine, (state) => state.devices.some((one) => one.isNew));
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

/**
 * Tells the feed, and notices that come down from above, how much room they take; see the styles.
 * Where an open keyboard leaves no room for both, they give way to the text field.
 */
function keepRoom(banners: HTMLElement | null) {
  const chat = banners?.closest<HTMLElement>('.chat-screen');
  if (!banners || !chat) return;
  const composer = chat.querySelector<HTMLElement>('.composer-wrap');
  const { style } = document.documentElement;
  const measure = () => {
    const feed = chat.querySelector<HTMLElement>('.chat-feed');
    // Some browsers keep the reader's place themselves, and it would move twice.
    if (feed) feed.style.overflowAnchor = 'none';
    const putBack = feed && keepPlace(feed);
    const { top, height } = banners.getBoundingClientRect();
    const end = chat.getBoundingClientRect().bottom - (composer?.offsetHeight ?? 0);
    const fits = top + height <= end;
    banners.classList.toggle('is-away', !fits);
    style.setProperty('--banner-room', `${fits ? height : 0}px`);
    putBack?.();
    if (feed) feed.style.overflowAnchor = '';
  };
  measure();
  const observer = new ResizeObserver(measure);
  for (const part of [banners, chat, composer]) if (part) observer.observe(part);
  return () => {
    observer.disconnect();
    style.removeProperty('--banner-room');
  };
}

/** What the user should know, between header and conversation. */
export function ChatBanners() {
  return (
    <div className="chat-banners__place">
      <div className="chat-banners" ref={keepRoom}>
        <LaterBanners />
        <Teammates />
        <OutboxBanner />
        <ConnectionBanner />
        <CoreError />
        <ModelBanners />
      </div>
    </div>
  );
}
