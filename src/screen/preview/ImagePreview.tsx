/*
 * Shows one image with buttons for zoom, download and full screen, and replaces it with a notice
 * and a download button when the browser fails to load it. Zoom and the failed address are
 * component state, so both outlast a change of `preview` for as long as the component stays
 * mounted. `PreviewTab` gives it no key, which is why the zoom carries over to the next image.
 */
import { Download, ImageOff, Maximize2, ZoomIn, ZoomOut } from 'lucide-react';
import { useState } from 'react';
import { openLightbox } from '../../chat/media/viewer/lightbox';
import { clickDownloadLink } from '../../content/saveFile';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { EmptyState } from '../../shell/kit/EmptyState';
import { IconButton } from '../../shell/kit/IconButton';
import { UnsupportedImage } from '../../shell/kit/UnsupportedImage';
import type { SidePanelPreview } from '../../shell/stores/sidePanel';

const MIN_ZOOM = 0.5;
const MAX_ZOOM = 3;
/**
 * Quarters are exact in floating point, so repeated steps land exactly on the limits: eight steps
 * up from 1 give 3, two steps down give 0.5.
 */
const ZOOM_STEP = 0.25;

interface ImagePreviewProps {
  preview: Extract<SidePanelPreview, { kind: 'image' }>;
}

export function ImagePreview({ preview }: ImagePreviewProps) {
  const { t } = useI18n();
  const [zoom, setZoom] = useState(1);
  // Holds the address rather than a flag, so an image with another `src` is tried without a reset.
  const [failedSrc, setFailedSrc] = useState<string | null>(null);
  // A preview may bring its own download; otherwise the link is built from `src` and `name`.
  const { src, name, download = () => clickDownloadLink(src, name) } = preview;
  if (failedSrc === src) {
    return (
      <EmptyState
        icon={<ImageOff />}
        title={name}
        description={<UnsupportedImage file={{ name }} />}
        action={
          <Button variant="primary" onClick={download}>
            {t('Скачать')}
          </Button>
        }
      />
    );
  }
  // Zoom sets the width in percent, so 1.25 becomes 125%. The clamps keep a step from passing a
  // limit.
  return (
    <>
      <div className="side577-tools">
        <IconButton
          label={t('Уменьшить')}
          disabled={zoom <= MIN_ZOOM}
          onClick={() => setZoom(Math.max(MIN_ZOOM, zoom - ZOOM_STEP))}
        >
          <ZoomOut aria-hidden="true" />
        </IconButton>
        <span data-side577-zoom="">{`${Math.round(zoom * 100)}%`}</span>
        <IconButton
          label={t('Увеличить')}
          disabled={zoom >= MAX_ZOOM}
          onClick={() => setZoom(Math.min(MAX_ZOOM, zoom + ZOOM_STEP))}
        >
          <ZoomIn aria-hidden="true" />
        </IconButton>
        <strong title={name}>{name}</strong>
        <IconButton label={t('Скачать {value0}', { value0: name })} onClick={download}>
          <Download aria-hidden="true" />
        </IconButton>
        <IconButton
          data-side577-full-seq62=""
          label={t('Во весь экран')}
          onClick={() => openLightbox([{ src, alt: name }])}
        >
          <Maximize2 aria-hidden="true" />
        </IconButton>
      </div>
      <div className="side577-picture">
        <img
          src={src}
          alt={name}
          style={{ width: `${zoom * 100}%` }}
          onError={() => setFailedSrc(src)}
        />
      </div>
    </>
  );
}
