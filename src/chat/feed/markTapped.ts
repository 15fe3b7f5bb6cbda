/** They answer a press themselves. Once what they opened is closed, all must stand where it stood. */
const CONTROLS = 'a, button, img, input, label, select, summary, textarea';

/** Marks the message that was tapped last: its tools show where no pointer can hover. */
export function markTapped(feed: HTMLElement | null): () => void {
  const mark = ({ target }: MouseEvent) => {
    if (!(target instanceof Element) || target.closest(CONTROLS)) return;
    const tapped = target.closest<HTMLElement>('.message');
    for (const other of feed?.querySelectorAll<HTMLElement>('[data-tapped]') ?? []) {
      if (other !== tapped) delete other.dataset.tapped;
    }
    if (tapped) tapped.dataset.tapped = '';
  };
  feed?.addEventListener('click', mark);
  return () => feed?.removeEventListener('click', mark);
}
