/*
 * Sends requests about computers to the engine and turns its untyped answers into checked values.
 * Changes go through changeComputer, which posts JSON with the headers for idempotency and step-up
 * confirmation, while the list and the audit are read directly. Missing or odd fields mostly get a
 * fallback, but an enroll code that cannot be used raises an error. Failures reach the caller,
 * except for a 409 on sleep, which is an answer of its own.
 */
import { jsonInit } from '../../engine/callApi';
import { codedError, fetchEngineJsonOrThrow } from '../../engine/client/fetchEngineJsonOrThrow';
import { type StepUpGrant, stepUpHeaders } from '../../engine/client/headers';
import { EngineError } from '../../engine/errors';
import { asList, asRecord, collect, isNumber, oneOf } from '../../engine/records/coerce';
import { type ComputerAuditRow, parseAuditRow } from './auditRows';
import {
  type AccessLevel,
  type BindingMode,
  type ComputerList,
  type ComputerRecord,
  type ComputerStatus,
  clampText,
  computerStatuses,
  parseComputerList,
} from './records';

/** A change with a request id is made once, however often it is sent. */
export function changeComputer(
  path: string,
  payload: { requestId?: string; [field: string]: unknown },
  grant?: StepUpGrant,
): Promise<unknown> {
  // The id stays in the body and is repeated as a header; without one the header is left out.
  const { requestId } = payload;
  const headers = {
    ...stepUpHeaders(grant),
    ...(requestId && { 'Idempotency-Key': requestId }),
  };
  return fetchEngineJsonOrThrow(path, { ...jsonInit('POST', payload), headers });
}

/**
 * Only the id is encoded. The action goes in as it is, which lets readAudit append a query to it.
 */
const pathOf = (computerId: string, action: string): string =>
  `/api/computers/${encodeURIComponent(computerId)}/${action}`;

/**
 * An unknown generation is omitted rather than sent as null. The test is for null, so a generation
 * of 0 is still sent.
 */
export const generationOf = ({ generation }: Pick<ComputerRecord, 'generation'>) =>
  generation === null ? {} : { generation };

export function newRequestId(): string {
  // 12 bytes become 24 hex digits. The padding turns 5 into "05", so an id has 28 characters with
  // its prefix, whatever the bytes are.
  const bytes = crypto.getRandomValues(new Uint8Array(12));
  return `t21_${[...bytes].map((byte) => byte.toString(16).padStart(2, '0')).join('')}`;
}

export async function listComputers(botId?: string): Promise<ComputerList> {
  const query = botId ? `?botId=${encodeURIComponent(botId)}` : '';
  return parseComputerList(await fetchEngineJsonOrThrow(`/api/computers${query}`));
}

export async function wakeComputer(
  computer: ComputerRecord,
): Promise<{ status: ComputerStatus; estimatedReadyMs: number | null }> {
  const { status, estimatedReadyMs } = asRecord(
    await changeComputer(pathOf(computer.computerId, 'wake'), {
      requestId: newRequestId(),
      ...generationOf(computer),
    }),
  );
  // An unknown status is taken as booting. The estimate is held between 0 and 120000 ms: 500000
  // becomes 120000, -5 becomes 0, and anything but a number becomes null.
  return {
    status: oneOf(status, computerStatuses) ?? 'booting',
    estimatedReadyMs: isNumber(estimatedReadyMs)
      ? Math.min(Math.max(estimatedReadyMs, 0), 120_000)
      : null,
  };
}

/** A computer with a running task sleeps after it: then it is deferred. */
export async function putToSleep(computer: ComputerRecord): Promise<{ deferred: boolean }> {
  try {
    await changeComputer(pathOf(computer.computerId, 'sleep'), generationOf(computer));
    return { deferred: false };
  } catch (error) {
    // A conflict means here that the computer will sleep later, so it is reported as a result;
    // other errors are passed on.
    if (error instanceof EngineError && error.status === 409) return { deferred: true };
    throw error;
  }
}

export async function revokeComputer(computer: ComputerRecord): Promise<void> {
  await changeComputer(pathOf(computer.computerId, 'revoke'), generationOf(computer));
}

export interface BindingRequest {
  mode: BindingMode;
  accessLevel: AccessLevel;
  botId?: string | undefined;
  threadId?: string | undefined;
  /** The access level is what was chosen: threads with one of their own follow it too. */
  applyToAllThreads?: true | undefined;
}

/** Says where a bot works. "auto" stands for a computer when there is none. */
export async function bindComputer(
  computerId: string,
  request: BindingRequest,
  grant?: StepUpGrant,
): Promise<void> {
  const { mode, accessLevel, botId, threadId, applyToAllThreads } = request;
  const place = {
    mode,
    computerId,
    accessLevel,
    ...(botId && { botId }),
    ...(threadId && { threadId }),
    ...(applyToAllThreads && { applyToAllThreads }),
  };
  await changeComputer(pathOf(computerId, 'binding'), place, grant);
}

export interface EnrollCode {
  code: string;
  expiresAt: number;
}

/**
 * Ten minutes: the life of a code when the engine names none, and the longest one that is
 * accepted.
 */
export const ENROLL_CODE_MAX_MS = 600_000;

export function parseEnrollCode(answer: unknown, now: number): EnrollCode {
  const raw = asRecord(answer);
  // The code may come under any of four names. The first one that holds a non-blank string of at
  // most 160 characters wins.
  const code = [raw.code, raw.userCode, raw.enrollCode, raw.token]
    .map((value) => clampText(value, 160))
    .find((value) => value !== null);
  // Spaces at the ends are already trimmed by clampText, so this refuses only codes with
  // whitespace inside.
  if (!code || /\s/.test(code)) throw codedError('invalid_response');
  // An unreadable date becomes NaN, which is not later than now, so the lifetime below is used
  // instead.
  const told = typeof raw.expiresAt === 'string' ? Date.parse(raw.expiresAt) : raw.expiresAt;
  const life = isNumber(raw.ttlSec) && raw.ttlSec > 0 ? raw.ttlSec * 1000 : ENROLL_CODE_MAX_MS;
  // An end that has already passed is ignored in favour of the lifetime. With now at 1000000, a
  // ttlSec of 300 gives 1300000, while 3600 would give 4600000 and is cut to 1600000.
  const end = isNumber(told) && told > now ? told : now + life;
  return { code, expiresAt: Math.min(end, now + ENROLL_CODE_MAX_MS) };
}

export const enrollServer = async (): Promise<EnrollCode> =>
  parseEnrollCode(await changeComputer('/api/tolva-vps/enroll', {}), Date.now());

export async function readAudit({
  computerId,
}: Pick<ComputerRecord, 'computerId'>): Promise<ComputerAuditRow[]> {
  const answer = await fetchEngineJsonOrThrow(pathOf(computerId, 'audit?limit=200'));
  const { rows, items } = asRecord(answer);
  // The rows may be the answer itself or stand under rows or items; the first array found is
  // parsed, and without one the list is empty.
  return collect([answer, rows, items].find(Array.isArray) ?? asList(null), parseAuditRow);
}
