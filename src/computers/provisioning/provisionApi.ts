import { onCloudHost } from '../../engine/client/addresses';
import { csrfHeader } from '../../engine/client/headers';
import { EngineError } from '../../engine/errors';
import { asRecord, isNonBlankText, oneOf, type RawRecord } from '../../engine/records/coerce';
import { translate } from '../../i18n/translate';
import { cloudComputerFetch, failureOf, sendCloud } from './cloudFetch';

export const provisionSteps = [
  'requested',
  'allocating',
  'booting',
  'healthcheck',
  'ready',
] as const;

export interface CloudProvisionState {
  /** Also tells the server that a repeated request is the same one. */
  requestId: string;
  step: (typeof provisionSteps)[number] | 'failed';
  tenantId: string | null;
  computerId: string | null;
  liveScreenSessionId: string | null;
  error: string | null;
  idempotentReplay: boolean;
}

export const PROVISION_TIMEOUT_MS = 180_000;
const PLAN = 'tolva-cloud-computer';

const firstText = (...values: unknown[]): string | null =>
  values.find(isNonBlankText)?.trim() ?? null;

export const isTenantId = (id: string | null): id is string =>
  id !== null && /^[a-z\d-]{1,128}$/.test(id);

export function parseProvisionState(answer: unknown, requestId: string): CloudProvisionState {
  const body = asRecord(answer);
  const record =
    [body.tenant, body.provision].map(asRecord).find((one) => Object.keys(one).length) ?? body;
  const raw = firstText(record.state, record.step, record.status) ?? 'requested';
  const needsPeople = raw === 'needs_operator' || raw === 'soft_suspended';
  const hasFailed = needsPeople || raw === 'failed' || raw === 'error';
  const step = hasFailed ? 'failed' : (oneOf(raw, provisionSteps) ?? 'requested');
  const tenantId = firstText(record.tenantId, record.computerId);
  return {
    requestId: firstText(record.requestId) ?? requestId,
    step,
    tenantId,
    computerId: firstText(record.computerId) ?? tenantId,
    liveScreenSessionId:
      firstText(record.liveScreenSessionId, record.sessionId) ??
      (step === 'ready' ? 'primary' : null),
    error: firstText(record.lastError, record.error) ?? (needsPeople ? raw : null),
    idempotentReplay: body.idempotentReplay === true,
  };
}

/** The cloud tells either a state or only whether it is ready. */
function withState(body: RawRecord): RawRecord {
  const tenant = asRecord(body.tenant);
  const told = [tenant.state, tenant.status, body.state, body.status];
  if (told.some((value) => typeof value === 'string')) return body;
  const isReady = body.ready === true || tenant.ready === true;
  return { ...body, tenant: { ...tenant, state: isReady ? 'ready' : 'requested' } };
}

async function ensureTenant(requestId: string): Promise<CloudProvisionState> {
  const json = 'application/json';
  const init: RequestInit = {
    method: 'POST',
    headers: { accept: json, 'content-type': json, ...csrfHeader },
    redirect: 'error',
    body: '{}',
  };
  const answer = await sendCloud('/api/cloud-auth/tenant/ensure', init, 30_000);
  if (!answer.ok) throw failureOf(answer, 'provision_failed');
  return parseProvisionState(withState(answer.body), requestId);
}

export async function provisionCloudComputer(requestId: string): Promise<CloudProvisionState> {
  if (onCloudHost()) return ensureTenant(requestId);
  const answer = await cloudComputerFetch('/api/provisioner/provision', 'POST', {
    body: { requestId, planId: PLAN },
    headers: { 'idempotency-key': requestId },
    timeoutMs: PROVISION_TIMEOUT_MS,
  });
  if (!answer.ok) throw failureOf(answer, 'provision_failed');
  return parseProvisionState(answer.body, requestId);
}

/** Null: nobody has heard of it yet. */
export async function readTenant(
  tenantId: string,
  requestId: string,
): Promise<CloudProvisionState | null> {
  if (!isTenantId(tenantId)) {
    throw new EngineError(translate('Неверный идентификатор тенанта'), 0, 'bad_tenant');
  }
  if (onCloudHost()) return ensureTenant(requestId);
  const answer = await cloudComputerFetch(`/api/provisioner/tenants/${tenantId}`, 'GET');
  if (answer.status === 404) return null;
  if (!answer.ok) throw failureOf(answer, 'tenant_read_failed');
  return parseProvisionState(answer.body, requestId);
}
