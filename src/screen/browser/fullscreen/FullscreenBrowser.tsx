/*
 * Draws the bot's browser as a modal dialog in document.body and holds what its parts share: the
 * stage ref, the steering object and the touch mode. The stream supplies a driver for commands and
 * a state store, which selectors read to decide what is drawn. Addresses typed in the header go
 * through the steering object, while the back button calls the driver directly. The footer swaps
 * the typing row for a button that takes control whenever canInput turns false. Alongside, the
 * visible height and offset of the window are kept in CSS variables on the dialog.
 */
import { ArrowLeft, X } from 'lucide-react';
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { IconButton } from '../../../shell/kit/IconButton';
import { Spinner } from '../../../shell/kit/Spinner';
import { useLayer } from '../../../shell/kit/useLayer';
import { useStore } from '../../../shell/kit/useStore';
import { AddressField } from '../AddressField';
import { isBlankBrowserPage } from '../blankPage';
import { canInput, controlMode, hasEnded, hasFrame, hasViewer } from '../browserState';
import { normalizeBrowserUrl, sampleDomain } from '../browserUrls';
import { Notices } from '../Notices';
import type { TouchMode } from '../pageGestures';
import { PageRequests } from '../requests/PageRequests';
import { TabStrip } from '../TabStrip';
import type { BrowserStream } from '../useBrowserStream';
import { type Steering, useSteering } from '../useSteering';
import { FullscreenStage } from './FullscreenStage';
import { TypingRow } from './TypingRow';
import './FullscreenBrowser.css';

/** Keeps an element inside the part of the window that the on-screen keyboard does not cover. */
function useVisualViewportVars(root: RefObject<HTMLElement | null>): void {
  // A layout effect runs after the refs are attached but before the browser paints, so the first
  // painted frame already has both variables.
  useLayoutEffect(() => {
    const viewport = window.visualViewport;
    let frame = 0;
    const measure = () => {
      // The ref is read at each measurement, not once per effect. Without an element the variables
      // land on the document root, from where they are inherited.
      const { style } = root.current ?? document.documentElement;
      const height = Math.round(viewport?.height ?? window.innerHeight);
      // A negative offset is cut to 0: an offsetTop of -3.4 rounds to -3 and is written as 0px,
      // while 120.6 becomes 121px.
      const top = Math.max(0, Math.round(viewport?.offsetTop ?? 0));
      style.setProperty('--r13-vvh', `${height}px`);
      style.setProperty('--r13-vvtop', `${top}px`);
    };
    const scheduleMeasure = () => {
      // Replacing the pending frame turns a burst of resize and scroll events into one measurement
      // per frame. On the first call the id is still 0, which cancels nothing.
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(measure);
    };
    measure();
    const listenersController = new AbortController();
    const { signal } = listenersController;
    viewport?.addEventListener('resize', scheduleMeasure, { signal });
    viewport?.addEventListener('scroll', scheduleMeasure, { signal });
    window.addEventListener('resize', scheduleMeasure, { signal });
    return () => {
      // One abort removes all three listeners. The pending frame has to be cancelled separately,
      // or it would still measure after unmounting, when the empty ref sends the values to the
      // document root.
      listenersController.abort();
      cancelAnimationFrame(frame);
    };
  }, [root]);
}

interface FullscreenBrowserProps {
  stream: BrowserStream;
  onExit: () => void;
}

/**
 * Gives null if the layer contains no button. The header comes first in the dialog, so its buttons
 * are found before those of the stage and footer.
 */
const findFirst = (layer: HTMLElement) => layer.querySelector<HTMLElement>('button');

/**
 * A full-screen view of the bot's browser for phones, with large scroll buttons and a text field
 * that also accepts passwords and codes.
 */
export function FullscreenBrowser({ stream, onExit }: FullscreenBrowserProps) {
  const { t } = useI18n();
  const { driver, state } = stream;
  const root = useLayer(onExit, findFirst);
  // Created here and not in the stage component, because the steering hook and the page requests
  // in the footer need the same element.
  const stage = useRef<HTMLDivElement>(null);
  const steering = useSteering(driver, stage);
  // Lives at this level because the dialog's class and data attribute depend on it as well as the
  // stage, which changes it through onTouch.
  const [touch, setTouch] = useState<TouchMode>('tap');
  const isLive = useStore(state, ({ phase }) => phase === 'live');
  const isBlank = useStore(state, isBlankBrowserPage);
  const isConnected = useStore(state, hasViewer);
  // Without a picture, the engine's notice is shown in place of the picture and must not be
  // repeated below it.
  const isStopped = useStore(state, (now) => hasEnded(now) && !hasFrame(now)) && !isBlank;
  const isControlling = useStore(state, canInput);
  useVisualViewportVars(root);

  useEffect(() => {
    // Keeps the page behind this view from scrolling on touch.
    document.documentElement.classList.add('r13-live-open');
    return () => document.documentElement.classList.remove('r13-live-open');
  }, []);

  // Resolves to false without opening anything if the typed text cannot be turned into a URL.
  // Otherwise the result of steering.open is passed on.
  const openAddress = async (typed: string) => {
    const url = normalizeBrowserUrl(typed);
    return url !== null && steering.open(url);
  };
  // The conditions leave false in the array, which the filter removes before joining. Tap mode
  // without control gives "r13-live"; scroll mode with control gives "r13-live is-scroll
  // is-controlling".
  const classes = [
    'r13-live',
    touch === 'scroll' && 'is-scroll',
    isControlling && 'is-controlling',
  ].filter(Boolean);

  return createPortal(
    <div className="r13-layer">
      <div
        ref={root}
        className={classes.join(' ')}
        role="dialog"
        aria-modal="true"
        aria-label={t('Браузер · эфир')}
        data-r13-mode={touch}
        data-r13-blank-state={isBlank ? '1' : '0'}
      >
        <header className="r13-top">
          <IconButton label={t('Выйти из удобного режима')} onClick={onExit}>
            <X aria-hidden="true" />
          </IconButton>
          <span className={isLive ? 'screen-dot is-live' : 'screen-dot'} />
          {isControlling && (
            <IconButton label={t('Назад')} onClick={() => driver?.toolbar({ type: 'back' })}>
              <ArrowLeft aria-hidden="true" />
            </IconButton>
          )}
          <AddressField
            stream={stream}
            disabled={!isConnected}
            errorText={`${t('Введите адрес http:// или https://, например')} ${sampleDomain}`}
            onGo={openAddress}
          />
        </header>
        <TabStrip stream={stream} />
        <FullscreenStage {...{ stage, stream, steering, touch }} onTouch={setTouch} />
        <footer className="r13-bottom">
          <div className="r13-requests">
            <PageRequests stream={stream} stage={stage} />
          </div>
          {isControlling ? (
            <TypingRow stream={stream} steering={steering} />
          ) : (
            <TakeControl stream={stream} steering={steering} />
          )}
          {!isStopped && <Notices stream={stream} error={steering.error} />}
        </footer>
      </div>
    </div>,
    document.body,
  );
}

/**
 * Stands in for the typing row while this window has no control. The button is disabled during any
 * steering action, not just its own, but the spinner appears only for "take".
 */
function TakeControl({ stream, steering }: { stream: BrowserStream; steering: Steering }) {
  const { t } = useI18n();
  const isHeldElsewhere = useStore(stream.state, (now) => controlMode(now) === 'held-elsewhere');
  const isConnected = useStore(stream.state, hasViewer);
  const isShown = useStore(stream.state, hasFrame);
  // This return must stay below the hooks, since React needs them to run in the same order on
  // every render.
  if (isHeldElsewhere) return <p>{t('Управляет человек в другом окне')}</p>;
  return (
    <>
      <Button
        variant="primary"
        disabled={steering.running !== null || !isConnected}
        onClick={steering.take}
      >
        {steering.running === 'take' && <Spinner />}
        {t('Взять управление')}
      </Button>
      {isShown && <p>{t('Возьмите управление, чтобы кликать и печатать.')}</p>}
    </>
  );
}
