import { useEffect, useRef } from 'react';
import { hear, type PageEventName, tell } from '../../engine/pageEvents';

/**
 * Somebody may ask for a screen before it has loaded: the first tap after the page has opened. The
 * last such event is kept, and sent again as soon as the screen listens.
 */
export function useEarlyEvent(
  names: readonly PageEventName[],
  isListening: boolean,
  onEarly: () => void,
): void {
  const early = useRef(() => {});
  useEffect(() => {
    if (isListening) {
      const repeat = early.current;
      early.current = () => {};
      return repeat();
    }
    const stops = names.map((name) =>
      hear(name, (detail) => {
        early.current = () => tell(name, detail as never);
        onEarly();
      }),
    );
    return () => {
      for (const stop of stops) stop();
    };
  }, [names, isListening, onEarly]);
}
