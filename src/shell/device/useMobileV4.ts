import { useEffect, useSyncExternalStore } from 'react';
import { deviceStorage } from '../../engine/deviceStorage';
import { mediaMatches } from './probe';

const phoneWidth = '(max-width: 600px)';

const isMobileV4 = () =>
  deviceStorage.read('tolva-mobile-v4') !== 'off' && mediaMatches(phoneWidth);

function subscribe(notify: () => void): () => void {
  if (!window.matchMedia) return () => {};
  const query = window.matchMedia(phoneWidth);
  query.addEventListener('change', notify);
  return () => query.removeEventListener('change', notify);
}

/**
 * Whether the compact phone layout is on. Also sets its attribute on the document element for the
 * stylesheets.
 */
export function useMobileV4(): boolean {
  const isOn = useSyncExternalStore(subscribe, isMobileV4);
  useEffect(() => {
    if (isOn) document.documentElement.dataset.mobileV4 = 'on';
    else delete document.documentElement.dataset.mobileV4;
  }, [isOn]);
  return isOn;
}
