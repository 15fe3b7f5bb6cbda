import { emitPageEvent } from '../../engine/pageEvents';
import type { DeviceProfile } from '../device/deviceProfile';
import type { Navigation } from '../screens/navigation';

const codeKeys: Record<string, string> = { KeyF: 'f', KeyK: 'k', Comma: ',', Slash: '/' };

/**
 * Returns the Latin character of a pressed key. A Cyrillic keyboard sends its own letters, and a
 * full stop for the slash key.
 */
export function shortcutKey({ key, code }: Pick<KeyboardEvent, 'key' | 'code'>): string {
  const isForeign = /\p{Script=Cyrillic}/u.test(key) || (key === '.' && code === 'Slash');
  return (isForeign && codeKeys[code]) || key.toLowerCase();
}

/**
 * Returns the action of a key that is pressed with Command or Control, or null if the browser
 * should handle it.
 */
export function findShortcut(
  key: string,
  isShift: boolean,
  navigation: Navigation,
  { capabilities }: Pick<DeviceProfile, 'capabilities'>,
): (() => void) | null {
  if (key === 'f') return () => emitPageEvent('tolva:find-in-chat-590');
  if (key === 'k' && isShift) return () => emitPageEvent('tolva:start-fresh');
  if (key === 'k') return capabilities.useBottomNav ? null : navigation.toggleSearch;
  if (key === '/') return () => emitPageEvent('tolva:open-shortcuts');
  if (key === ',') return () => navigation.openSettings('account');
  return null;
}
