/*
 * Sends the package, network, restart, snapshot, folder and handover requests of a computer to the
 * engine. Ids and paths are checked while the URL is built, so bad input fails before anything is
 * sent. Answers then pass through normalizers, and callers get complete records instead of raw
 * JSON. Failures mostly reject, but listPackages falls back to built-in data and resumeHandover
 * turns them into outcomes.
 */
import { codedError, fetchEngineJsonOrThrow } from '../../engine/client/fetchEngineJsonOrThrow';
import {
  BUILTIN_PACKAGES,
  type ComputerPackage,
  type PackageId,
} from '../../engine/computers/builtinPackages';
import { EngineError } from '../../engine/errors';
import { asRecord, isNumber } from '../../engine/records/coerce';
import { type ComputerRecord, isSafeId } from '../shared/computerRecord';
import { changeComputer, getGenerationField, newRequestId } from '../shared/computersApi';
import {
  type NetworkMode,
  normalizePackageList,
  normalizePackageStatus,
  normalizeSnapshots,
  type PackageSnapshot,
  type PackageStatus,
  readNetworkMode,
} from './packageRecords';
import {
  isValidEntryName,
  normalizeFolderEntries,
  normalizeFolderPath,
  type SharedFolderEntry,
} from './sharedFolderEntries';

/** Large files need this long on a slow connection. */
const UPLOAD_TIMEOUT_MS = 30 * 60_000;
const TAILSCALE_SIGN_IN_URL = 'https://login.tailscale.com/';

/**
 * Checks first and encodes second, so the result can go straight into a URL: "c:1" becomes
 * "c%3A1". Don't use the result in a request body, where the plain id belongs.
 */
function requireId(id: string): string {
  if (!isSafeId(id)) throw codedError('bad_id', 400);
  return encodeURIComponent(id);
}

/**
 * Only null means invalid. An empty path is the shared folder itself and must pass.
 */
function requirePath(path: string): string {
  const clean = normalizeFolderPath(path);
  if (clean === null) throw codedError('bad_path', 400);
  return clean;
}

/**
 * Throws for a bad computer id. Async callers turn that into a rejection, but folderFileUrl is not
 * async and throws directly.
 */
const computerPath = (computerId: string, action: string): string =>
  `/api/computers/${requireId(computerId)}/${action}`;

export interface PackageList {
  packages: readonly ComputerPackage[];
  source: 'server' | 'builtin';
}

/**
 * Doesn't reject: any failure, including one while the answer is read, gives the built-in
 * packages. The source tells callers which case they have.
 */
export async function listPackages(): Promise<PackageList> {
  try {
    const response = await fetchEngineJsonOrThrow('/api/computers/packages');
    return { packages: normalizePackageList(response), source: 'server' };
  } catch {
    return { packages: BUILTIN_PACKAGES, source: 'builtin' };
  }
}

/** The routines of a package run in this time zone. */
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
  const path = computerPath(computerId, 'package/apply');
  const response = await changeComputer(path, {
    packageId,
    timezone: currentTimezone(),
    requestId,
  });
  // The order of the spread matters: the first two fields are only defaults, and the answer
  // overrides them. An answer of { progressPct: 20 } therefore still yields the requested package
  // with the status "applying".
  return normalizePackageStatus({ packageId, status: 'applying', ...asRecord(response) });
}

export const readPackageStatus = async (computerId: string): Promise<PackageStatus> =>
  normalizePackageStatus(await fetchEngineJsonOrThrow(computerPath(computerId, 'package/status')));

export async function resumeRoutine(computerId: string, routineId: string): Promise<void> {
  await changeComputer(
    computerPath(computerId, `package/routines/${requireId(routineId)}/resume`),
    {},
  );
}

export interface NetworkResult {
  mode: NetworkMode;
  /** The page on which the user has to sign in to Tailscale, if that is necessary. */
  authUrl: string | null;
}

export async function switchNetworkExit(
  computerId: string,
  action: 'connect' | 'disconnect',
): Promise<NetworkResult> {
  const response = await changeComputer(computerPath(computerId, 'network/tailscale-exit'), {
    action,
  });
  const { status, mode, authUrl } = asRecord(response);
  // The compared prefix ends with a slash, which makes the host name match in full. Without the
  // slash, a longer host name with the same beginning would pass.
  const isTrusted = typeof authUrl === 'string' && authUrl.startsWith(TAILSCALE_SIGN_IN_URL);
  // The status field may carry the mode, so it is looked at first. Anything other than
  // tailscale_exit ends up as server_ip, which is why callers compare the result with the mode
  // they asked for.
  return {
    mode: readNetworkMode(status === 'tailscale_exit' ? status : mode),
    authUrl: isTrusted ? authUrl : null,
  };
}

/**
 * Restarts a computer without losing its sign-ins. Resolves to the estimated time until it is
 * ready.
 */
export async function restartSafely(
  computer: Pick<ComputerRecord, 'computerId' | 'generation'>,
  requestId = newRequestId(),
): Promise<{ estimatedReadyMs: number }> {
  // The default creates a new request id on each call. To repeat a restart under the same id, a
  // caller has to pass it.
  const payload = { requestId, ...getGenerationField(computer) };
  const path = computerPath(computer.computerId, 'reboot-safe');
  const { estimatedReadyMs } = asRecord(await changeComputer(path, payload));
  const readyMs = isNumber(estimatedReadyMs) ? estimatedReadyMs : 15_000;
  // Keeps the estimate between 3 seconds and 2 minutes: 1000 becomes 3000, and 500000 becomes
  // 120000.
  return { estimatedReadyMs: Math.min(Math.max(readyMs, 3000), 120_000) };
}

export const listSnapshots = async (computerId: string): Promise<PackageSnapshot[]> =>
  normalizeSnapshots(await fetchEngineJsonOrThrow(computerPath(computerId, 'snapshots')));

export async function restoreSnapshot(
  computerId: string,
  snapshotId: string,
  requestId: string,
): Promise<void> {
  // Called only for its check. The id is sent in the body, so the encoded result is not used.
  requireId(snapshotId);
  await changeComputer(computerPath(computerId, 'rollback'), { snapshotId, requestId });
}

export async function listFolder(computerId: string, path = ''): Promise<SharedFolderEntry[]> {
  const folder = requirePath(path);
  // For the top folder the path is an empty string, which makes the query empty too and leaves the
  // parameter out.
  const query = folder && `?path=${encodeURIComponent(folder)}`;
  return normalizeFolderEntries(
    await fetchEngineJsonOrThrow(computerPath(computerId, `files${query}`)),
    folder,
  );
}

/** The download URL of a file in the shared folder, or null if the path is invalid. */
export function folderFileUrl(computerId: string, path: string): string | null {
  const clean = normalizeFolderPath(path);
  // Rejects the empty path as well as null, because the top folder is not a file that can be
  // downloaded.
  if (!clean) return null;
  return computerPath(computerId, `files?path=${encodeURIComponent(clean)}&download=1`);
}

export async function uploadToFolder(computerId: string, path: string, file: File): Promise<void> {
  const folder = requirePath(path);
  // The name is checked separately from the folder, since a name such as "a/b" would be a path of
  // its own.
  if (!isValidEntryName(file.name)) throw codedError('bad_path', 400);
  const body = new FormData();
  body.append('path', folder);
  body.append('file', file, file.name);
  const timeoutMs = UPLOAD_TIMEOUT_MS;
  await fetchEngineJsonOrThrow(
    computerPath(computerId, 'files'),
    { method: 'POST', body },
    { timeoutMs },
  );
}

export type HandoverOutcome = 'resumed' | 'already_used' | 'forbidden' | 'error';

/** Lets the bot continue after the user has helped it. */
export async function resumeHandover(
  computerId: string,
  handoverId: string,
  requestId: string,
): Promise<HandoverOutcome> {
  // Gives the same outcome as a handover that the engine refuses or can't find, but without a
  // request.
  if (!isSafeId(handoverId)) return 'forbidden';
  try {
    await changeComputer(computerPath(computerId, `handover/${requireId(handoverId)}/resume`), {
      requestId,
    });
    return 'resumed';
  } catch (error) {
    // Errors without a status, such as a lost connection, can't be told apart any further.
    if (!(error instanceof EngineError)) return 'error';
    const { code, status } = error;
    // This comes before the check for 403 and 404, so the code decides even when it arrives with
    // one of those statuses.
    if (status === 409 || code === 'HANDOVER_ALREADY_USED') return 'already_used';
    return status === 403 || status === 404 ? 'forbidden' : 'error';
  }
}
