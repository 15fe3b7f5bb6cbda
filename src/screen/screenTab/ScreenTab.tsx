import { useEffect, useRef, useState } from 'react';
import { screenMessageImageUrl, takeScreenshot } from '../../engine/endpoints/screens';
import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { sidePanel } from '../../shell/stores/sidePanel';
import {
  canInput,
  controlMode,
  hasLivePicture,
  hasViewer,
  isControlFree,
} from '../browser/browserState';
import { FullscreenBrowser } from '../browser/fullscreen/FullscreenBrowser';
import { Notices } from '../browser/Notices';
import { PageNavigation } from '../browser/PageNavigation';
import { PageRequests } from '../browser/requests/PageRequests';
import { TabStrip } from '../browser/TabStrip';
import { TypeTextForm } from '../browser/TypeTextForm';
import { type BrowserStream, getPanelSize, useBrowserStream } from '../browser/useBrowserStream';
import { useSteering } from '../browser/useSteering';
import { lastScreenMessage } from '../panel/screenMessages';
import { changeScreenControl, controlledScreens } from './controlledScreens';
import { ScreenControls } from './ScreenControls';
import { ScreenStage } from './ScreenStage';
import './ScreenTab.css';

interface ScreenNotesProps {
  stream: BrowserStream;
  isHolding: boolean;
  isSteering: boolean;
  /** Who controls the browser, or "screen" if a screenshot is shown instead. */
  mode: string;
  error: string | null;
}

/** Explains who is in control, and shows errors. */
function ScreenNotes({ stream, isHolding, isSteering, mode, error }: ScreenNotesProps) {
  const { t } = useI18n();
  const controlText = isSteering
    ? 'Вы управляете: нажимайте, кликайте и прокручивайте прямо на экране. Бот ждёт, пока вы вернёте управление.'
    : 'Вы управляете. Бот ждёт, пока вы вернёте управление.';
  return (
    <div className="browser-notices">
      {isHolding && <p role="status">{t(controlText)}</p>}
      {mode === 'held-elsewhere' && (
        <p role="status">{t('Управление уже у человека в другом окне.')}</p>
      )}
      {mode !== 'screen' && <Notices stream={stream} error={error} />}
      {mode === 'screen' && error && <p role="alert">{error}</p>}
    </div>
  );
}

interface ScreenStatusProps {
  stream: BrowserStream;
  isLive: boolean;
  hasShot: boolean;
}

/** The kind of the picture below, and the URL of the page. */
function ScreenStatus({ stream, isLive, hasShot }: ScreenStatusProps) {
  const { t } = useI18n();
  const phase = useStore(stream.state, (state) => state.phase);
  const url = useStore(stream.state, (state) => state.url);
  const isConnecting = phase === 'connecting' || phase === 'reconnecting';

  let text = 'Браузер не открыт';
  if (isLive && phase === 'waiting') text = 'Браузер на паузе';
  else if (isLive && !isConnecting) text = 'Браузер · эфир';
  else if (hasShot && !isLive) text = 'Последний снимок';
  else if (isConnecting) text = 'Подключаем…';

  return (
    <p className="side577-status">
      <span className={isLive && !isConnecting ? 'screen-dot is-live' : 'screen-dot'} />
      <strong>{t(text)}</strong>
      {!isLive && phase === 'asleep' && <span>{t('Компьютер спит')}</span>}
      {isLive && url && <span title={url}>{url.replace(/^https?:\/\//, '')}</span>}
    </p>
  );
}

/** Shows the browser of the open thread's bot live, or the latest screenshot of its screen. */
export function ScreenTab() {
  const { engine } = useWorkspace();
  const selection = useStore(engine, (state) => state.selection);
  const { botId = '', threadId = '' } = selection ?? {};
  // The key resets all state, so that an action for one bot cannot continue in the view of
  // another.
  return <BotScreen key={`${botId} ${threadId}`} botId={botId} threadId={threadId} />;
}

/** Returns the image URL of the requested screen message, or of the newest one. */
function useScreenshotUrl(threadId: string, version: number): string | undefined {
  const { engine } = useWorkspace();
  const requestedId = useStore(sidePanel.state, (state) => state.screenMessageId);
  const message = useStore(
    engine,
    ({ selectedMessages }) =>
      selectedMessages.find(({ id, kind }) => id === requestedId && kind === 'screen') ??
      lastScreenMessage(selectedMessages),
  );
  if (!message) return undefined;
  const address = screenMessageImageUrl(threadId, message.id);
  return version > 0 ? `${address}?v=${version}` : address;
}

function BotScreen({ botId, threadId }: { botId: string; threadId: string }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const stage = useRef<HTMLDivElement>(null);
  const stream = useBrowserStream(botId, threadId, true);
  const steering = useSteering(stream.driver, stage);
  const [version, setVersion] = useState(0);
  const [isFull, setIsFull] = useState(false);
  const shot = useScreenshotUrl(threadId, version);

  const isLive = useStore(stream.state, hasLivePicture);
  const phase = useStore(stream.state, (state) => state.phase);
  const isOwned = useStore(stream.state, (state) => state.control.owned);
  const isSteering = useStore(stream.state, canInput) && isLive;
  const isScreenHeld = useStore(controlledScreens, (held) => held[botId] === true);
  // The stream reports who is in control even while the browser is still starting.
  const isConnected = useStore(stream.state, hasViewer);
  const isInControl = isLive || isConnected ? isOwned : isScreenHeld;
  const isFree = useStore(stream.state, isControlFree);
  useEffect(() => {
    // Corrects the stored value. After a restart the engine no longer knows that the user was in
    // control.
    if (isFree) controlledScreens.set({ [botId]: false });
  }, [isFree, botId]);
  const liveMode = useStore(stream.state, controlMode);
  const mode = isLive ? liveMode : 'screen';

  async function steer(action: 'take' | 'release'): Promise<void> {
    if (!isLive && !isConnected) {
      await steering.step(action, () => changeScreenControl(engine.api, botId, action));
      // Taking control wakes a sleeping screen, so its browser may be available now.
      stream.driver?.checkForBrowser();
    } else if ((await steering[action]()) && action === 'release') {
      controlledScreens.set({ [botId]: false });
    }
  }
  const exitFullscreen = () => {
    setIsFull(false);
    stream.driver?.resize(getPanelSize());
  };
  const refresh = async () => {
    const isTaken = await steering.step('shot', () => takeScreenshot(engine.api, botId, threadId));
    if (isTaken) setVersion(version + 1);
  };

  return (
    <section
      className="side577-screen"
      aria-label={t('Экран')}
      data-side577-live={isLive ? 'browser' : shot ? 'screen' : phase}
      data-side577-mode={mode}
    >
      <ScreenStatus stream={stream} isLive={isLive} hasShot={shot !== undefined} />
      {isLive && <TabStrip stream={stream} />}
      {isSteering && <PageNavigation stream={stream} />}
      {/* The key resets the zoom when the view changes between the live page and a screenshot. */}
      <ScreenStage
        key={String(isLive)}
        {...{ stage, stream, steering, isLive, isSteering, shot }}
      />
      {(isLive || shot) && (
        <ScreenControls
          {...{ stream, isLive, isHolding: isInControl }}
          running={steering.running}
          onSteer={steer}
          onRefresh={refresh}
          onFull={() => setIsFull(true)}
        />
      )}
      <ScreenNotes
        {...{ stream, isHolding: isInControl, isSteering, mode }}
        error={steering.error}
      />
      {isLive && <PageRequests stream={stream} stage={stage} />}
      {isSteering && (
        <TypeTextForm stream={stream} dataAttributes={{ 'data-side577-typeinput': '' }} />
      )}
      {isFull && <FullscreenBrowser stream={stream} onExit={exitFullscreen} />}
    </section>
  );
}
