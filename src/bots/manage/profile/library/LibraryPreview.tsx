/*
 * Shows one loaded file in a modal, with a footer button that saves it. The `kind` of the preview
 * picks the body: an image, a page handed to PagePreview, or plain text. Both the body and the
 * button use the content already held in `preview`, so nothing is downloaded again here.
 */
import { Download } from 'lucide-react';
import { Suspense, useEffect, useState } from 'react';
import { saveBlob } from '../../../../content/saveFile';
import { useI18n } from '../../../../i18n/I18nProvider';
import { AppModal } from '../../../../shell/kit/AppModal';
import { Button } from '../../../../shell/kit/Button';
import { lazyNamed } from '../../../../shell/kit/lazyNamed';
import { UnsupportedImage } from '../../../../shell/kit/UnsupportedImage';
import type { Preview } from './previewFile';
import './LibraryPreview.css';

const PagePreview = lazyNamed(() => import('./PagePreview'), 'PagePreview');

function ImagePreview({ blob, name }: { blob: Blob; name: string }) {
  const [objectUrl, setObjectUrl] = useState<string>();
  const [isUnsupported, setUnsupported] = useState(false);
  // The first render has no `src`, because the URL is made after it. The cleanup runs when the
  // blob changes or the modal closes; without it, each URL would keep its blob in memory.
  useEffect(() => {
    const newUrl = URL.createObjectURL(blob);
    setObjectUrl(newUrl);
    return () => URL.revokeObjectURL(newUrl);
  }, [blob]);
  if (isUnsupported) return <UnsupportedImage file={{ name, mime: blob.type }} />;
  // A file can count as an image by its kind or name alone, so the browser may still fail to
  // decode it.
  return <img src={objectUrl} alt={name} onError={() => setUnsupported(true)} />;
}

interface LibraryPreviewProps {
  preview: Preview;
  onClose: () => void;
}

export function LibraryPreview({ preview, onClose }: LibraryPreviewProps) {
  const { t } = useI18n();
  const { name, blob, kind } = preview;
  // Pages and apps both arrive as `page`, so "Trip" is saved as "Trip.html".
  const fileName = kind === 'page' ? `${name}.html` : name;
  return (
    <AppModal
      className="decision460-modal library-preview-463"
      eyebrow={t('Просмотр файла')}
      title={name}
      onClose={onClose}
    >
      {kind === 'image' && <ImagePreview blob={blob} name={name} />}
      {kind === 'page' && (
        <Suspense fallback={null}>
          <PagePreview html={preview.text} title={name} />
        </Suspense>
      )}
      {kind === 'text' && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling area must be reachable by keyboard
        <pre tabIndex={0}>{preview.text}</pre>
      )}
      <footer className="dialog-actions">
        <Button onClick={() => saveBlob(blob, fileName)}>
          <Download aria-hidden="true" />
          {t('Скачать')}
        </Button>
      </footer>
    </AppModal>
  );
}
