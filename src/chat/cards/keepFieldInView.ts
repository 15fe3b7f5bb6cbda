import { reveal } from '../../shell/kit/reveal';
import type { FeedControl } from '../feed/feedControl';

/**
 * Keeps the text field of a card in view while it has the focus: the on-screen keyboard makes the
 * feed smaller, and the feed would otherwise stay at its end. Returns a function that stops this.
 */
export function keepFieldInView(control: FeedControl): () => void {
  const feed = control.ref.current;
  let stopHolding = () => {};

  const holdField = (field: HTMLElement) => {
    stopHolding();
    const release = control.holdStill();
    let height = 0;
    const observer = new ResizeObserver(() => {
      // A field that is disabled or removed loses the focus without an event.
      if (document.activeElement !== field) return stopHolding();
      if (feed?.clientHeight !== height) reveal(field);
      height = feed?.clientHeight ?? 0;
    });
    for (const element of [feed, feed?.firstElementChild]) if (element) observer.observe(element);
    stopHolding = () => {
      stopHolding = () => {};
      observer.disconnect();
      release();
      control.afterLayout();
    };
  };

  const handleFocus = ({ target }: FocusEvent) => {
    const field = target as HTMLElement;
    if (field.matches('.server-card :is(input, textarea)')) holdField(field);
  };
  const handleBlur = () => stopHolding();
  feed?.addEventListener('focusin', handleFocus);
  feed?.addEventListener('focusout', handleBlur);
  return () => {
    stopHolding();
    feed?.removeEventListener('focusin', handleFocus);
    feed?.removeEventListener('focusout', handleBlur);
  };
}
