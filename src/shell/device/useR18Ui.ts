import { useSyncExternalStore } from 'react';
import { deviceStorage } from '../../engine/deviceStorage';
import { emitPageEvent, onPageEvent } from '../../engine/pageEvents';

/**
 * Whether the current interface is on, not the classic one. The address parameter overrides the
 * stored choice.
 */
export function isR18UiOn(search = window.location.search): boolean {
  const asked = new URLSearchParams(search).get('r18');
  if (asked === '0') return false;
  if (asked === '1') return true;
  return deviceStorage.read('tolva-r18-ui') !== 'classic';
}

const subscribe = (notify: () => void) => onPageEvent('tolva:mascot-r18', notify);

export const useR18Ui = () => useSyncExternalStore(subscribe, isR18UiOn);

export function setR18Ui(isOn: boolean): void {
  deviceStorage.write('tolva-r18-ui', isOn ? 'grok' : 'classic');
  emitPageEvent('tolva:mascot-r18', { ui: isOn });
}
