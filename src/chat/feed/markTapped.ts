/** Marks the message that was tapped last: its tools show where no pointer can hover. */
export function markTapped(feed: HTMLElement | null): () => void {
  const mark = ({ target }: MouseEvent) => {
    const tapped = target instanceof Element ? target.closest<HTMLElement>('.message') : null;
    for (const other of feed?.querySelectorAll<HTMLElement>('[data-tapped]') ?? []) {
      if (other !== tapped) delete other.dataset.tapped;
    }
    if (tapped) tapped.dataset.tapped = '';
  };
  feed?.addEventListener('click', mark);
  return () => feed?.removeEventListener('click', mark);
}
