import { useEffect, useLayoutEffect, useRef } from 'react';
import type { TmaBridge } from './TmaBridge';

/** Shows Telegram's main button while there is a text, and handles its presses. */
export function useMainButton(
  bridge: TmaBridge,
  text: string | null,
  onPress: () => void,
  progress = false,
): void {
  const latestOnPress = useRef(onPress);
  useLayoutEffect(() => {
    latestOnPress.current = onPress;
  });
  useEffect(() => {
    if (!text) return;
    bridge.showMainButton({ text, progress });
    const stop = bridge.on('main_button_pressed', () => latestOnPress.current());
    return () => {
      stop();
      bridge.showMainButton({ text: '' });
    };
  }, [bridge, text, progress]);
}
