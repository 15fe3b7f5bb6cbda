/*
 * Shows one of three things in the stage: the form for a blank page, the live picture, or a
 * waiting message. Pointer handling is split between zooming and page input, and both hooks work
 * on the same stage and picture refs. Who has control and which touch mode is chosen decide
 * whether a drag may pan the picture. The scroll buttons bypass those gestures and send wheel
 * input straight to the driver.
 */
import { type RefObject, useRef } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { IconButton } from '../../../shell/kit/IconButton';
import { preventFocusLoss } from '../../../shell/kit/preventFocusLoss';
import { Spinner } from '../../../shell/kit/Spinner';
import { useStore } from '../../../shell/kit/useStore';
import { BrowserZoomToolbar } from '../../zoom/BrowserZoomToolbar';
import { useZoomPan } from '../../zoom/useZoomPan';
import { BlankPageForm } from '../BlankPageForm';
import { isBlankBrowserPage } from '../blankPage';
import { canInput, hasFrame, isWaiting } from '../browserState';
import { KeyboardExitHint } from '../KeyboardExitHint';
import { LivePicture } from '../LivePicture';
import { PhaseNote } from '../PhaseNote';
import { type TouchMode, wheelSteps } from '../pageGestures';
import { getPageCenter } from '../pageInput';
import type { BrowserStream } from '../useBrowserStream';
import { usePageInput } from '../usePageInput';
import { useStageSize } from '../useStageSize';
import type { Steering } from '../useSteering';

interface FullscreenStageProps {
  /**
   * Owned by the parent, which shares it with steering and the page requests. This component
   * attaches it to the element.
   */
  stage: RefObject<HTMLDivElement | null>;
  stream: BrowserStream;
  steering: Steering;
  touch: TouchMode;
  onTouch: (touch: TouchMode) => void;
}

/**
 * The labels are translation keys. They go through t() at render time, because this list is built
 * once when the module loads. Negative steps belong to the upward button.
 */
const scrollButtons = [
  { label: 'Прокрутить вверх', sign: '▲', steps: -3 },
  { label: 'Прокрутить вниз', sign: '▼', steps: 3 },
];

export function FullscreenStage({ stage, stream, steering, touch, onTouch }: FullscreenStageProps) {
  const { t } = useI18n();
  const { driver, state } = stream;
  // Filled only while LivePicture is mounted, so it is null on a blank page and during loading.
  const picture = useRef<HTMLImageElement>(null);
  const isBlank = useStore(state, isBlankBrowserPage);
  // A frame can still be present when the page is blank. The blank page wins, so the form is shown
  // and zooming is off.
  const isShown = useStore(state, hasFrame) && !isBlank;
  const isLive = useStore(state, ({ phase }) => phase === 'live');
  // Waiting counts as loading only without a picture. If a frame is still there while the phase is
  // "reconnecting", isShown is true and isLoading false, so the picture stays and PhaseNote
  // appears with it.
  const isLoading = useStore(state, isWaiting) && !isShown;
  const isControlling = useStore(state, canInput);
  // Narrower than isControlling: on a blank page the user may have control, but there is no
  // picture to steer, so the page gestures and their hints are off.
  const isSteering = isControlling && !isBlank;
  const isScrolling = touch === 'scroll';

  // False only in tap mode with control, when a drag belongs to the page. Without control it is
  // true in both touch modes.
  const mousePans = () => !isControlling || isScrolling;
  const zoom = useZoomPan({ picture, stage, mousePans, isOff: !isShown });
  // Must follow useZoomPan, whose result it takes. The returned props are spread onto the stage
  // before ref and className, so those two cannot be overridden by it.
  const input = usePageInput({ stream, stage, picture, isSteering, touch, zoom });
  useStageSize(stage, stream);

  return (
    <>
      <div className="r13-middle">
        <div
          {...input}
          ref={stage}
          className="r13-stage seq61-zoom-stage"
          data-seq61-zoom-stage="r13"
        >
          {isBlank ? (
            <BlankPageForm stream={stream} steering={steering} />
          ) : isShown ? (
            <LivePicture
              ref={picture}
              stream={stream}
              style={zoom.style}
              data-seq61-zoomed={zoom.isZoomed}
            />
          ) : (
            isLoading && (
              <p className="r13-waiting">
                <Spinner />
                {t('Подключаем…')}
              </p>
            )
          )}
        </div>
        {isSteering && <KeyboardExitHint />}
        {/* Placed outside the stage, because the stage handles all pointer events. */}
        {!isBlank && !isLive && !isLoading && <PhaseNote stream={stream} />}
        {isSteering && isScrolling && (
          <p className="r13-band">{t('Проведите пальцем, чтобы прокрутить страницу')}</p>
        )}
        {!isBlank && (
          <div className="r13-scroll">
            {scrollButtons.map(({ label, sign, steps }) => (
              <IconButton
                key={sign}
                variant="secondary"
                label={t(label)}
                disabled={!isControlling}
                onPointerDown={preventFocusLoss}
                onClick={() =>
                  driver?.input(wheelSteps(getPageCenter(state.get().viewport), steps))
                }
              >
                {sign}
              </IconButton>
            ))}
            <Button
              size="sm"
              title={t('Режим касания: клик или прокрутка')}
              aria-pressed={isScrolling}
              onPointerDown={preventFocusLoss}
              onClick={() => onTouch(isScrolling ? 'tap' : 'scroll')}
            >
              {isScrolling ? t('🖐 Прокрутка') : t('👆 Клик')}
            </Button>
          </div>
        )}
      </div>
      {isShown && (
        <div className="r13-tools">
          <BrowserZoomToolbar testId="r13" isLive {...{ zoom, stream, steering }} />
        </div>
      )}
    </>
  );
}
