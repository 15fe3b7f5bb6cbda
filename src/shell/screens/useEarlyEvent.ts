import { useEffect, useRef } from 'react';

/**
 * Somebody may ask for a screen before it has loaded: the first tap after the page has opened. The
 * last such event is kept, and sent again as soon as the screen listens.
 */
export function useEarlyEvent(
  names: readonly string[],
  isListening: boolean,
  onEarly: () => void,
): void {
  const early = useRef<Event | null>(null);
  useEffect(() => {
    if (isListening) {
      const event = early.current;
      early.current = null;
      const { detail } = (event ?? {}) as CustomEvent;
      if (event) window.dispatchEvent(new CustomEvent(event.type, { detail }));
      return;
    }
    const keep = (event: Event) => {
      // Tells the sender that somebody answers.
      event.preventDefault();
      early.current = event;
      onEarly();
    };
    for (const name of names) window.addEventListener(name, keep);
    return () => {
      for (const name of names) window.removeEventListener(name, keep);
    };
  }, [names, isListening, onEarly]);
}
