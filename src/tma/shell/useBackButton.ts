import { useEffect, useLayoutEffect, useRef } from 'react';
import type { TmaBridge } from '../TmaBridge';

export function useBackButton(bridge: TmaBridge, isVisible: boolean, onBack: () => void): void {
  const latestOnBack = useRef(onBack);
  useLayoutEffect(() => {
    latestOnBack.current = onBack;
  });
  useEffect(() => bridge.on('back_button_pressed', () => latestOnBack.current()), [bridge]);
  useEffect(() => bridge.showBackButton(isVisible), [bridge, isVisible]);
}
