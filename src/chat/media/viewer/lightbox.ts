import { emitPageEvent } from '../../../engine/pageEvents';

/** A picture of the viewer. */
export interface Shot {
  src: string;
  alt: string;
}

export interface Opening {
  shots: Shot[];
  index: number;
}

export const LIGHTBOX_EVENT = 'tolva:lightbox-seq62';

/** Shows pictures large, from anywhere in the client. */
export function openLightbox(shots: Shot[], index = 0): void {
  if (shots.length === 0) return;
  emitPageEvent(LIGHTBOX_EVENT, { shots, index });
}

/** What the event asks for; null without a picture. */
export function readOpening(detail: unknown): Opening | null {
  const { shots, index } = (detail ?? {}) as { shots?: unknown; index?: unknown };
  const usable = (Array.isArray(shots) ? shots : []).flatMap((shot): Shot[] =>
    typeof shot?.src === 'string' && shot.src !== ''
      ? [{ src: shot.src, alt: typeof shot.alt === 'string' ? shot.alt : '' }]
      : [],
  );
  if (usable.length === 0) return null;
  const wanted = Number.isInteger(index) ? (index as number) : 0;
  return { shots: usable, index: Math.min(usable.length - 1, Math.max(0, wanted)) };
}

const places =
  '.message-content, .agent-card8, [data-agent-card8], .md-seq59, [data-chat-image-seq62]';
const otherUses = [
  'button, a, .gallery-r12, .message-attachments, .message-attachment, .lightbox-r12',
  ".lightbox-seq62, .avatar, [class*='avatar'], [data-brand-mark], [data-no-lightbox-seq62]",
].join(', ');

/** The picture that a click on the element shows large. */
export function lightboxImageOf(element: EventTarget | null): HTMLImageElement | null {
  if (!(element instanceof HTMLImageElement)) return null;
  const isOpenable = element.closest(places) && !element.closest(otherUses);
  return isOpenable && (element.currentSrc || element.src) ? element : null;
}

/** The picture together with the others of its message. */
export function openingAt(image: HTMLImageElement): Opening {
  const group = image.closest('.message, [data-agent-card8], .agent-card8') ?? image.parentElement;
  const images = [...(group?.querySelectorAll('img') ?? [])].filter(lightboxImageOf);
  return {
    shots: images.map(({ currentSrc, src, alt }) => ({ src: currentSrc || src, alt })),
    index: Math.max(0, images.indexOf(image)),
  };
}
