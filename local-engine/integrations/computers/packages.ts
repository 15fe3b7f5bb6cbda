import { PACKAGE_LAYER_IDS, type PackageId } from '../../../src/engine/computers/builtinPackages';
import type { Workspace } from '../../context';
import type { SimulatedComputer } from './simulatedComputers';

const LAYER_MS = 500;
const SIGN_IN_MS = 2000;

const pausedRoutine = {
  routineId: 'price-watch',
  name: { en: 'Price watch', ru: 'Проверка цен' },
};

/**
 * Describes how far a package is set up on a simulated computer. Its layers become ready one
 * after the other, each after a fixed time.
 */
export function describePackage(
  w: Workspace,
  { type, setup, exitSince, isOverspending }: SimulatedComputer,
) {
  const now = w.clock.now();
  const done = setup ? Math.floor((now - setup.startedAt) / LAYER_MS) : -1;
  const getState = (index: number) =>
    index < done ? 'ready' : index === done ? 'applying' : 'pending';
  return {
    packageId: setup?.packageId ?? null,
    status: done >= PACKAGE_LAYER_IDS.length ? 'ready' : setup ? 'applying' : 'none',
    progressPct: Math.min(Math.max(done, 0) / PACKAGE_LAYER_IDS.length, 1) * 100,
    tier: type === 'byo_vps' ? type : 'tier_b_kvm',
    layers: PACKAGE_LAYER_IDS.map((id, index) => ({ id, status: getState(index) })),
    pausedRoutine: isOverspending ? pausedRoutine : null,
    networkMode: exitSince !== null && exitSince <= now ? 'tailscale_exit' : 'server_ip',
  };
}

export function applyPackage(w: Workspace, computer: SimulatedComputer, packageId: PackageId) {
  computer.setup = { packageId, startedAt: w.clock.now() };
  return describePackage(w, computer);
}

/** Simulates the sign-in to Tailscale, which is complete a moment after the first call. */
export function switchExitNode(w: Workspace, computer: SimulatedComputer, isEnabled: boolean) {
  const now = w.clock.now();
  if (!isEnabled) computer.exitSince = null;
  else computer.exitSince ??= now + SIGN_IN_MS;
  const { exitSince } = computer;
  if (exitSince === null) return { mode: 'server_ip' };
  if (exitSince <= now) return { mode: 'tailscale_exit' };
  return { mode: 'server_ip', authUrl: 'https://login.tailscale.com/a/played' };
}
