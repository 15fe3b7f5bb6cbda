/*
 * Turns the images of a message into a grid of at most eight thumbnails and opens a viewer over
 * all of them. One state value, the index of the open image, links the two: a thumbnail sets it,
 * the viewer moves it, and closing resets it to null. The actions in the viewer follow the same
 * index, so they act on the image being shown.
 */
import { Download, PanelRightOpen } from 'lucide-react';
import { useMemo, useState } from 'react';
import { clickDownloadLink } from '../../content/saveFile';
import type { Message } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { IconButton } from '../../shell/kit/IconButton';
import { sidePanel } from '../../shell/stores/sidePanel';
import { AttachmentImage } from './AttachmentImage';
import { type GalleryImage, galleryImages } from './galleryImages';
import { keepTextFieldFocus } from './keepTextFieldFocus';
import { ImageViewer } from './viewer/ImageViewer';
import './AttachmentGallery.css';

export interface AttachmentGalleryProps {
  message: Message;
}

const maxThumbnails = 8;

/**
 * Buttons for the image that the viewer currently shows.
 */
function ImageActions({ image, onClose }: { image: GalleryImage; onClose: () => void }) {
  const { t } = useI18n();
  const { src, attachment } = image;
  const openInSidePanel = () => {
    // Closes the viewer before the side panel shows the same image, so the two are not open
    // together.
    onClose();
    const download = () => clickDownloadLink(src, attachment.name);
    sidePanel.showSidePanelPreview({
      kind: 'image',
      src,
      name: attachment.name,
      download,
    });
  };
  return (
    <>
      <IconButton label={t('Открыть справа')} onClick={openInSidePanel}>
        <PanelRightOpen aria-hidden="true" />
      </IconButton>
      <a
        className="button button--ghost button--icon"
        href={src}
        download={attachment.name}
        aria-label={t('Скачать')}
        title={t('Скачать')}
      >
        <Download aria-hidden="true" />
      </a>
    </>
  );
}

/** Shows the images of a message as a grid. A click opens the image viewer. */
export function AttachmentGallery({ message }: AttachmentGalleryProps) {
  const { t } = useI18n();
  // Null means closed. Index 0 is a valid open image, so test against null and not for truthiness.
  const [index, setIndex] = useState<number | null>(null);
  const images = useMemo(() => galleryImages(message), [message]);
  if (images.length === 0) return null;
  // Twelve images give 4, shown as +4 on the eighth thumbnail. Three images give -5, and no badge
  // appears.
  const hidden = images.length - maxThumbnails;
  // Undefined if the message changes and has fewer images than the index needs; the viewer is then
  // not rendered.
  const openImage = index === null ? undefined : images[index];
  const close = () => setIndex(null);

  return (
    <div
      className={`gallery-r12 gallery-r12--${Math.min(images.length, 4)}`}
      data-gallery-r12={message.id}
    >
      {images.slice(0, maxThumbnails).map(({ attachment, src }, position) => (
        <button
          // biome-ignore lint/suspicious/noArrayIndexKey: the same picture may be attached twice
          key={position}
          type="button"
          aria-label={t('Открыть изображение {value0}', { value0: attachment.name })}
          onMouseDown={keepTextFieldFocus}
          onClick={() => setIndex(position)}
        >
          <AttachmentImage src={src} alt="" />
          {hidden > 0 && position === maxThumbnails - 1 && (
            <span className="gallery-r12__more">+{hidden}</span>
          )}
        </button>
      ))}
      {openImage && index !== null && (
        <ImageViewer
          className="lightbox-r12"
          shots={images.map(({ attachment, src }) => ({ src, alt: attachment.name }))}
          index={index}
          onIndex={setIndex}
          onClose={close}
          actions={<ImageActions image={openImage} onClose={close} />}
        />
      )}
    </div>
  );
}
