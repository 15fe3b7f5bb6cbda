import { useEffect, useState } from 'react';
import { onPageEvent } from '../../engine/pageEvents';
import { ImageViewer } from './viewer/ImageViewer';
import {
  LIGHTBOX_EVENT,
  lightboxImageOf,
  type Opening,
  openingAt,
  readOpening,
} from './viewer/lightbox';

export interface ChatImageLightboxProps {
  feedRef: { current: HTMLElement | null };
}

/** Shows pictures large: those pressed in a message, and those that other parts ask for. */
export function ChatImageLightbox({ feedRef }: ChatImageLightboxProps) {
  const [opening, setOpening] = useState<Opening | null>(null);

  useEffect(() => {
    const openPressed = (event: MouseEvent) => {
      if (event.defaultPrevented || event.button !== 0) return;
      const image = lightboxImageOf(event.target);
      if (!image || !feedRef.current?.contains(image)) return;
      event.preventDefault();
      // So that the focus can come back to the picture.
      if (image.tabIndex < 0) image.tabIndex = -1;
      image.focus({ preventScroll: true });
      setOpening(openingAt(image));
    };
    // Behind the feed, so that what its buttons have handled is known.
    document.addEventListener('click', openPressed);
    const stopHearing = onPageEvent(LIGHTBOX_EVENT, (detail) => {
      const asked = readOpening(detail);
      if (asked) setOpening(asked);
    });
    return () => {
      document.removeEventListener('click', openPressed);
      stopHearing();
    };
  }, [feedRef]);

  if (!opening) return null;
  return (
    <ImageViewer
      className="lightbox-seq62"
      data-lightbox-seq62={opening.index}
      {...opening}
      onIndex={(index) => setOpening({ ...opening, index })}
      onClose={() => setOpening(null)}
    />
  );
}
