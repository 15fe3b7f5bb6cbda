/*
 * Works out the setup and network state of a played computer from stored start times and the
 * clock. No timer runs: the other functions only set `setup` or `exitSince`, and each later call
 * derives the progress anew.
 */
import { PACKAGE_LAYER_IDS, type PackageId } from '../../../src/engine/computers/catalogue';
import type { Workspace } from '../../context';
import type { Played } from './playedComputers';

const LAYER_TAKES = 500;
const SIGN_IN_TAKES = 2000;

const pausedRoutine = {
  routineId: 'price-watch',
  name: { en: 'Price watch', ru: 'Проверка цен' },
};

/** How far the setup of a computer is: one layer after the other, by the clock. */
export function describePackage(w: Workspace, { type, setup, exitSince, isOverspending }: Played) {
  const now = w.clock.now();
  // 1200 ms after the start this is 2: places 0 and 1 are ready, place 2 is applying, later ones
  // are pending. Without a setup, -1 leaves every layer pending.
  const done = setup ? Math.floor((now - setup.startedAt) / LAYER_TAKES) : -1;
  const stateOf = (place: number) =>
    place < done ? 'ready' : place === done ? 'applying' : 'pending';
  return {
    packageId: setup?.packageId ?? null,
    status: done >= PACKAGE_LAYER_IDS.length ? 'ready' : setup ? 'applying' : 'none',
    progressPct: Math.min(Math.max(done, 0) / PACKAGE_LAYER_IDS.length, 1) * 100,
    tier: type === 'byo_vps' ? type : 'tier_b_kvm',
    layers: PACKAGE_LAYER_IDS.map((id, place) => ({ id, status: stateOf(place) })),
    pausedRoutine: isOverspending ? pausedRoutine : null,
    networkMode: exitSince !== null && exitSince <= now ? 'tailscale_exit' : 'server_ip',
  };
}

export function applyPackage(w: Workspace, computer: Played, packageId: PackageId) {
  computer.setup = { packageId, startedAt: w.clock.now() };
  return describePackage(w, computer);
}

/** The user confirms the sign-in elsewhere; a moment later it holds. */
export function switchExit(w: Workspace, computer: Played, isWanted: boolean) {
  const now = w.clock.now();
  if (!isWanted) computer.exitSince = null;
  else computer.exitSince ??= now + SIGN_IN_TAKES;
  const { exitSince } = computer;
  if (exitSince === null) return { mode: 'server_ip' };
  if (exitSince <= now) return { mode: 'tailscale_exit' };
  return { mode: 'server_ip', authUrl: 'https://login.tailscale.com/a/played' };
}
