import { type ReactNode, type RefObject, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { KeyboardExitHint } from '../browser/KeyboardExitHint';
import { LivePicture } from '../browser/LivePicture';
import type { BrowserStream } from '../browser/useBrowserStream';
import { usePageInput } from '../browser/usePageInput';
import type { Steering } from '../browser/useSteering';
import { BrowserZoomToolbar } from '../zoom/BrowserZoomToolbar';
import { useZoomPan } from '../zoom/useZoomPan';
import { NoScreenPicture } from './NoScreenPicture';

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
  const [brokenShot, setBrokenShot] = useState<string>();
  const hasPicture = isLive || (shot !== undefined && shot !== brokenShot);
  const zoom = useZoomPan({ picture, stage, mousePans: () => !isSteering, isOff: !hasPicture });
  const input = usePageInput({ stream, stage, picture, isSteering, zoom });

  function renderPicture(): ReactNode {
    const view = { ref: picture, style: zoom.style, 'data-seq61-zoomed': zoom.isZoomed };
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
