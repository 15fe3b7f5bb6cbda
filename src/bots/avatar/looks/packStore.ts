import { useSyncExternalStore } from 'react';
import { deviceStorage } from '../../../engine/deviceStorage';
import { mascotPacks, type PackId } from './catalogue';
import { announceLooks, subscribeToLooks } from './lookEvents';

const storageKey = 'tolva-r18-mascot-pack';
/** What bots wear until somebody chooses: the living eye. */
const usualPack: PackId = 'lumi';

const findPack = (id: string | null) => mascotPacks.find((pack) => pack.id === id)?.id;

/** The way in which all bots of this device are drawn; the address outranks the stored one. */
export function currentMascotPack(search = window.location.search): PackId {
  const asked = findPack(new URLSearchParams(search).get('mascotPack'));
  return asked ?? findPack(deviceStorage.read(storageKey)) ?? usualPack;
}

export function setMascotPack(pack: PackId): void {
  deviceStorage.write(storageKey, pack);
  announceLooks({ pack });
}

export const useMascotPack = () =>
  useSyncExternalStore(subscribeToLooks, () => currentMascotPack());
