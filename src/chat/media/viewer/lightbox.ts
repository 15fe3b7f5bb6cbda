import { emitPageEvent } from '../../../engine/pageEvents';

export interface LightboxImage {
  src: string;
  alt: string;
}

export interface LightboxContent {
  shots: LightboxImage[];
  index: number;
}

export const LIGHTBOX_EVENT = 'tolva:lightbox-seq62';

/** Opens images in the image viewer, from any part of the client. */
export function openLightbox(shots: LightboxImage[], index = 0): void {
  if (shots.length === 0) return;
  emitPageEvent(LIGHTBOX_EVENT, { shots, index });
}

/** Parses the detail of the page event. Returns null if it contains no image. */
export function parseLightboxContent(detail: unknown): LightboxContent | null {
  const { shots, index } = (detail ?? {}) as { shots?: unknown; index?: unknown };
  const usable = (Array.isArray(shots) ? shots : []).flatMap((shot): LightboxImage[] =>
    typeof shot?.src === 'string' && shot.src !== ''
      ? [{ src: shot.src, alt: typeof shot.alt === 'string' ? shot.alt : '' }]
      : [],
  );
  if (usable.length === 0) return null;
  const requestedIndex = Number.isInteger(index) ? (index as number) : 0;
  return { shots: usable, index: Math.min(usable.length - 1, Math.max(0, requestedIndex)) };
}

const openableAreas =
  '.message-content, .agent-card8, [data-agent-card8], .md-seq59, [data-chat-image-seq62]';
const excludedAreas = [
  'button, a, .gallery-r12, .message-attachments, .message-attachment, .lightbox-r12',
  ".lightbox-seq62, .avatar, [class*='avatar'], [data-brand-mark], [data-no-lightbox-seq62]",
].join(', ');

/** Returns the image that a click on this element opens in the viewer, or null. */
export function lightboxImageOf(element: EventTarget | null): HTMLImageElement | null {
  if (!(element instanceof HTMLImageElement)) return null;
  const canOpen = element.closest(openableAreas) && !element.closest(excludedAreas);
  return canOpen && (element.currentSrc || element.src) ? element : null;
}

/** Returns a clicked image together with the other images of its message. */
export function getLightboxContent(image: HTMLImageElement): LightboxContent {
  const group = image.closest('.message, [data-agent-card8], .agent-card8') ?? image.parentElement;
  const images = [...(group?.querySelectorAll('img') ?? [])].filter(lightboxImageOf);
  return {
    shots: images.map(({ currentSrc, src, alt }) => ({ src: currentSrc || src, alt })),
    index: Math.max(0, images.indexOf(image)),
  };
}
