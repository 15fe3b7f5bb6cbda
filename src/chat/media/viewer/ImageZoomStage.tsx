/*
 * Shows one image in a frame with zoom controls. `useZoom` receives the frame and the picture, and
 * returns the view that becomes the CSS transform together with the handlers that the frame needs.
 * A click beside the picture is reported to the parent, except after a drag. The exported
 * component wraps the inner one only to give it a key.
 */
import { ImageOff, ZoomIn, ZoomOut } from 'lucide-react';
import { type MouseEvent, useRef, useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { IconButton } from '../../../shell/kit/IconButton';
import { Spinner } from '../../../shell/kit/Spinner';
import { useZoom } from './useZoom';
import { MAX_ZOOM, stepZoom } from './zoom';
import './ImageZoomStage.css';

interface ImageZoomStageProps {
  src: string;
  alt: string;
  className?: string;
  /** Called for a click outside the image. */
  onBackgroundClick?: () => void;
}

/**
 * The rectangle includes the CSS transform, so a zoomed or moved picture is tested where it is
 * seen. Edges count as inside: for a picture from 100 to 300, a click at 300 is inside and one at
 * 301 is not. Without a picture, as after a failed load, each click counts as outside.
 */
function isInside(element: Element | null, { clientX, clientY }: MouseEvent): boolean {
  if (!element) return false;
  const { left, right, top, bottom } = element.getBoundingClientRect();
  return clientX >= left && clientX <= right && clientY >= top && clientY <= bottom;
}

function Stage({ src, alt, className = '', onBackgroundClick }: ImageZoomStageProps) {
  const { t } = useI18n();
  const frame = useRef<HTMLDivElement>(null);
  const picture = useRef<HTMLImageElement>(null);
  // The image is mounted during loading as well, next to the spinner, because its own load and
  // error events end that state.
  const [state, setState] = useState<'loading' | 'shown' | 'failed'>('loading');
  // `isDragged` only marks the frame in the markup. `wasDragged` is asked at the moment of the
  // click, since releasing a drag can also produce a click that must not close anything.
  const { view, isDragged, setZoom, wasDragged, moveByKey, handlers } = useZoom(frame, picture);
  // Besides enabling the zoom-out button, this puts the frame into the tab order, so that it can
  // receive arrow keys, and sets the marker that ImageViewer checks. At zoom 1 the arrows stay
  // free for changing images.
  const isZoomed = view.zoom > 1;

  return (
    <div className={`zoom-stage ${className}`.trim()} data-zoom-stage-seq62={view.zoom.toFixed(2)}>
      {/* biome-ignore lint/a11y/useSemanticElements: a `fieldset` is for form fields, and this is a movable picture */}
      <div
        ref={frame}
        className="zoom-stage__frame"
        role="group"
        aria-label={t('Сдвиг стрелками')}
        tabIndex={isZoomed ? 0 : undefined}
        data-zoomed-seq62={isZoomed}
        data-dragged={isDragged || undefined}
        {...handlers}
        onKeyDown={moveByKey}
        onClick={(event) => {
          // After a pointer capture, the frame receives the click, wherever it happened.
          if (!wasDragged() && !isInside(picture.current, event)) onBackgroundClick?.();
        }}
      >
        {state === 'loading' && <Spinner />}
        {state === 'failed' ? (
          <p className="zoom-stage__failure" role="alert">
            <ImageOff aria-hidden="true" />
            {t('Изображение не открылось. Возможно, его больше нет.')}
          </p>
        ) : (
          <img
            ref={picture}
            src={src}
            alt={alt}
            draggable={false}
            data-no-lightbox-seq62=""
            style={{ transform: `translate3d(${view.x}px, ${view.y}px, 0) scale(${view.zoom})` }}
            onLoad={() => setState('shown')}
            onError={() => setState('failed')}
          />
        )}
      </div>
      {/* If the image fails to load, the zoom buttons are hidden but not removed, so that nothing moves. */}
      <div
        className="zoom-stage__tools"
        role="toolbar"
        aria-label={t('Масштаб')}
        hidden={state === 'failed'}
      >
        <IconButton
          label={t('Уменьшить')}
          disabled={!isZoomed}
          onClick={() => setZoom(stepZoom(view.zoom, 0.8))}
        >
          <ZoomOut aria-hidden="true" />
        </IconButton>
        <button
          type="button"
          className="zoom-stage__value"
          aria-label={t('Сбросить масштаб')}
          title={t('Сбросить масштаб')}
          onClick={() => setZoom(1)}
        >
          {Math.round(view.zoom * 100)}%
        </button>
        <IconButton
          label={t('Увеличить')}
          disabled={view.zoom >= MAX_ZOOM}
          onClick={() => setZoom(stepZoom(view.zoom, 1.25))}
        >
          <ZoomIn aria-hidden="true" />
        </IconButton>
      </div>
    </div>
  );
}

/** An image that can be zoomed and moved. The zoom is reset for each new image. */
export function ImageZoomStage(props: ImageZoomStageProps) {
  // A new source makes React mount a new `Stage`, which also resets the position and the loading
  // state. Without the key, a failed image would leave its error message in place of the next one.
  return <Stage key={props.src} {...props} />;
}
