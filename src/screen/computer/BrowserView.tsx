import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { Bot } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useBack } from '../../shell/kit/useBack';
import { useStore } from '../../shell/kit/useStore';
import { FullscreenBrowser } from '../browser/fullscreen/FullscreenBrowser';
import { Notices } from '../browser/Notices';
import { PageRequests } from '../browser/requests/PageRequests';
import { TypeForm } from '../browser/TypeForm';
import { canInput, controlMode, hasFrame, hasViewer } from '../browser/types';
import type { BrowserStream } from '../browser/useBrowserStream';
import { useSteering } from '../browser/useSteering';
import { AllowSwitch } from './AllowSwitch';
import { BrowserBar } from './BrowserBar';
import { BrowserStage } from './BrowserStage';
import { ControlPill } from './ControlPill';
import { PasskeyUnavailableNote } from './PasskeyUnavailableNote';
import { passkeyChallengeKind } from './passkey';
import './BrowserView.css';

const isNarrowScreen = () => window.innerWidth <= 760;

/** While it fills the window, Escape leaves it; while the user steers, Escape belongs to the page. */
function useLeaveWhole(isActive: boolean, onLeave: () => void): void {
  const leave = useEffectEvent(onLeave);
  useEffect(() => {
    if (!isActive) return;
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      event.preventDefault();
      event.stopPropagation();
      leave();
    };
    window.addEventListener('keydown', onKeyDown, true);
    return () => window.removeEventListener('keydown', onKeyDown, true);
  }, [isActive]);
}

/** The bot's browser with everything that one can do in it. */
export function BrowserView({ bot, stream }: { bot: Bot; stream: BrowserStream }) {
  const { t } = useI18n();
  const { driver, state } = stream;
  const stage = useRef<HTMLDivElement>(null);
  const steering = useSteering(driver, stage);
  const [isWhole, setIsWhole] = useState(false);
  const [isComfortable, setIsComfortable] = useState(isNarrowScreen);
  const [seenPasskey, setSeenPasskey] = useState('');

  const phase = useStore(state, (now) => now.phase);
  const mode = useStore(state, controlMode);
  const isShown = useStore(state, hasFrame);
  const isKnown = useStore(state, hasViewer);
  const url = useStore(state, (now) => now.url);
  const isSteering = useStore(state, canInput);
  const isOpen = bot.browser !== false && phase !== 'denied';
  useLeaveWhole(isWhole && mode !== 'controlling', () => setIsWhole(false));
  useBack(isWhole ? () => setIsWhole(false) : null);

  return (
    <div
      className="comp589-browser"
      // The panel below it no longer hears Escape.
      {...(isWhole && { role: 'dialog', 'aria-modal': true, 'aria-label': t('Браузер') })}
      data-comp589-mode={mode}
      data-comp589-phase={phase}
      data-comp589-full={isWhole ? '1' : '0'}
    >
      <AllowSwitch bot={bot} />
      <BrowserStage {...{ bot, stage, stream, steering }} isCovered={isComfortable} />
      {isOpen && isShown && <ControlPill stream={stream} steering={steering} />}
      {isShown && <Notices stream={stream} error={steering.error} />}
      {passkeyChallengeKind(url) && url !== seenPasskey && (
        <PasskeyUnavailableNote onClose={() => setSeenPasskey(url)} />
      )}
      <PageRequests stream={stream} stage={stage} />
      {isSteering && <TypeForm stream={stream} />}
      <BrowserBar stream={stream} isWhole={isWhole} onWhole={setIsWhole} />
      <footer className="comp589-foot">
        {mode !== 'controlling' && isShown && (
          <p>{t('Возьмите управление, чтобы кликать и печатать.')}</p>
        )}
        <Button
          size="sm"
          disabled={!isOpen}
          title={t('Экран для телефона: прокрутка, клавиатура и код 2FA')}
          onClick={() => setIsComfortable(true)}
        >
          📱 {t('Удобный режим')}
        </Button>
        <Button size="sm" disabled={!isKnown} onClick={() => driver?.toolbar({ type: 'restart' })}>
          {t('Перезапустить браузер')}
        </Button>
      </footer>
      {isComfortable && isOpen && (
        <FullscreenBrowser stream={stream} onExit={() => setIsComfortable(false)} />
      )}
    </div>
  );
}
