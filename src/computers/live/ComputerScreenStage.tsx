/*
 * Shows a computer's screen in one of two modes, chosen by `isFrameMode` in the screen's state. In
 * live mode the connection draws into an element that is handed out through `targetRef`, and zoom
 * and keys go to the screen object. In frame mode a timer fetches screenshots, and zooming and
 * panning happen here, on the image. Both modes share one stage and one toolbar, so each handler
 * has to pick the side that is active.
 */
import { Keyboard } from 'lucide-react';
import { type PointerEvent, useEffect, useRef, useState } from 'react';
import { latestFrame } from '../../engine/endpoints/screenSessions';
import { useI18n } from '../../i18n/I18nProvider';
import { KeyboardInput } from '../../screen/vnc/KeyboardInput';
import { useZoomPan } from '../../screen/zoom/useZoomPan';
import { ZoomToolbar } from '../../screen/zoom/ZoomToolbar';
import { nextZoomStep } from '../../screen/zoom/zoom';
import { IconButton } from '../../shell/kit/IconButton';
import { useStore } from '../../shell/kit/useStore';
import type { ComputerRecord } from '../shared/computerRecord';
import type { ComputerScreen } from './createComputerScreen';

/**
 * The pause between attempts, not between pictures: if a request takes 1500 ms, the ticks at 700
 * and 1400 are skipped and the next one starts at 2100.
 */
const FRAME_INTERVAL_MS = 700;

/** Returns the latest screenshot as a blob URL while `isOn`, and revokes the previous one. */
function useLatestFrame(computerId: string, isOn: boolean): string | null {
  const [frame, setFrame] = useState<string | null>(null);
  useEffect(() => {
    if (!isOn) return;
    let isCurrent = true;
    // Kept beside the state, because the cleanup would see only the `frame` of the render in which
    // the effect started.
    let shown: string | null = null;
    let isLoading = false;
    const revokeUrl = () => shown && URL.revokeObjectURL(shown);

    // Does not start a request while the previous one is running. Otherwise requests would pile
    // up on a slow connection.
    async function loadFrame(): Promise<void> {
      if (isLoading) return;
      isLoading = true;
      const next = await latestFrame(computerId);
      isLoading = false;
      // The computer or the mode changed during the request. The cleanup has already run and can't
      // know this URL, so it is released here.
      if (!isCurrent) {
        if (next) URL.revokeObjectURL(next);
        return;
      }
      // Without a new picture, the previous one stays on display.
      if (next) {
        // Must come before `shown` is overwritten, or the new URL would be revoked and the old one
        // would leak.
        revokeUrl();
        shown = next;
        setFrame(next);
      }
    }
    void loadFrame();
    // Skips the request while the tab is hidden; the timer runs on, so pictures resume by
    // themselves.
    const timer = setInterval(() => document.hidden || void loadFrame(), FRAME_INTERVAL_MS);
    return () => {
      isCurrent = false;
      clearInterval(timer);
      revokeUrl();
      // The URL was just revoked, so the image must not keep using it. The note about the first
      // frame shows until another arrives.
      setFrame(null);
    };
  }, [computerId, isOn]);
  return frame;
}

interface StageProps {
  screen: ComputerScreen;
  computer: ComputerRecord;
  /**
   * Receives the element for the live picture. It stays mounted in frame mode and is only hidden,
   * so the connection doesn't lose its target.
   */
  targetRef: (element: HTMLElement | null) => void;
}

/** The live screen, or a series of screenshots if no live connection is possible. */
export function ComputerScreenStage({ screen, computer, targetRef }: StageProps) {
  const { t } = useI18n();
  const { isFrameMode, isConnected, phase, zoom } = useStore(screen, (now) => now);
  const frame = useLatestFrame(computer.computerId, isFrameMode);
  const stage = useRef<HTMLDivElement>(null);
  const picture = useRef<HTMLImageElement>(null);
  const keyboard = useRef<{ focus(): void }>(null);
  // Switched off in live mode, where `zoom` from the screen's state applies instead of `pan.zoom`.
  const pan = useZoomPan({ picture, stage, mousePans: () => true, isOff: !isFrameMode });
  const handlePointerDown = (event: PointerEvent) => {
    // Captures the pointer, because a drag may end outside the picture. The live screen handles
    // its own pointer events.
    if (isFrameMode) event.currentTarget.setPointerCapture(event.pointerId);
    // Suppresses the browser's own reaction only if the panning takes the gesture.
    if (pan.down(event)) event.preventDefault();
  };
  // Screenshots only show the computer, so typing needs both the user's control and a live
  // connection.
  const canType = phase === 'controlled' && !isFrameMode;
  // Decides whether there is anything to zoom. In live mode an existing connection is enough, even
  // if the phase is still "connecting".
  const hasPicture = isFrameMode ? frame !== null : phase !== 'connecting' || isConnected;

  return (
    <>
      <div
        ref={stage}
        className={`seq61-zoom-stage t21-stage ${phase === 'controlled' ? 'is-human-seq54' : ''}`}
        data-seq61-zoom-stage="t21"
        onPointerDown={handlePointerDown}
        onPointerMove={pan.move}
        onPointerUp={pan.up}
        onPointerCancel={pan.cancel}
      >
        <section
          ref={targetRef}
          className="t21-stage__live"
          aria-label={t('Экран компьютера')}
          hidden={isFrameMode}
        />
        {isFrameMode && frame && (
          <img
            ref={picture}
            src={frame}
            alt={t('Экран компьютера')}
            draggable={false}
            style={pan.style}
            data-seq61-zoomed={pan.isZoomed}
          />
        )}
        {isFrameMode && !frame && <p className="t21-stage__note">{t('Ждём первый кадр…')}</p>}
        {computer.privacyMaskActive && (
          <p className="t21-stage__note t21-stage__mask" data-t21-sensitive="">
            {t('Скрытый ввод — бот и чат этого не видят')}
          </p>
        )}
      </div>
      <div className="t21-bar__buttons">
        {hasPicture && (
          <ZoomToolbar
            compact
            testId="t21"
            zoom={isFrameMode ? pan.zoom : zoom}
            onIn={isFrameMode ? pan.stepIn : () => screen.setZoom(nextZoomStep(zoom, 'in'))}
            onOut={isFrameMode ? pan.stepOut : () => screen.setZoom(nextZoomStep(zoom, 'out'))}
            onReset={isFrameMode ? pan.reset : () => screen.setZoom(1)}
          />
        )}
        {canType && (
          <IconButton label={t('Открыть клавиатуру')} onClick={() => keyboard.current?.focus()}>
            <Keyboard aria-hidden="true" />
          </IconButton>
        )}
      </div>
      <KeyboardInput ref={keyboard} sendKey={screen.sendKey} isOn={canType} />
    </>
  );
}
