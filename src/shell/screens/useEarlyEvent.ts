import { useEffect, useRef } from 'react';
import { emitPageEvent, onPageEvent, type PageEventName } from '../../engine/pageEvents';

/**
 * An event may open a screen before the screen has loaded, for example after a tap right at the
 * start. The last such event is kept and sent again as soon as the screen listens.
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
      onPageEvent(name, (detail) => {
        early.current = () => emitPageEvent(name, detail as never);
        onEarly();
      }),
    );
    return () => {
      for (const stop of stops) stop();
    };
  }, [names, isListening, onEarly]);
}
