/*
 * Assembles the browser view of one bot around a stream that the caller passes in. The parts read
 * that stream themselves; this component adds what they share, namely the `stage` ref, the
 * steering and the two ways to enlarge the browser. Maximizing keeps the same elements and only
 * changes the attributes of the container, while full screen mounts a separate `FullscreenBrowser`
 * and tells the stage to stop resizing the page. The phase, the control mode and the presence of a
 * frame decide which controls appear or are enabled.
 */
import { Maximize2, Minimize2, X } from 'lucide-react';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { emitPageEvent } from '../../engine/pageEvents';
import type { Bot } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { IconButton } from '../../shell/kit/IconButton';
import { useBack } from '../../shell/kit/useBack';
import { useStore } from '../../shell/kit/useStore';
import { canInput, controlMode, hasFrame, hasViewer } from '../browser/browserState';
import { FullscreenBrowser } from '../browser/fullscreen/FullscreenBrowser';
import { Notices } from '../browser/Notices';
import { PageNavigation } from '../browser/PageNavigation';
import { PageRequests } from '../browser/requests/PageRequests';
import { TabStrip } from '../browser/TabStrip';
import { TypeTextForm } from '../browser/TypeTextForm';
import type { BrowserStream } from '../browser/useBrowserStream';
import { useSteering } from '../browser/useSteering';
import { AllowBrowserSwitch } from './AllowBrowserSwitch';
import { BrowserStage } from './BrowserStage';
import { ControlPill } from './ControlPill';
import { passkeyChallengeKind } from './passkey';
import './BrowserView.css';

/**
 * Offers two ways past a login that asks for a passkey: connect the service as an app, which the
 * page event starts, or pick another login method on the site. The parent decides when the note
 * appears and remembers that it was closed.
 */
function PasskeyUnavailableNote({ onClose }: { onClose: () => void }) {
  const { t } = useI18n();
  return (
    <section className="comp589-passkey">
      <header>
        <strong>{t('Этот браузер не может использовать ваш Passkey')}</strong>
        <IconButton label={t('Закрыть')} onClick={onClose}>
          <X aria-hidden="true" />
        </IconButton>
      </header>
      <ol>
        <li>
          <button type="button" onClick={() => emitPageEvent('tolva:open-apps-589')}>
            {t('Подключите сервис в «Приложения и коннекторы»')}
          </button>
          {' — '}
          {t('бот получит доступ без входа в браузере.')}
        </li>
        <li>{t('Или выберите на сайте «Другой способ входа»: пароль и код.')}</li>
      </ol>
    </section>
  );
}

interface BrowserBarProps {
  stream: BrowserStream;
  isMaximized: boolean;
  onMaximize: (isWhole: boolean) => void;
}

/** The tabs, navigation buttons and address field of the browser. */
function BrowserBar({ stream, isMaximized, onMaximize }: BrowserBarProps) {
  const { t } = useI18n();
  return (
    <div className="comp589-bar">
      <TabStrip stream={stream} canEdit />
      <div>
        <PageNavigation stream={stream} />
        <IconButton
          label={isMaximized ? t('Свернуть') : t('Во весь экран')}
          onClick={() => onMaximize(!isMaximized)}
        >
          {isMaximized ? <Minimize2 aria-hidden="true" /> : <Maximize2 aria-hidden="true" />}
        </IconButton>
      </div>
    </div>
  );
}

/**
 * 760 itself still counts as narrow, 761 does not.
 */
const isNarrowScreen = () => window.innerWidth <= 760;

/**
 * Returns a maximized browser to its normal size when Escape is pressed. Inactive while the user
 * is in control, because Escape then goes to the page.
 */
function useExitOnEscape(isActive: boolean, onLeave: () => void): void {
  // Callers pass a new arrow function on each render. The effect event calls the newest one, so
  // the listener does not have to be registered again each time.
  const exit = useEffectEvent(onLeave);
  useEffect(() => {
    if (!isActive) return;
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      event.preventDefault();
      event.stopPropagation();
      exit();
    };
    // The capture phase on `window` comes before the handlers of elements further down, so
    // together with `stopPropagation` the key is used up here and closes nothing else.
    window.addEventListener('keydown', onKeyDown, true);
    // The `true` has to match the registration, or the listener would not be removed.
    return () => window.removeEventListener('keydown', onKeyDown, true);
  }, [isActive]);
}

/** The bot's browser with all its controls. */
export function BrowserView({ bot, stream }: { bot: Bot; stream: BrowserStream }) {
  const { t } = useI18n();
  const { driver, state } = stream;
  const stage = useRef<HTMLDivElement>(null);
  // Steering gets the same ref as the stage, so that taking control can move the focus to the
  // picture.
  const steering = useSteering(driver, stage);
  const [isMaximized, setIsMaximized] = useState(false);
  // The function is passed, not called, so React runs it for the first render only. A phone starts
  // in full screen, but resizing the window later neither opens nor closes it.
  const [isFullscreen, setIsFullscreen] = useState(isNarrowScreen);
  // Stores the address instead of a flag: closing the note hides it for this URL, and a challenge
  // at another URL shows it again. Only the address closed last is remembered.
  const [dismissedPasskeyUrl, setDismissedPasskeyUrl] = useState('');

  const phase = useStore(state, (now) => now.phase);
  const mode = useStore(state, controlMode);
  const isShown = useStore(state, hasFrame);
  const isConnected = useStore(state, hasViewer);
  const url = useStore(state, (now) => now.url);
  const isSteering = useStore(state, canInput);
  // Access can be denied although the bot's browser is switched on, so both conditions are needed.
  // The control pill, the full-screen view and its button depend on this value.
  const isOpen = bot.browser !== false && phase !== 'denied';
  useExitOnEscape(isMaximized && mode !== 'controlling', () => setIsMaximized(false));
  // Unlike Escape, going back leaves the maximized view even while the user is in control.
  useBack(isMaximized ? () => setIsMaximized(false) : null);

  return (
    <div
      className="comp589-browser"
      // As a modal dialog it keeps Escape from also closing the side panel.
      {...(isMaximized && { role: 'dialog', 'aria-modal': true, 'aria-label': t('Браузер') })}
      data-comp589-mode={mode}
      data-comp589-phase={phase}
      data-comp589-full={isMaximized ? '1' : '0'}
    >
      <AllowBrowserSwitch bot={bot} />
      <BrowserStage {...{ bot, stage, stream, steering }} isCovered={isFullscreen} />
      {isOpen && isShown && <ControlPill stream={stream} steering={steering} />}
      {isShown && <Notices stream={stream} error={steering.error} />}
      {passkeyChallengeKind(url) && url !== dismissedPasskeyUrl && (
        <PasskeyUnavailableNote onClose={() => setDismissedPasskeyUrl(url)} />
      )}
      <PageRequests stream={stream} stage={stage} />
      {isSteering && <TypeTextForm stream={stream} />}
      <BrowserBar stream={stream} isMaximized={isMaximized} onMaximize={setIsMaximized} />
      <footer className="comp589-foot">
        {mode !== 'controlling' && isShown && (
          <p>{t('Возьмите управление, чтобы кликать и печатать.')}</p>
        )}
        <Button
          size="sm"
          disabled={!isOpen}
          title={t('Экран для телефона: прокрутка, клавиатура и код 2FA')}
          onClick={() => setIsFullscreen(true)}
        >
          📱 {t('Удобный режим')}
        </Button>
        <Button
          size="sm"
          disabled={!isConnected}
          onClick={() => driver?.toolbar({ type: 'restart' })}
        >
          {t('Перезапустить браузер')}
        </Button>
      </footer>
      {isFullscreen && isOpen && (
        <FullscreenBrowser stream={stream} onExit={() => setIsFullscreen(false)} />
      )}
    </div>
  );
}
