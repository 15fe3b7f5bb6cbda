import { useEffect, useState } from 'react';
import { onPageEvent } from '../../engine/pageEvents';
import { ImageViewer } from './viewer/ImageViewer';
import {
  getLightboxContent,
  LIGHTBOX_EVENT,
  type LightboxContent,
  lightboxImageOf,
  parseLightboxContent,
} from './viewer/lightbox';

export interface ChatImageLightboxProps {
  feedRef: { current: HTMLElement | null };
}

/**
 * Opens the image viewer for images that were clicked in a message or requested by other parts of
 * the client.
 */
export function ChatImageLightbox({ feedRef }: ChatImageLightboxProps) {
  const [content, setContent] = useState<LightboxContent | null>(null);

  useEffect(() => {
    const handleClick = (event: MouseEvent) => {
      if (event.defaultPrevented || event.button !== 0) return;
      const image = lightboxImageOf(event.target);
      if (!image || !feedRef.current?.contains(image)) return;
      event.preventDefault();
      // Makes the image focusable, so that the viewer can return the focus to it.
      if (image.tabIndex < 0) image.tabIndex = -1;
      image.focus({ preventScroll: true });
      setContent(getLightboxContent(image));
    };
    // The listener is on the document, so that `defaultPrevented` is set if a button in the feed
    // has handled the click.
    document.addEventListener('click', handleClick);
    const unsubscribe = onPageEvent(LIGHTBOX_EVENT, (detail) => {
      const requested = parseLightboxContent(detail);
      if (requested) setContent(requested);
    });
    return () => {
      document.removeEventListener('click', handleClick);
      unsubscribe();
    };
  }, [feedRef]);

  if (!content) return null;
  return (
    <ImageViewer
      className="lightbox-seq62"
      data-lightbox-seq62={content.index}
      {...content}
      onIndex={(index) => setContent({ ...content, index })}
      onClose={() => setContent(null)}
    />
  );
}
