import { tell } from '../../engine/pageEvents';
import type { DeviceProfile } from '../device/deviceProfile';
import type { Navigation } from '../screens/navigation';

const codeKeys: Record<string, string> = { KeyF: 'f', KeyK: 'k', Comma: ',', Slash: '/' };

/**
 * The Latin sign of a pressed key. A Cyrillic keyboard sends its own letter, and a full stop from
 * the key of the slash.
 */
export function shortcutKey({ key, code }: Pick<KeyboardEvent, 'key' | 'code'>): string {
  const isForeign = /\p{Script=Cyrillic}/u.test(key) || (key === '.' && code === 'Slash');
  return (isForeign && codeKeys[code]) || key.toLowerCase();
}

/** What a key does together with Command or Control; null leaves it to the browser. */
export function findShortcut(
  key: string,
  isShift: boolean,
  navigation: Navigation,
  { capabilities }: Pick<DeviceProfile, 'capabilities'>,
): (() => void) | null {
  if (key === 'f') return () => tell('tolva:find-in-chat-590');
  if (key === 'k' && isShift) return () => tell('tolva:start-fresh');
  if (key === 'k') return capabilities.useBottomNav ? null : navigation.toggleSearch;
  if (key === '/') return () => tell('tolva:open-shortcuts');
  if (key === ',') return () => navigation.openSettings('account');
  return null;
}
