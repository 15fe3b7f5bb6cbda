/*
 * Renders the picture area of the screen tab: the live browser, a screenshot, or an explanation of
 * why neither can be shown. The stage ref and one image ref are shared by the zoom and page-input
 * hooks, so both work on whichever picture is mounted. A screenshot that fails to load stores its
 * URL in local state, which hides the picture and its toolbar and turns zooming off until a
 * different URL or the live browser arrives.
 */
import { Monitor } from 'lucide-react';
import { type ReactNode, type RefObject, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { EmptyState } from '../../shell/kit/EmptyState';
import { Spinner } from '../../shell/kit/Spinner';
import { useStore } from '../../shell/kit/useStore';
import { KeyboardExitHint } from '../browser/KeyboardExitHint';
import { LivePicture } from '../browser/LivePicture';
import { browserPhaseText } from '../browser/phaseText';
import type { BrowserStream } from '../browser/useBrowserStream';
import { usePageInput } from '../browser/usePageInput';
import type { Steering } from '../browser/useSteering';
import { BrowserZoomToolbar } from '../zoom/BrowserZoomToolbar';
import { useZoomPan } from '../zoom/useZoomPan';

interface NoScreenPictureProps {
  stream: BrowserStream;
  /** Whether there is a screenshot that could not be loaded. */
  hasBrokenShot: boolean;
}

/** The browser exists but cannot be watched in these phases. */
const failedPhases = new Set(['denied', 'busy', 'error']);

/** Explains why there is no picture, with a button that checks again. */
function NoScreenPicture({ stream, hasBrokenShot }: NoScreenPictureProps) {
  const { t } = useI18n();
  const phase = useStore(stream.state, (state) => state.phase);
  const text = useStore(stream.state, browserPhaseText);
  const notice = useStore(stream.state, (state) => state.notice);
  // An idle stream shows nothing at all, even when a screenshot has failed to load.
  if (phase === 'idle') return null;
  if (phase === 'connecting' || phase === 'reconnecting') {
    return <Spinner label={t('Подключаем…')} />;
  }
  const hasFailed = failedPhases.has(phase);
  // Only the failed phases use the phase's own text. Any other phase that gets here, such as
  // `asleep`, has the general title.
  let title = t(hasFailed ? text : 'Браузера пока нет');
  // Replaces either title, but the description still follows `notice` and the phase.
  if (hasBrokenShot) title = t('Снимок экрана сейчас недоступен.');
  return (
    <EmptyState
      icon={<Monitor />}
      title={title}
      description={
        notice ||
        (!hasFailed &&
          t('Браузер пока не открыт — откроется автоматически, когда бот зайдёт на сайт'))
      }
      action={
        <Button size="sm" onClick={stream.restart}>
          {t('Проверить снова')}
        </Button>
      }
    />
  );
}

interface ScreenStageProps {
  stage: RefObject<HTMLDivElement | null>;
  stream: BrowserStream;
  steering: Steering;
  isLive: boolean;
  isSteering: boolean;
  shot: string | undefined;
}

/** The live browser or the latest screenshot, with zoom. The user can control the page in it. */
export function ScreenStage(props: ScreenStageProps) {
  const { stage, stream, steering, isLive, isSteering, shot } = props;
  const { t } = useI18n();
  const picture = useRef<HTMLImageElement>(null);
  // Holds the URL that failed instead of a flag, so when a refresh changes `shot` from `…?v=1` to
  // `…?v=2`, the new image is tried without a reset.
  const [brokenShot, setBrokenShot] = useState<string>();
  const hasPicture = isLive || (shot !== undefined && shot !== brokenShot);
  // While the user steers, mouse drags belong to the page, so they must not pan the picture.
  const zoom = useZoomPan({ picture, stage, mousePans: () => !isSteering, isOff: !hasPicture });
  const input = usePageInput({ stream, stage, picture, isSteering, zoom });

  function renderPicture(): ReactNode {
    // Both kinds of picture get the same ref and zoom style, so the hooks above need not know
    // which one is mounted.
    const view = { ref: picture, style: zoom.style, 'data-seq61-zoomed': zoom.isZoomed };
    // Without a picture, a defined `shot` can only be the one that failed to load.
    if (!hasPicture) return <NoScreenPicture stream={stream} hasBrokenShot={shot !== undefined} />;
    if (isLive) return <LivePicture {...view} stream={stream} data-side577-frame="" />;
    return (
      <img
        {...view}
        src={shot}
        alt={t('Снимок экрана бота')}
        draggable={false}
        data-side577-shot=""
        onError={() => setBrokenShot(shot)}
      />
    );
  }

  return (
    <div className="side577-frame">
      <div
        {...input}
        ref={stage}
        className={`side577-stage seq61-zoom-stage ${isSteering ? 'is-controlling' : ''}`}
        data-side577-stage=""
        data-seq61-zoom-stage="side577"
      >
        {renderPicture()}
      </div>
      {isSteering && <KeyboardExitHint />}
      {hasPicture && (
        <BrowserZoomToolbar compact testId="side577" {...{ zoom, stream, steering, isLive }} />
      )}
    </div>
  );
}
