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
import { IconButton } from '../../../shell/kit/IconButton';
import { restoreFocus } from '../../../shell/kit/restoreFocus';
import { useBack } from '../../../shell/kit/useBack';
import { downloadImage } from './downloadImage';
import { ImageZoomStage } from './ImageZoomStage';
import type { Shot } from './lightbox';
import './ImageViewer.css';

interface ImageViewerProps {
  className: string;
  shots: Shot[];
  index: number;
  onIndex: (index: number) => void;
  onClose: () => void;
  /** In place of the button that saves the picture. */
  actions?: ReactNode;
  'data-lightbox-seq62'?: number;
}

/** Pictures over the whole page, one at a time. It is open as long as it is mounted. */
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
  const dialog = useRef<HTMLDialogElement>(null);
  const closer = useRef<HTMLButtonElement>(null);
  const shot = shots[index];
  const hasMore = shots.length > 1;
  useBack(onClose);
  const go = (step: number) => onIndex((index + step + shots.length) % shots.length);

  useLayoutEffect(() => {
    const element = dialog.current;
    if (!element) return;
    const opener = document.activeElement;
    // Old web views know the element, but not its modal mode.
    if (element.showModal) element.showModal();
    else element.setAttribute('open', '');
    closer.current?.focus();
    return () => {
      element.close?.();
      restoreFocus(opener);
    };
  }, []);

  const pressKey = useEffectEvent((event: KeyboardEvent) => {
    const movesPicture =
      event.target instanceof Element && event.target.matches('[data-zoomed-seq62="true"]');
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    if (event.key !== 'Escape' && (!step || !hasMore || movesPicture)) return;
    event.preventDefault();
    event.stopPropagation();
    if (step) go(step);
    else onClose();
  });
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => pressKey(event);
    window.addEventListener('keydown', onKeyDown, true);
    return () => window.removeEventListener('keydown', onKeyDown, true);
  }, []);

  /** The gesture that goes back on a phone. */
  const cancel = (event: SyntheticEvent) => {
    event.preventDefault();
    onClose();
  };

  /** The frame of the picture hears of its own clicks. */
  const pressAround = ({ target }: MouseEvent) => {
    if (target instanceof Element && target.matches('.image-viewer, .zoom-stage')) onClose();
  };

  if (!shot) return null;
  const name = shot.alt || t('Изображение');
  return createPortal(
    // biome-ignore lint/a11y/useKeyWithClickEvents: Escape does the same
    <dialog
      {...rest}
      ref={dialog}
      className={`image-viewer ${className}`}
      aria-modal="true"
      aria-label={name}
      onClick={pressAround}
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
            <IconButton label={t('Скачать')} onClick={() => downloadImage(shot.src, shot.alt)}>
              <Download aria-hidden="true" />
            </IconButton>
          )}
          <IconButton ref={closer} label={t('Закрыть')} onClick={onClose}>
            <X aria-hidden="true" />
          </IconButton>
        </span>
      </header>
      <ImageZoomStage src={shot.src} alt={shot.alt} onPressAround={onClose} />
      {hasMore && (
        <>
          <IconButton
            className="image-viewer__step"
            variant="secondary"
            label={t('Предыдущее')}
            onClick={() => go(-1)}
          >
            <ChevronLeft aria-hidden="true" />
          </IconButton>
          <IconButton
            className="image-viewer__step image-viewer__step--next"
            variant="secondary"
            label={t('Следующее')}
            onClick={() => go(1)}
          >
            <ChevronRight aria-hidden="true" />
          </IconButton>
        </>
      )}
    </dialog>,
    document.body,
  );
}
