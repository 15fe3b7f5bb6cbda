import { File } from 'lucide-react';
import { useState } from 'react';
import { Spinner } from '../../shell/kit/Spinner';
import { useBlobObjectUrl } from './files/useBlobObjectUrl';

interface AttachmentImageProps {
  src: string | null;
  alt: string;
  className?: string;
  /** The way through the engine, for a picture without an address that works. */
  load?: () => Promise<Blob>;
  onClick?: () => void;
  /** The file is here, and the browser cannot show it. */
  onUnseen?: () => void;
}

/** A stored picture. It fills the place that its surroundings keep for it. */
export function AttachmentImage({
  src,
  alt,
  className,
  load,
  onClick,
  onUnseen,
}: AttachmentImageProps) {
  const [broken, setBroken] = useState<string[]>([]);
  const usesBlob = !src || broken.includes(src);
  const own = useBlobObjectUrl((usesBlob && load) || null, `${usesBlob}|${alt}|${src}`);
  const shown = usesBlob ? own.url : src;

  if (shown && !broken.includes(shown)) {
    return (
      // biome-ignore lint/a11y/useKeyWithClickEvents: a button beside it does the same
      <img
        src={shown}
        alt={alt}
        className={className}
        loading="lazy"
        data-attachment-blob-seq55={usesBlob ? '' : undefined}
        data-attachment-open577={onClick ? '' : undefined}
        // The focus comes back to it from the viewer.
        tabIndex={onClick && -1}
        onClick={onClick}
        onLoad={({ currentTarget: image }) => {
          const ratio = image.naturalWidth / image.naturalHeight;
          image.style.setProperty('--picture-ratio', String(ratio));
        }}
        onError={() => {
          setBroken((known) => [...known, shown]);
          if (usesBlob) onUnseen?.();
        }}
      />
    );
  }
  const isLoading = usesBlob && load && !own.failed && !shown;
  return isLoading ? <Spinner /> : <File aria-hidden="true" />;
}
