import { useEffect, useLayoutEffect, useRef } from 'react';
import type { TmaBridge } from './bridge';

/** Shows Telegram's main button as long as there is a text. */
export function useMainButton(
  bridge: TmaBridge,
  text: string | null,
  onPress: () => void,
  progress = false,
): void {
  const latest = useRef(onPress);
  useLayoutEffect(() => {
    latest.current = onPress;
  });
  useEffect(() => {
    if (!text) return;
    bridge.showMainButton({ text, progress });
    const stop = bridge.on('main_button_pressed', () => latest.current());
    return () => {
      stop();
      bridge.showMainButton({ text: '' });
    };
  }, [bridge, text, progress]);
}
