/**
 * A tap on these elements does not mark the message. They handle the tap themselves, and a
 * toolbar that appears or disappears would move them.
 */
const CONTROLS = 'a, button, img, input, label, select, summary, textarea';

/** Marks the last tapped message. Its toolbar is visible on devices that cannot hover. */
export function markTappedMessage(feed: HTMLElement | null): () => void {
  const handleClick = ({ target }: MouseEvent) => {
    if (!(target instanceof Element) || target.closest(CONTROLS)) return;
    const tapped = target.closest<HTMLElement>('.message');
    for (const other of feed?.querySelectorAll<HTMLElement>('[data-tapped]') ?? []) {
      if (other !== tapped) delete other.dataset.tapped;
    }
    if (tapped) tapped.dataset.tapped = '';
  };
  feed?.addEventListener('click', handleClick);
  return () => feed?.removeEventListener('click', handleClick);
}
