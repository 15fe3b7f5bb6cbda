import { File } from 'lucide-react';
import { useState } from 'react';
import { Spinner } from '../../shell/kit/Spinner';
import { useBlobObjectUrl } from './files/useBlobObjectUrl';

interface AttachmentImageProps {
  src: string | null;
  alt: string;
  className?: string;
  /** Downloads the image through the engine if `src` is missing or fails. */
  load?: () => Promise<Blob>;
  onClick?: () => void;
  /** Called if the file has been downloaded but the browser cannot display it. */
  onUnsupported?: () => void;
}

/** A stored image. It fills its parent element. */
export function AttachmentImage({
  src,
  alt,
  className,
  load,
  onClick,
  onUnsupported,
}: AttachmentImageProps) {
  const [failedUrls, setFailedUrls] = useState<string[]>([]);
  const needsBlob = !src || failedUrls.includes(src);
  const blobImage = useBlobObjectUrl((needsBlob && load) || null, `${needsBlob}|${alt}|${src}`);
  const url = needsBlob ? blobImage.url : src;

  if (url && !failedUrls.includes(url)) {
    return (
      // biome-ignore lint/a11y/useKeyWithClickEvents: a button beside the image does the same
      <img
        src={url}
        alt={alt}
        className={className}
        loading="lazy"
        data-attachment-blob-seq55={needsBlob ? '' : undefined}
        data-attachment-open577={onClick ? '' : undefined}
        // The viewer returns the focus to this element.
        tabIndex={onClick && -1}
        onClick={onClick}
        onLoad={({ currentTarget: image }) => {
          const ratio = image.naturalWidth / image.naturalHeight;
          image.style.setProperty('--picture-ratio', String(ratio));
        }}
        onError={() => {
          setFailedUrls((urls) => [...urls, url]);
          if (needsBlob) onUnsupported?.();
        }}
      />
    );
  }
  const isLoading = needsBlob && load && !blobImage.failed && !url;
  return isLoading ? <Spinner /> : <File aria-hidden="true" />;
}
