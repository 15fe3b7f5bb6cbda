import { codedError, fetchEngineJsonOrThrow } from '../../engine/client/fetchEngineJsonOrThrow';
import {
  BUILTIN_PACKAGES,
  type ComputerPackage,
  type PackageId,
} from '../../engine/computers/builtinPackages';
import { EngineError } from '../../engine/errors';
import { asRecord, isNumber } from '../../engine/records/coerce';
import { changeComputer, generationOf, newRequestId } from '../core/api';
import { type ComputerRecord, isSafeId } from '../core/records';
import {
  isEntryName,
  normalizeFolderEntries,
  normalizeFolderPath,
  type SharedFolderEntry,
} from './folderRecords';
import {
  type NetworkMode,
  normalizePackageList,
  normalizePackageStatus,
  normalizeSnapshots,
  type PackageSnapshot,
  type PackageStatus,
  readNetworkMode,
} from './records';

/** A large file over a slow line. */
const UPLOAD_TIMEOUT_MS = 30 * 60_000;
const TAILSCALE_SIGN_IN = 'https://login.tailscale.com/';

function needId(id: string): string {
  if (!isSafeId(id)) throw codedError('bad_id', 400);
  return encodeURIComponent(id);
}

function needPath(path: string): string {
  const clean = normalizeFolderPath(path);
  if (clean === null) throw codedError('bad_path', 400);
  return clean;
}

const pathOf = (computerId: string, action: string): string =>
  `/api/computers/${needId(computerId)}/${action}`;

/** Names one piece of work, so that a retry does not do it twice. */
export const newRequestKey = (prefix: string): string =>
  `${prefix}${Math.random().toString(16).slice(2)}${Date.now().toString(16)}`;

export interface PackageList {
  packages: readonly ComputerPackage[];
  source: 'server' | 'builtin';
}

export async function listPackages(): Promise<PackageList> {
  try {
    const answer = await fetchEngineJsonOrThrow('/api/computers/packages');
    return { packages: normalizePackageList(answer), source: 'server' };
  } catch {
    return { packages: BUILTIN_PACKAGES, source: 'builtin' };
  }
}

/** The routines of a setup run at local times. */
function currentTimezone(): string {
  try {
    return new Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC';
  } catch {
    return 'UTC';
  }
}

export async function applyPackage(
  computerId: string,
  packageId: PackageId,
  requestId: string,
): Promise<PackageStatus> {
  const path = pathOf(computerId, 'package/apply');
  const answer = await changeComputer(path, { packageId, timezone: currentTimezone(), requestId });
  return normalizePackageStatus({ packageId, status: 'applying', ...asRecord(answer) });
}

export const readPackageStatus = async (computerId: string): Promise<PackageStatus> =>
  normalizePackageStatus(await fetchEngineJsonOrThrow(pathOf(computerId, 'package/status')));

export async function resumeRoutine(computerId: string, routineId: string): Promise<void> {
  await changeComputer(pathOf(computerId, `package/routines/${needId(routineId)}/resume`), {});
}

export interface NetworkResult {
  mode: NetworkMode;
  /** Where the user confirms the sign-in, if it needs one. */
  authUrl: string | null;
}

export async function switchNetworkExit(
  computerId: string,
  action: 'connect' | 'disconnect',
): Promise<NetworkResult> {
  const answer = await changeComputer(pathOf(computerId, 'network/tailscale-exit'), { action });
  const { status, mode, authUrl } = asRecord(answer);
  const isOurs = typeof authUrl === 'string' && authUrl.startsWith(TAILSCALE_SIGN_IN);
  return {
    mode: readNetworkMode(status === 'tailscale_exit' ? status : mode),
    authUrl: isOurs ? authUrl : null,
  };
}

/** Restarts a computer with its sign-ins kept; tells in how many milliseconds it is back. */
export async function restartSafely(
  computer: Pick<ComputerRecord, 'computerId' | 'generation'>,
  requestId = newRequestId(),
): Promise<{ estimatedReadyMs: number }> {
  const payload = { requestId, ...generationOf(computer) };
  const path = pathOf(computer.computerId, 'reboot-safe');
  const { estimatedReadyMs } = asRecord(await changeComputer(path, payload));
  const told = isNumber(estimatedReadyMs) ? estimatedReadyMs : 15_000;
  return { estimatedReadyMs: Math.min(Math.max(told, 3000), 120_000) };
}

export const listSnapshots = async (computerId: string): Promise<PackageSnapshot[]> =>
  normalizeSnapshots(await fetchEngineJsonOrThrow(pathOf(computerId, 'snapshots')));

export async function restoreSnapshot(
  computerId: string,
  snapshotId: string,
  requestId: string,
): Promise<void> {
  needId(snapshotId);
  await changeComputer(pathOf(computerId, 'rollback'), { snapshotId, requestId });
}

export async function listFolder(computerId: string, path = ''): Promise<SharedFolderEntry[]> {
  const folder = needPath(path);
  const query = folder && `?path=${encodeURIComponent(folder)}`;
  return normalizeFolderEntries(
    await fetchEngineJsonOrThrow(pathOf(computerId, `files${query}`)),
    folder,
  );
}

/** The address of a file in the shared folder; null for what is none. */
export function folderFileUrl(computerId: string, path: string): string | null {
  const clean = normalizeFolderPath(path);
  if (!clean) return null;
  return pathOf(computerId, `files?path=${encodeURIComponent(clean)}&download=1`);
}

export async function uploadToFolder(computerId: string, path: string, file: File): Promise<void> {
  const folder = needPath(path);
  if (!isEntryName(file.name)) throw codedError('bad_path', 400);
  const body = new FormData();
  body.append('path', folder);
  body.append('file', file, file.name);
  const timeoutMs = UPLOAD_TIMEOUT_MS;
  await fetchEngineJsonOrThrow(
    pathOf(computerId, 'files'),
    { method: 'POST', body },
    { timeoutMs },
  );
}

export type HandoverOutcome = 'resumed' | 'already_used' | 'forbidden' | 'error';

/** Lets the bot go on after its user has done what only a person can do. */
export async function resumeHandover(
  computerId: string,
  handoverId: string,
  requestId: string,
): Promise<HandoverOutcome> {
  if (!isSafeId(handoverId)) return 'forbidden';
  try {
    await changeComputer(pathOf(computerId, `handover/${needId(handoverId)}/resume`), {
      requestId,
    });
    return 'resumed';
  } catch (error) {
    if (!(error instanceof EngineError)) return 'error';
    const { code, status } = error;
    if (status === 409 || code === 'HANDOVER_ALREADY_USED') return 'already_used';
    return status === 403 || status === 404 ? 'forbidden' : 'error';
  }
}
