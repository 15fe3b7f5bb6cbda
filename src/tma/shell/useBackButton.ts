import { useEffect, useLayoutEffect, useRef } from 'react';
import type { TmaBridge } from '../bridge';

/** Shows Telegram's own back button while there is a way back. */
export function useBackButton(bridge: TmaBridge, isVisible: boolean, onBack: () => void): void {
  const latest = useRef(onBack);
  useLayoutEffect(() => {
    latest.current = onBack;
  });
  useEffect(() => bridge.on('back_button_pressed', () => latest.current()), [bridge]);
  useEffect(() => bridge.showBackButton(isVisible), [bridge, isVisible]);
}
