/*
 * Draws a modal image viewer in a portal on the document body, while the parent owns the current
 * index and decides when it is mounted. Arrow keys and step buttons report a new index through
 * `onIndex`; Escape, the back gesture, the close button and a background click lead to `onClose`.
 * Loading and zooming are left to ImageZoomStage, which marks its frame while zoomed so that the
 * key handler leaves the arrows to it.
 */
import { ChevronLeft, ChevronRight, Download, X } from 'lucide-react';
import {
  type MouseEvent,
  type ReactNode,
  type SyntheticEvent,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react';
import { createPortal } from 'react-dom';
import { useI18n } from '../../../i18n/I18nProvider';
import { closeByPress } from '../../../shell/kit/closeByPress';
import { IconButton } from '../../../shell/kit/IconButton';
import { useModalDialog } from '../../../shell/kit/useModalDialog';
import { downloadImage } from './downloadImage';
import { ImageZoomStage } from './ImageZoomStage';
import type { LightboxImage } from './lightbox';
import './ImageViewer.css';

interface ImageViewerProps {
  className: string;
  shots: LightboxImage[];
  index: number;
  onIndex: (index: number) => void;
  onClose: () => void;
  /** Replaces the download button. */
  actions?: ReactNode;
  'data-lightbox-seq62'?: number;
}

/** Shows images over the whole page, one at a time. The viewer is open while it is mounted. */
export function ImageViewer({
  className,
  shots,
  index,
  onIndex,
  onClose,
  actions,
  ...rest
}: ImageViewerProps) {
  const { t } = useI18n();
  const dialog = useModalDialog(onClose);
  const closeButton = useRef<HTMLButtonElement>(null);
  const image = shots[index];
  const hasMore = shots.length > 1;
  // Adding the length avoids a negative remainder at the first image. With three images, a step of
  // -1 from index 0 gives (0 - 1 + 3) % 3 = 2, and a step of 1 from index 2 gives 6 % 3 = 0.
  const showRelative = (step: number) => onIndex((index + step + shots.length) % shots.length);

  // Runs only on mount, so stepping to another image does not pull the focus back to the close
  // button.
  useLayoutEffect(() => closeButton.current?.focus(), []);

  // An effect event sees the current index, images and callbacks, although the listener below is
  // registered only once.
  const handleKeyDown = useEffectEvent((event: KeyboardEvent) => {
    // When the zoomed frame has the focus, the arrow keys move the picture instead of changing it.
    // Escape still closes the viewer.
    const isPanning =
      event.target instanceof Element && event.target.matches('[data-zoomed-seq62="true"]');
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    // Keys other than Escape and the two arrows have no step and pass through untouched, as do the
    // arrows when there is a single image.
    if (event.key !== 'Escape' && (!step || !hasMore || isPanning)) return;
    event.preventDefault();
    event.stopPropagation();
    if (step) showRelative(step);
    else onClose();
  });
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => handleKeyDown(event);
    // Listening on the window in the capture phase gets the key before elements deeper in the
    // page, and `stopPropagation` then keeps it from them. The removal must pass the same capture
    // flag to match.
    window.addEventListener('keydown', onKeyDown, true);
    return () => window.removeEventListener('keydown', onKeyDown, true);
  }, []);

  /** Closes the viewer. Phones send the `cancel` event for the back gesture. */
  const cancel = (event: SyntheticEvent) => {
    // Prevents the browser from closing the dialog itself; the parent closes it by unmounting the
    // viewer.
    event.preventDefault();
    onClose();
  };

  /**
   * Clicks inside the image's frame are handled by ImageZoomStage. A click would also end here when
   * the name of the image is selected past its edge.
   */
  const handleBackgroundPress = (event: MouseEvent) => {
    const { target } = event;
    // The pressed element itself must match, so presses on the bar or its buttons do not count.
    if (target instanceof Element && target.matches('.image-viewer, .zoom-stage'))
      closeByPress(event, onClose);
  };

  // Covers an empty list and an index outside it. The return has to stay below the hooks.
  if (!image) return null;
  const name = image.alt || t('Изображение');
  return createPortal(
    <dialog
      {...rest}
      ref={dialog}
      className={`image-viewer ${className}`}
      aria-modal="true"
      aria-label={name}
      onMouseDown={handleBackgroundPress}
      onCancel={cancel}
      onClose={(event) => event.currentTarget.isConnected && onClose()}
    >
      <header className="image-viewer__bar">
        <strong title={name}>{name}</strong>
        {hasMore && (
          <span className="image-viewer__place" aria-live="polite">
            {index + 1} / {shots.length}
          </span>
        )}
        <span className="image-viewer__actions">
          {actions ?? (
            <IconButton label={t('Скачать')} onClick={() => downloadImage(image.src, image.alt)}>
              <Download aria-hidden="true" />
            </IconButton>
          )}
          <IconButton ref={closeButton} label={t('Закрыть')} onClick={onClose}>
            <X aria-hidden="true" />
          </IconButton>
        </span>
      </header>
      <ImageZoomStage src={image.src} alt={image.alt} onBackgroundClick={onClose} />
      {hasMore && (
        <>
          <IconButton
            className="image-viewer__step"
            variant="secondary"
            label={t('Предыдущее')}
            onClick={() => showRelative(-1)}
          >
            <ChevronLeft aria-hidden="true" />
          </IconButton>
          <IconButton
            className="image-viewer__step image-viewer__step--next"
            variant="secondary"
            label={t('Следующее')}
            onClick={() => showRelative(1)}
          >
            <ChevronRight aria-hidden="true" />
          </IconButton>
        </>
      )}
    </dialog>,
    document.body,
  );
}
