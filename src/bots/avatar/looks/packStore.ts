/*
 * Holds the drawing style chosen for this device and lets a URL parameter override it without
 * storing it.
 */
import { emitPageEvent } from '../../../engine/pageEvents';
import { storedValue } from '../../../engine/storedValue';
import { useStore } from '../../../shell/kit/useStore';
import { mascotPacks, type PackId } from './catalogue';

/**
 * Checks both the stored text and the URL parameter. Unknown or missing ids give undefined, so the
 * next source is used.
 */
const findPack = (id: string | null) => mascotPacks.find((pack) => pack.id === id)?.id;

const storedPack = storedValue<PackId>({
  key: 'tolva-r18-mascot-pack',
  initial: 'zoo',
  read: findPack,
  event: 'tolva:mascot-r18',
});

/**
 * Returns the avatar style of this device. The URL parameter `mascotPack` overrides the stored
 * choice.
 */
export function currentMascotPack(search = window.location.search): PackId {
  return findPack(new URLSearchParams(search).get('mascotPack')) ?? storedPack.get();
}

export function setMascotPack(pack: PackId): void {
  storedPack.set(pack);
  emitPageEvent('tolva:mascot-r18', { pack });
}

/**
 * The default argument reads the current URL at each call.
 */
export const useMascotPack = () => useStore(storedPack, () => currentMascotPack());
