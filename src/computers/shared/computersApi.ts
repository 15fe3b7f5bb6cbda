/*
 * Sends the requests that list, wake, put to sleep, revoke, bind and enroll computers, and turns
 * the untyped answers into checked values. Changes go through `changeComputer`, which adds the
 * headers for a step-up grant and for a request id, while the list and the audit log are plain
 * reads. Values that the interface depends on are given defaults or limits here, but an answer
 * without a usable enrollment code is an error.
 */
import { jsonInit } from '../../engine/callApi';
import { codedError, fetchEngineJsonOrThrow } from '../../engine/client/fetchEngineJsonOrThrow';
import { type StepUpGrant, stepUpHeaders } from '../../engine/client/headers';
import type { WorkMode } from '../../engine/computers/workModes';
import { EngineError } from '../../engine/errors';
import { newUuid } from '../../engine/newUuid';
import { asList, asRecord, collect, isNumber, oneOf } from '../../engine/records/coerce';
import { type ComputerAuditRow, parseAuditRow } from './auditLog';
import {
  type AccessLevel,
  type ComputerList,
  type ComputerRecord,
  type ComputerStatus,
  clampText,
  computerStatuses,
  parseComputerList,
} from './computerRecord';

/** Posts a change to a computer. The engine handles a request id only once, so retries are safe. */
export function changeComputer(
  path: string,
  payload: { requestId?: string; [field: string]: unknown },
  grant?: StepUpGrant,
): Promise<unknown> {
  // The id is sent twice, as a header and as part of the payload. Without one, the header is left
  // out.
  const { requestId } = payload;
  const headers = {
    ...stepUpHeaders(grant),
    ...(requestId && { 'Idempotency-Key': requestId }),
  };
  // `headers` stands after the spread, so it replaces any headers from `jsonInit` instead of
  // merging with them.
  return fetchEngineJsonOrThrow(path, { ...jsonInit('POST', payload), headers });
}

/**
 * Only the id is encoded. The action is inserted as it is, which lets `loadAuditLog` append a
 * query to it.
 */
const computerPath = (computerId: string, action: string): string =>
  `/api/computers/${encodeURIComponent(computerId)}/${action}`;

/**
 * Leaves the field out if the version is unknown. A generation of 0 is still sent, because only
 * null is tested.
 */
export const getGenerationField = ({ generation }: Pick<ComputerRecord, 'generation'>) =>
  generation === null ? {} : { generation };

/** Creates a request id, with which the engine recognizes a retry. */
export const newRequestId = (prefix = 't21_'): string =>
  prefix + newUuid().replaceAll('-', '').slice(0, 24);

export async function listComputers(botId?: string): Promise<ComputerList> {
  const query = botId ? `?botId=${encodeURIComponent(botId)}` : '';
  return parseComputerList(await fetchEngineJsonOrThrow(`/api/computers${query}`));
}

export async function wakeComputer(
  computer: ComputerRecord,
): Promise<{ status: ComputerStatus; estimatedReadyMs: number | null }> {
  // Each call creates a new request id, so a second call counts as a new request and not as a
  // retry.
  const { status, estimatedReadyMs } = asRecord(
    await changeComputer(computerPath(computer.computerId, 'wake'), {
      requestId: newRequestId(),
      ...getGenerationField(computer),
    }),
  );
  // An unknown status is read as "booting". The estimate is kept between 0 and 120,000 ms, so
  // 500,000 becomes 120,000 and -5 becomes 0, while a missing one stays null.
  return {
    status: oneOf(status, computerStatuses) ?? 'booting',
    estimatedReadyMs: isNumber(estimatedReadyMs)
      ? Math.min(Math.max(estimatedReadyMs, 0), 120_000)
      : null,
  };
}

/**
 * Puts a computer to sleep. If a task is running, the computer sleeps after it, and `deferred` is
 * true.
 */
export async function putToSleep(computer: ComputerRecord): Promise<{ deferred: boolean }> {
  try {
    await changeComputer(computerPath(computer.computerId, 'sleep'), getGenerationField(computer));
    return { deferred: false };
  } catch (error) {
    // Status 409 means here that the computer is busy, which is a normal result. Other failures,
    // such as a 500, still reach the caller.
    if (error instanceof EngineError && error.status === 409) return { deferred: true };
    throw error;
  }
}

export async function revokeComputer(computer: ComputerRecord): Promise<void> {
  await changeComputer(computerPath(computer.computerId, 'revoke'), getGenerationField(computer));
}

export interface BindingRequest {
  mode: WorkMode;
  accessLevel: AccessLevel;
  botId?: string | undefined;
  threadId?: string | undefined;
  /** Also changes the access level of threads that have their own. */
  applyToAllThreads?: true | undefined;
}

/**
 * Sets where a bot works. The computer id "auto" means that the bot is not assigned to a
 * particular computer.
 */
export async function bindComputer(
  computerId: string,
  request: BindingRequest,
  grant?: StepUpGrant,
): Promise<void> {
  // Absent or empty optional fields are left out of the body. The computer id appears in both the
  // path and the body, also when it is "auto".
  const { mode, accessLevel, botId, threadId, applyToAllThreads } = request;
  const binding = {
    mode,
    computerId,
    accessLevel,
    ...(botId && { botId }),
    ...(threadId && { threadId }),
    ...(applyToAllThreads && { applyToAllThreads }),
  };
  await changeComputer(computerPath(computerId, 'binding'), binding, grant);
}

export interface EnrollCode {
  code: string;
  /**
   * In milliseconds since the epoch, at most ten minutes after the `now` that was given to the
   * parser.
   */
  expiresAt: number;
}

/**
 * Serves both as the default lifetime and as the upper limit.
 */
export const ENROLL_CODE_MAX_MS = 600_000;

export function parseEnrollCode(response: unknown, now: number): EnrollCode {
  const raw = asRecord(response);
  // The first usable field wins. `clampText` gives null for blank, overlong or non-text values, so
  // an empty `code` does not hide a valid `token`.
  const code = [raw.code, raw.userCode, raw.enrollCode, raw.token]
    .map((value) => clampText(value, 160))
    .find((value) => value !== null);
  // Spaces around the code were already trimmed, so this rejects only whitespace inside it, as in
  // "a b".
  if (!code || /\s/.test(code)) throw codedError('invalid_response');
  // A date that cannot be parsed becomes NaN. It fails the comparison with `now` below, so the
  // lifetime is used instead.
  const sentExpiry = typeof raw.expiresAt === 'string' ? Date.parse(raw.expiresAt) : raw.expiresAt;
  const lifetime = isNumber(raw.ttlSec) && raw.ttlSec > 0 ? raw.ttlSec * 1000 : ENROLL_CODE_MAX_MS;
  // An expiry that lies ahead takes precedence over the lifetime. With `now` at 1000 and `ttlSec`
  // at 3600, this gives 3,601,000, which the next line cuts to 601,000.
  const expiresAt = isNumber(sentExpiry) && sentExpiry > now ? sentExpiry : now + lifetime;
  return { code, expiresAt: Math.min(expiresAt, now + ENROLL_CODE_MAX_MS) };
}

/**
 * The clock is read after the answer has arrived, so a slow request does not shorten the lifetime.
 */
export const enrollServer = async (): Promise<EnrollCode> =>
  parseEnrollCode(await changeComputer('/api/tolva-vps/enroll', {}), Date.now());

export async function loadAuditLog({
  computerId,
}: Pick<ComputerRecord, 'computerId'>): Promise<ComputerAuditRow[]> {
  const response = await fetchEngineJsonOrThrow(computerPath(computerId, 'audit?limit=200'));
  const { rows, items } = asRecord(response);
  // The rows may be the answer itself or stand in one of two fields. An empty `rows` array still
  // wins over `items`.
  return collect([response, rows, items].find(Array.isArray) ?? asList(null), parseAuditRow);
}
